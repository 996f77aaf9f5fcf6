import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { MicProbe } from '@/call/micProbe';
import { VoiceRecorder } from './voiceRecorder';

/**
 * Counts the stopped tracks of the one stream that the tests share, hence the clearing before each
 * test.
 */
const stopped = vi.fn();
const stream = { getTracks: () => [{ stop: stopped }] } as unknown as MediaStream;
const allowed: MicProbe = { status: 'granted', stream, prompted: false };

/** A recorder whose microphone opens 80 ms after the press, and what it reports. */
function prepare(answer: MicProbe, bytes = 'sound') {
  const reports: unknown[] = [];
  const interrupt = { now: () => {} };
  const recorder = new VoiceRecorder({
    probe: () => new Promise((resolve) => setTimeout(resolve, 80, answer)),
    startTake: (_, { onInterrupted }) => {
      // Keeps the callback, so a test can interrupt the take whenever it likes.
      interrupt.now = onInterrupted;
      // The codecs part must be cut off by voiceFile, which is why the reports show plain
      // 'audio/mp4' and the name voice.m4a.
      return { loudness: () => 0.5, finish: async () => new Blob([bytes], { type: 'audio/mp4;codecs=mp4a.40.2' }) };
    },
  });
  const stopListening = recorder.listen({
    onComplete: ({ file, duration, levels }) => reports.push([file.name, file.type, duration, levels.length]),
    onTooShort: () => reports.push('too short'),
    onFailure: (failure) => reports.push(failure),
    onPermissionJustGranted: () => reports.push('just granted'),
  });
  const hold = async (ms: number, cancel = false) => {
    void recorder.press();
    await vi.advanceTimersByTimeAsync(ms);
    recorder.release({ cancel });
    // Leaves time for finish to resolve, and after a hold of 50 ms for the microphone to open at
    // 80 ms.
    await vi.advanceTimersByTimeAsync(100);
  };
  return { recorder, reports, hold, stopListening, interrupt };
}

beforeEach(() => {
  // Lengths are measured with performance.now and levels with setInterval, so both have to follow
  // the same fake clock.
  vi.useFakeTimers();
  stopped.mockClear();
});
afterEach(() => void vi.useRealTimers());

// At one level every 50 ms, 3000 ms give 60 levels. A hold of 980 ms records only 900 ms, below
// the minimum of 1000. At 70 seconds the recorder has ended by itself after 60, with 1200 levels,
// and the later release finds nothing running.
test.each([
  ['held for three seconds', allowed, 3080, false, [['voice.m4a', 'audio/mp4', 3, 60]]],
  ['dropped', allowed, 3080, true, []],
  ['too short', allowed, 980, false, ['too short']],
  ['let go before the microphone opened', allowed, 50, false, []],
  ['held beyond the limit', allowed, 70_000, false, [['voice.m4a', 'audio/mp4', 60, 1200]]],
  ['allowed just now', { ...allowed, prompted: true }, 3000, false, ['just granted']],
  ['refused', { status: 'denied', prompted: true }, 3000, false, ['denied']],
] as const)('a recording that is %s', async (_, answer, ms, cancel, expected) => {
  const { recorder, reports, hold } = prepare(answer);
  await hold(ms, cancel);
  expect(reports).toEqual(expected);
  expect(recorder.getSnapshot().phase).toBe('idle');
});

test('a microphone that opens for nobody is closed again', async () => {
  const { hold } = prepare(allowed);
  // The release at 50 ms changes the press count, so the stream that arrives at 80 ms is stopped
  // instead of recorded.
  await hold(50);
  expect(stopped).toHaveBeenCalledTimes(1);
});

test('what was said before an interruption is sent, and the next recording is whole', async () => {
  const { recorder, reports, hold, interrupt, stopListening } = prepare(allowed);
  void recorder.press();
  await vi.advanceTimersByTimeAsync(3080);
  interrupt.now();
  // The interruption has set the phase to idle at once, so a new press is accepted while the first
  // take is still finishing. Its 2000 ms give 40 levels of its own.
  await hold(2080);
  expect(reports).toEqual([
    ['voice.m4a', 'audio/mp4', 3, 60],
    ['voice.m4a', 'audio/mp4', 2, 40],
  ]);

  void recorder.press();
  await vi.advanceTimersByTimeAsync(2000);
  // Stopping to listen cancels the running take, so no third report comes.
  stopListening();
  await vi.advanceTimersByTimeAsync(100);
  expect(reports).toHaveLength(2);
});

test('why nothing is recorded is told when the button is let go of', async () => {
  const { recorder, reports } = prepare({ status: 'blocked', prompted: false });
  void recorder.press();
  await vi.advanceTimersByTimeAsync(1000);
  expect(reports).toEqual([]);
  recorder.release();
  // No timer has to advance here, as release reports the stored failure synchronously.
  expect(reports).toEqual(['blocked']);
});

test('what was let go of is sent, also when the screen goes at once', async () => {
  const { recorder, reports, stopListening } = prepare(allowed);
  void recorder.press();
  await vi.advanceTimersByTimeAsync(2080);
  recorder.release();
  // The take captured its events when it was released, before it waited for the bytes, so removing
  // the listener no longer matters.
  stopListening();
  await vi.advanceTimersByTimeAsync(100);
  expect(reports).toHaveLength(1);
});

test('a recording without any sound data says so', async () => {
  const { reports, hold } = prepare(allowed, '');
  // Has to last over a second, as the length is checked before the size.
  await hold(2080);
  expect(reports).toEqual(['empty']);
});
