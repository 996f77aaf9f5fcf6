/*
 * Keeps a worker running that watches the page for freezes, and checks from the page that this
 * worker is itself alive. The first probe starts it; from then on a health message goes out every
 * five seconds, each echo moves lastEchoAt, and too long a silence replaces the worker. The
 * worker's pings are answered with pongs that carry the last checkpoint. Worker, URL, times and
 * timer are module state, so a rebuild has to forget the old worker before it starts another.
 */
import { bootMark } from '@/mobile/perf/bootMark';
import { describeError, diagLog } from './diagLog';
import {
  type Checkpoint,
  type PageToWatchdog,
  WATCHDOG_WORKER_LIMITS,
  type WatchdogToPage,
  watchdogWorkerSource,
} from './watchdogWorkerSource';

const WATCHDOG_TICK_MS = 5000;
/**
 * Longer than one tick and shorter than two: a worker that dies right after an echo passes the
 * next check at about 5000 ms of silence and is replaced at the one after, at about 10,000 ms.
 */
const WATCHDOG_NO_ECHO_MS = 9000;
/** A longer gap between two health checks means that the device slept. */
const WATCHDOG_SLEEP_GAP_MS = 7500;
const WATCHDOG_PROBE_WAIT_MS = 1500;

let worker: Worker | null = null;
let workerUrl = '';
let lastCheckpoint: Checkpoint | null = null;
let lastEchoAt = 0;
let lastCheckAt = 0;
let healthTimer: ReturnType<typeof setTimeout> | undefined;

/** Notes how far the IM session has come, for the record of a freeze. */
export function markCheckpoint(label: string): void {
  bootMark(`ck:${label}`);
  lastCheckpoint = { label, at: Date.now() };
  // Without a worker this sends nothing, but the checkpoint is kept and reaches a later worker
  // with its first pong.
  post({ type: 'checkpoint', ...lastCheckpoint }, 'checkpoint post');
}

/** Asks whether the watchdog still lives, and replaces it when it does not; the first probe starts it. */
export function probeWatchdog(reason: string): void {
  if (!worker) {
    rebuildWatchdog(`no worker at ${reason}`);
    return;
  }
  const sentAt = Date.now();
  post({ type: 'health', reason }, 'probe');
  setTimeout(() => {
    // Any echo since the probe counts, also one that answers a regular health check.
    if (lastEchoAt >= sentAt) {
      diagLog(`[WATCHDOG] worker alive (${reason}, echo in ${lastEchoAt - sentAt}ms)`);
      return;
    }
    diagLog(`[WATCHDOG] worker lost (no echo ${WATCHDOG_PROBE_WAIT_MS}ms at ${reason}), rebuilding`, 'error');
    rebuildWatchdog(reason);
  }, WATCHDOG_PROBE_WAIT_MS);
}

function startWatchdog(): void {
  if (worker || typeof Worker === 'undefined') return;
  try {
    workerUrl = URL.createObjectURL(new Blob([watchdogWorkerSource()], { type: 'text/javascript' }));
    worker = new Worker(workerUrl);
    worker.onmessage = onWatchdogMessage;
    worker.onerror = (event) => diagLog(`watchdog worker error: ${event.message}`, 'warn');
    // The start counts as an echo; a time left from the previous worker could make the first
    // health check replace this one at once.
    lastEchoAt = Date.now();
    lastCheckAt = lastEchoAt;
    scheduleHealthCheck();
    const limits = WATCHDOG_WORKER_LIMITS;
    diagLog(
      `watchdog started (normal ${limits.PING_INTERVAL_MS}/${limits.FREEZE_THRESHOLD_MS}ms, ` +
        `fast ${limits.FAST_PING_INTERVAL_MS}/${limits.FAST_FREEZE_THRESHOLD_MS}ms for ${limits.FAST_WINDOW_MS}ms after resume, ` +
        `health ${WATCHDOG_TICK_MS}/${WATCHDOG_NO_ECHO_MS}ms)`,
    );
  } catch (error) {
    // No health check is scheduled after a failed construction; the next probe finds no worker and
    // tries again.
    worker = null;
    diagLog(`watchdog start failed: ${describeError(error)}`, 'warn');
  }
}

function onWatchdogMessage({ data }: MessageEvent<WatchdogToPage>): void {
  // The first message proves that the script has loaded, so its URL can go; later calls find it
  // empty and do nothing.
  releaseWorkerUrl();
  if (data.type === 'echo') lastEchoAt = Date.now();
  if (data.type === 'tickError') diagLog(`watchdog tick error: ${data.message || '?'}`, 'warn');
  if (data.type === 'ping') post({ type: 'pong', checkpoint: lastCheckpoint }, 'pong post');
}

function checkWatchdogHealth(): void {
  const now = Date.now();
  const gap = now - lastCheckAt;
  lastCheckAt = now;
  if (gap > WATCHDOG_SLEEP_GAP_MS) {
    // Timers stood still on the page, so the missing echoes say nothing about the worker, which
    // gets a fresh period.
    lastEchoAt = now;
  } else if (now - lastEchoAt > WATCHDOG_NO_ECHO_MS) {
    rebuildWatchdog(`no echo ${now - lastEchoAt}ms`);
    // A successful start has scheduled the next check itself.
    return;
  }
  post({ type: 'health', reason: 'tick' }, 'health post');
  scheduleHealthCheck();
}

function scheduleHealthCheck(): void {
  clearTimeout(healthTimer);
  healthTimer = setTimeout(checkWatchdogHealth, WATCHDOG_TICK_MS);
}

function rebuildWatchdog(reason: string): void {
  forgetWorker();
  diagLog(`[WATCHDOG] rebuilding worker (${reason})`, 'warn');
  startWatchdog();
}

function forgetWorker(): void {
  try {
    worker?.terminate();
  } catch (error) {
    diagLog(`watchdog terminate failed: ${describeError(error)}`, 'warn');
  }
  // startWatchdog returns early while this is set, so a rebuild depends on clearing it, even if
  // terminate threw.
  worker = null;
  releaseWorkerUrl();
}

function releaseWorkerUrl(): void {
  if (workerUrl) URL.revokeObjectURL(workerUrl);
  workerUrl = '';
}

function post(message: PageToWatchdog, step: string): void {
  try {
    worker?.postMessage(message);
  } catch (error) {
    diagLog(`watchdog ${step} failed: ${describeError(error)}`, 'warn');
  }
}

/** Lets a tester see on a device that a lost watchdog comes back. */
Object.assign(globalThis, {
  // The health timer keeps running, so the loss is repaired by a later check, or sooner by a
  // probe.
  __test_killWorker: () => {
    forgetWorker();
    return 'watchdog worker terminated';
  },
});
