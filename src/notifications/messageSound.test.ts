// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { MessageSoundPlayer } from './messageSound';

test('a message that arrives while the sound of another is heard does not cut it off', () => {
  const play = vi.fn(async () => {
    audio.paused = false;
  });
  const audio = { muted: true, paused: true, ended: false, currentTime: 0, play };
  vi.stubGlobal(
    'Audio',
    vi.fn(function element() {
      return audio;
    }),
  );
  const player = new MessageSoundPlayer();
  player.arm();
  player.play();
  audio.currentTime = 0.1;
  player.play();
  expect(audio.currentTime).toBe(0.1);
  audio.paused = true;
  player.play();
  expect([audio.currentTime, play.mock.calls.length]).toEqual([0, 2]);
});
