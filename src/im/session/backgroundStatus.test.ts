/*
 * Runs both reporters with fake timers and ports that the test controls, so connection, visibility
 * and the results of sends are set by hand. Each send is logged with its state and its reason or
 * timestamp, and the assertions read that log. The cases cover a change during a send, a missing
 * connection, forced sends, repeated failures and the timestamps of presence reports.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createBackgroundStatusReporter } from './backgroundStatus';
import { createPresenceFocusReporter } from './presenceFocus';
import type { GateResult } from './sdkGate';

vi.mock('@/im/imsdk', () => ({ IMSDK: {}, isNativeImRuntime: false }));

function start() {
  // The ports read this object at call time, so a test changes the situation by assigning to its
  // fields between calls.
  const page = { isConnected: true, isHidden: false };
  const sent: [boolean, string][] = [];
  const answers: GateResult[] = [];
  /** runs while a send is under way */
  let duringSend = () => {};
  const reporter = createBackgroundStatusReporter({
    isTransportReady: () => page.isConnected,
    isInBackground: () => page.isHidden,
    isSilenced: () => false,
    send: async (isInBackground, reason) => {
      sent.push([isInBackground, reason]);
      duringSend();
      // The action is dropped after one run. The follow-up send that it causes would otherwise run
      // it again.
      duringSend = () => {};
      // Queued answers are used up in order, and once none is left a send succeeds.
      return answers.shift() ?? 'ok';
    },
  });
  return { page, sent, answers, reporter, whileSending: (action: () => void) => (duringSend = action) };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a page that comes back while the hiding is still being sent ends up visible', async () => {
  const { page, sent, reporter, whileSending } = start();
  page.isHidden = true;
  whileSending(() => {
    page.isHidden = false;
    void reporter.report('visible');
  });
  // Awaiting the first report is enough to see both sends, because the state is read again before
  // the report settles.
  await reporter.report('hidden');
  expect(sent).toEqual([
    [true, 'hidden'],
    [false, 'hidden+latest'],
  ]);
});

test('what was missed without a connection is sent once when it is back', async () => {
  const { page, sent, reporter } = start();
  page.isConnected = false;
  page.isHidden = true;
  await reporter.report('hidden');
  await reporter.report('hidden');
  page.isConnected = true;
  await reporter.flushPending();
  // The first flush cleared the pending mark and its send left the state current, so a second
  // flush finds nothing to do.
  await expect(reporter.flushPending()).resolves.toBe('skipped');
  expect(sent).toEqual([[true, 'connected-flush']]);
});

test('a keepalive is sent although nothing has changed', async () => {
  const { sent, reporter } = start();
  await reporter.report('visible');
  await reporter.keepalive();
  expect(sent.map(([, reason]) => reason)).toEqual(['visible', 'keepalive']);
});

test('a failed report is repeated three times, then left to the next occasion', async () => {
  const { sent, answers, reporter } = start();
  // Five failures are queued but four are used: the first send and three repeats. A fifth send
  // within the minute would show up in the log.
  answers.push('failed', 'failed', 'failed', 'failed', 'failed');
  await reporter.report('visible');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(sent).toHaveLength(4);
});

test('presence: a new connection hears only of somebody who is away, with growing timestamps', async () => {
  const sent: [boolean, number][] = [];
  let isAway = false;
  const reporter = createPresenceFocusReporter({
    now: () => 1000,
    isAway: () => isAway,
    send: async (away, timestamp) => {
      sent.push([away, timestamp]);
      return 'ok';
    },
  });
  // Nobody is away yet, so this connection must not add an entry to the log.
  reporter.onConnected();
  isAway = true;
  reporter.onConnected();
  await vi.advanceTimersByTimeAsync(0);
  // The clock stands still at 1000, so the second report has to take 1001 to count as newer.
  isAway = false;
  reporter.onActivityChanged();
  await vi.advanceTimersByTimeAsync(0);
  expect(sent).toEqual([
    [true, 1000],
    [false, 1001],
  ]);
});
