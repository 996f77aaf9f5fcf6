/*
 * Sends a heartbeat as a chain of single delays: a worker counts a delay and answers, the answer
 * runs one beat, and the beat usually posts the next delay. The connection state and repeated
 * failures decide how long that delay is. The worker and the failure count are shared by the whole
 * module. Scheduling does nothing until a start has made the worker.
 */
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { markCheckpoint } from '@/diagnostics/watchdog';
import { useConnectionStore } from '@/store/useConnectionStore';
import { sendKeepalive } from './backgroundStatus';
import { isSilenced } from './sdkGate';

export const KEEPALIVE_MS = 45_000;
const AFTER_CONNECT_MS = 2000;
const WHILE_SYNCING_MS = 5000;
const BACKOFF_MS = 300_000;
const FAILURES_BEFORE_BACKOFF = 2;
/** The timers of a hidden page are slowed down, those of a worker are not. Each delay takes the place of the last. */
const TIMER = `let timer;
onmessage = ({ data: delayMs }) => {
  clearTimeout(timer);
  timer = setTimeout(() => postMessage('due'), delayMs);
};`;

let failures = 0;
let timer: { worker: Worker; url: string } | null = null;

/** Repeats the background state as a heartbeat. */
export function startKeepalive(): void {
  failures = 0;
  startTimer();
  scheduleKeepalive(KEEPALIVE_MS);
}

export function stopKeepalive(): void {
  try {
    timer?.worker.terminate();
  } catch (error) {
    diagLog(`keepalive worker terminate failed: ${describeError(error)}`, 'warn');
  }
  if (timer) URL.revokeObjectURL(timer.url);
  // With null the next start makes a new worker, and a beat that still waits for its answer
  // schedules nothing.
  timer = null;
}

export function scheduleKeepalive(delayMs: number): void {
  timer?.worker.postMessage(delayMs);
}

export function onKeepaliveConnected(): void {
  failures = 0;
  scheduleKeepalive(AFTER_CONNECT_MS);
}

function startTimer(): void {
  // A second start keeps the running worker; the delay posted after it replaces the pending one.
  if (timer || typeof Worker === 'undefined') return;
  try {
    const url = URL.createObjectURL(new Blob([TIMER], { type: 'text/javascript' }));
    const worker = new Worker(url);
    worker.onmessage = () => void beat();
    worker.onerror = (event) => diagLog(`keepalive worker error: ${event.message}`, 'warn');
    timer = { worker, url };
  } catch (error) {
    diagLog(`keepalive worker start failed: ${describeError(error)}`, 'warn');
  }
}

async function beat(): Promise<void> {
  // No delay is posted here, so the heartbeat rests until a call from outside schedules it again.
  if (isSilenced()) return;
  const { state } = useConnectionStore.getState();
  if (state === 'syncing') {
    diagLog('keepalive deferred: syncing');
    scheduleKeepalive(WHILE_SYNCING_MS);
    return;
  }
  if (state !== 'connected') {
    scheduleKeepalive(KEEPALIVE_MS);
    return;
  }
  markCheckpoint('keepalive:before');
  const result = await sendKeepalive();
  markCheckpoint(`keepalive:after(${result})`);
  if (result === 'ok') failures = 0;
  // A result other than these two leaves the count alone. Two failures without a reset between
  // them stretch the gap from 45 s to 300 s.
  if (result === 'failed') failures += 1;
  if (failures < FAILURES_BEFORE_BACKOFF) {
    scheduleKeepalive(KEEPALIVE_MS);
    return;
  }
  diagLog(`keepalive backoff ${BACKOFF_MS}ms (failures=${failures})`, 'warn');
  scheduleKeepalive(BACKOFF_MS);
}
