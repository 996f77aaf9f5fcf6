/*
 * Drives the heartbeat on a fake clock and counts the calls of the mocked send. TimerWorker
 * replaces the browser's worker, so its delays run on the same clock that the tests advance. Each
 * test starts connected, with a beat due after 45 seconds. The hook afterwards has to stop the
 * heartbeat, because a start keeps a worker that already exists.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type ConnectionPhase, useConnectionStore } from '@/store/useConnectionStore';
import { onKeepaliveConnected, startKeepalive, stopKeepalive } from './keepalive';

const core = vi.hoisted(() => ({ send: vi.fn(async () => 'ok') }));
vi.mock('@/im/imsdk', () => ({ IMSDK: {}, isNativeImRuntime: false }));
vi.mock('./backgroundStatus', () => ({ sendKeepalive: core.send }));

/** Counts the time like the worker that drives the heartbeat. */
class TimerWorker {
  onmessage = () => {};
  private timer: ReturnType<typeof setTimeout> | undefined;
  postMessage(delayMs: number) {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.onmessage(), delayMs);
  }
  terminate() {
    clearTimeout(this.timer);
  }
}

const phase = (state: ConnectionPhase) => useConnectionStore.setState({ state });
const beatsWithin = async (ms: number) => {
  // Each window counts its own beats; the answer that was set for the mock stays.
  core.send.mockClear();
  await vi.advanceTimersByTimeAsync(ms);
  return core.send.mock.calls.length;
};

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('Worker', TimerWorker);
  phase('connected');
  startKeepalive();
});
afterEach(() => {
  stopKeepalive();
  vi.useRealTimers();
});

test('beats every 45 seconds, right after a new connection, and not at all when stopped', async () => {
  expect(await beatsWithin(46_000)).toBe(1);
  onKeepaliveConnected();
  expect(await beatsWithin(4000)).toBe(1);
  stopKeepalive();
  expect(await beatsWithin(600_000)).toBe(0);
});

test('waits for a sync to end', async () => {
  phase('syncing');
  // The beat due at 45 s is put off at 45, 50, 55 and 60 s, so the next try comes at 65 s, inside
  // the 8 s window below.
  expect(await beatsWithin(60_000)).toBe(0);
  phase('connected');
  expect(await beatsWithin(8000)).toBe(1);
});

test('slows down after two failures until there is a new connection', async () => {
  core.send.mockResolvedValue('failed');
  expect(await beatsWithin(94_000)).toBe(2);
  // The beats at 45 s and 90 s failed, so the next is due at 390 s, while this window ends at 384
  // s.
  expect(await beatsWithin(290_000)).toBe(0);
  core.send.mockResolvedValue('ok');
  onKeepaliveConnected();
  expect(await beatsWithin(4000)).toBe(1);
});
