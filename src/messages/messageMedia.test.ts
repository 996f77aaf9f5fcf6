import { expect, test, vi } from 'vitest';
import type { ImMessage } from '@/im/types';
import { isMediaExpired, isOlderThanDays, probeExpiredUrl, subscribeExpired } from './mediaExpiry';
import { groupImageMessages, mediaSaveFileName, stickerMessageData, stickerOfMessage } from './messageMedia';
import { encodeWaveform, parseVoiceWaveform, peakLevelOf, waveformBars, withVoiceWaveform } from './voiceWaveform';

const message = (fields: Partial<ImMessage>) => ({ clientMsgID: 'm', ex: '', ...fields }) as ImMessage;
const picture = (clientMsgID: string, groupId?: string) =>
  message({ clientMsgID, contentType: 102, ex: groupId ? JSON.stringify({ groupId }) : '' });

test('pictures that were sent together become one row', () => {
  const text = message({ clientMsgID: 't', contentType: 101, ex: '{"groupId":"g"}' });
  const given = [picture('a', 'g'), picture('b', 'g'), text, picture('c', 'g'), picture('d', 'h'), picture('e')];
  const { list, groups } = groupImageMessages(given);
  expect(list.map(({ clientMsgID }) => clientMsgID)).toEqual(['a', 't', 'c', 'd', 'e']);
  expect([...groups].map(([key, run]) => [key, run.length])).toEqual([['a', 2]]);
});

test('an album has one sender and nine pictures at most', () => {
  const album = Array.from({ length: 30 }, (_, index) => ({ ...picture(`${index}`, 'g'), sendID: 'ann' }));
  const sizes = [...groupImageMessages([...album, { ...picture('b', 'g'), sendID: 'ben' }]).groups.values()];
  expect(sizes.map(({ length }) => length)).toEqual([9, 9, 9, 3]);
});

const sticker = (data: string) => message({ contentType: 110, customElem: { data, extension: '', description: '' } });

test.each([
  ['as it is sent', sticker(stickerMessageData({ url: '/s.webp', width: 120.4, height: 99.6 })), '/s.webp', 120],
  ['without a size', sticker(stickerMessageData({ url: '/s.webp', width: 0, height: 9 })), '/s.webp', undefined],
  [
    'of the older kind',
    message({ contentType: 115, faceElem: { data: 'https://a/b.png' } }),
    'https://a/b.png',
    undefined,
  ],
  [
    'with a link that is none',
    message({ contentType: 115, faceElem: { data: 'javascript:alert(1)' } }),
    undefined,
    undefined,
  ],
  ['whose type is a text', sticker('{"customType":"902","data":{"url":"/s.webp"}}'), undefined, undefined],
])('a sticker %s', (_, given, url, width) => {
  expect(stickerOfMessage(given)?.url).toBe(url);
  expect(stickerOfMessage(given)?.width).toBe(width);
});

test.each([
  ['video/quicktime; codecs=x', 'mov'],
  ['a/b/c', 'mp4'],
  ['../../etc', 'mp4'],
  [undefined, 'mp4'],
])('a video of type %s is saved with the extension %s', (videoType, extension) => {
  const videoElem = { videoType } as ImMessage['videoElem'];
  expect(mediaSaveFileName({ clientMsgID: '0123456789', videoElem }, 'video')).toBe(`Vrelmoot_23456789.${extension}`);
});

test('media expire with their age, and as soon as one is found gone', async () => {
  const day = 86_400_000;
  expect([90 * day, 90 * day + 1].map((age) => isOlderThanDays(1, 90, 1 + age))).toEqual([false, true]);

  const url = 'http://localhost/object/x.jpg';
  const file = message({ fileElem: { sourceUrl: url, fileName: 'x', fileSize: 1, fileType: '' } });
  const heard = vi.fn();
  subscribeExpired(heard);
  const answers = vi.spyOn(globalThis, 'fetch');
  answers.mockResolvedValueOnce(new Response(null, { status: 403 }));
  expect(await probeExpiredUrl(url)).toBe(false);
  answers.mockRejectedValueOnce(new TypeError('offline'));
  expect(await probeExpiredUrl(url)).toBe(false);
  expect(isMediaExpired(file)).toBe(false);
  answers.mockResolvedValueOnce(new Response(null, { status: 404 }));
  expect(await probeExpiredUrl(url)).toBe(true);
  expect([isMediaExpired(file), heard.mock.calls.length]).toEqual([true, 1]);
  answers.mockRestore();
});

test('a picked file is there as long as it can be read', async () => {
  const kept = URL.createObjectURL(new Blob(['x']));
  expect([await probeExpiredUrl(kept), await probeExpiredUrl('blob:nodedata:earlier')]).toEqual([false, true]);
});

test('a waveform shows the same to everybody, and nothing when it is spoiled', () => {
  const symbols = encodeWaveform([0.2, 0.4]) ?? '';
  expect(symbols).toBe('g'.repeat(32) + 'v'.repeat(32));
  const ex = withVoiceWaveform(symbols, '{"kept":1}');
  expect(JSON.parse(ex).kept).toBe(1);
  expect(waveformBars(parseVoiceWaveform(ex), 4)).toEqual([16, 16, 31, 31]);
  expect([encodeWaveform([]), encodeWaveform([0, Number.NaN])]).toEqual([undefined, undefined]);
  const spoiled = ['', '[]', ex.replace('"v":1', '"v":2'), ex.replace('gg', 'g!'), withVoiceWaveform('vvvvvvv', '')];
  expect(spoiled.map(parseVoiceWaveform)).toEqual(spoiled.map(() => undefined));
  expect([1, 0.1, 0.001, 0].map((peak) => peakLevelOf([0, -peak]))).toEqual([1, expect.closeTo(0.6), 0, 0]);
});
