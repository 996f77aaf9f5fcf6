// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { dropDeletedStoredMessage } from '@/messages/useMessageStore';
import { VoicePlayer } from './voicePlayer';

/** An audio element that does as it is told, one event later; a new source drops the events that are still due. */
function createAudio() {
  // jsdom does not play media, so the methods and properties the player relies on are replaced on
  // a real element, which still dispatches events.
  const audio = document.createElement('audio');
  let paused = true;
  // An async function runs at once up to its first await, so 'playing' is dispatched within the
  // call and the status has changed when toggle returns.
  const play = vi.fn(async () => {
    paused = false;
    audio.dispatchEvent(new Event('playing'));
  });
  const pause = () => {
    if (paused) return;
    paused = true;
    // When b follows a, the player sets the new src before this microtask runs; the comparison
    // then fails and no 'pause' arrives.
    const { src } = audio;
    queueMicrotask(() => audio.src === src && audio.dispatchEvent(new Event('pause')));
  };
  // A duration of NaN makes the player fall back on durationSec, here 10, so a currentTime of 5
  // gives a progress of 0.5.
  Object.defineProperties(audio, {
    paused: { get: () => paused },
    duration: { value: Number.NaN },
    currentTime: { value: 0, writable: true },
  });
  return Object.assign(audio, { play, pause, load: () => {} });
}

const request = (id: string, url = `/object/${id}`) => ({ id, url, durationSec: 10 });
let audio: ReturnType<typeof createAudio>;
let player: VoicePlayer;
const statusOf = (id: string) => player.sliceOf(id).status;

beforeEach(() => {
  audio = createAudio();
  player = new VoicePlayer(() => audio);
});

test('one message plays at a time', async () => {
  const seen: string[] = [];
  player.subscribe(() => seen.push(`${statusOf('a')} ${statusOf('b')}`));
  player.toggle(request('a'));
  await vi.waitFor(() => expect(statusOf('a')).toBe('playing'));
  player.toggle(request('b'));
  await vi.waitFor(() => expect(statusOf('b')).toBe('playing'));
  // Exactly four entries: an update that changes nothing is not announced, and b replaces a in one
  // step without a 'paused' between.
  expect(seen).toEqual(['loading idle', 'playing idle', 'idle loading', 'idle playing']);
  player.toggle(request('b'));
  await vi.waitFor(() => expect(statusOf('b')).toBe('paused'));
});

test('a tap pauses, the next goes on from there, and the end is the start', async () => {
  player.toggle(request('a'));
  await vi.waitFor(() => expect(statusOf('a')).toBe('playing'));
  audio.currentTime = 5;
  // The position is read again in the next animation frame, hence the wait.
  await vi.waitFor(() => expect(player.sliceOf('a').progress).toBe(0.5));
  player.toggle(request('a'));
  await vi.waitFor(() => expect(statusOf('a')).toBe('paused'));
  // The message is still the current one, so toggle resumes it; play would have set currentTime
  // back to 0.
  player.toggle(request('a'));
  expect([audio.currentTime, statusOf('a')]).toEqual([5, 'playing']);
  audio.dispatchEvent(new Event('ended'));
  expect(player.sliceOf('a')).toEqual({ status: 'idle', progress: 0 });
});

test('a message that is deleted falls silent', async () => {
  player.toggle(request('deleted'));
  dropDeletedStoredMessage('another');
  expect(audio.paused).toBe(false);
  dropDeletedStoredMessage('deleted');
  expect(audio.paused).toBe(true);
});

test('a message that cannot be played says so until it is tried again', async () => {
  player.toggle(request('empty', ''));
  expect(statusOf('empty')).toBe('error');
  // The rejection replaces the usual behaviour for one call, so no 'playing' is dispatched either.
  audio.play.mockRejectedValueOnce(new DOMException('no', 'NotSupportedError'));
  player.toggle(request('a'));
  await vi.waitFor(() => expect(statusOf('a')).toBe('error'));
  // The failure has cleared the current message, so this tap goes through play, which forgets the
  // error and loads afresh.
  player.toggle(request('a'));
  await vi.waitFor(() => expect(statusOf('a')).toBe('playing'));
});
