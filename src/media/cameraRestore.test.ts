import { expect, test, vi } from 'vitest';
import { decideCameraResume, parseCameraCaptureMark } from './cameraMarks';
import { putCameraHandoff, subscribeCameraHandoff, takeCameraHandoff } from './cameraRestore';

const HOUR = 3_600_000;
const mark = { conversationID: 'si_1_2', at: 1000 };
const photo = { path: '/dcim/1.jpg', kind: 'image' };

test.each([
  ['the photo of an hour ago', mark, photo, HOUR, 'open'],
  ['the photo of yesterday', mark, photo, 25 * HOUR, 'expired'],
  ['a photo that no chat waits for', undefined, photo, HOUR, 'noArmed'],
  ['a chat whose photo is still to come', mark, undefined, HOUR, 'noNative'],
  ['something that is no picture', mark, { path: '/a', kind: 'audio' }, HOUR, 'badNative'],
])('after a restart of the app: %s', (_, armed, restored, now, expected) => {
  const decision = decideCameraResume(armed, restored, now);
  expect(decision.action === 'open' ? 'open' : decision.reason).toBe(expected);
});

test('a spoiled mark is none', () => {
  const texts = [null, '{', '{"conversationID":"","at":1}', '{"conversationID":"a","at":"1"}'];
  expect(texts.map(parseCameraCaptureMark)).toEqual(texts.map(() => undefined));
  expect(parseCameraCaptureMark(JSON.stringify(mark))).toEqual(mark);
});

test('a photo waits for the composer of its own chat', () => {
  const heard = vi.fn();
  const stop = subscribeCameraHandoff(heard);
  const handoff = { conversationID: 'a', file: new File([], 'capture'), kind: 'image' } as const;
  putCameraHandoff(handoff);
  expect(heard).toHaveBeenCalledTimes(1);
  expect([takeCameraHandoff('b'), takeCameraHandoff('a'), takeCameraHandoff('a')]).toEqual([
    undefined,
    handoff,
    undefined,
  ]);
  stop();
});
