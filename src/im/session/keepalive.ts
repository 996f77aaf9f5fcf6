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
/** The timers of a hidden page are slowed down, those of a worker are not. */
const TICKER = "setInterval(() => postMessage({ type: 'tick' }), 2000);";

let isStopped = true;
/** 0 = none */
let dueAt = 0;
let failures = 0;
let ticker: { worker: Worker; url: string } | null = null;

/** Repeats the background state as a heartbeat. */
export function startKeepalive(): void {
  isStopped = false;
  failures = 0;
  startTicker();
  scheduleKeepalive(KEEPALIVE_MS);
}

export function stopKeepalive(): void {
  isStopped = true;
  dueAt = 0;
  try {
    ticker?.worker.terminate();
  } catch (error) {
    diagLog(`keepalive worker terminate failed: ${describeError(error)}`, 'warn');
  }
  if (ticker) URL.revokeObjectURL(ticker.url);
  ticker = null;
}

export function scheduleKeepalive(delayMs: number): void {
  dueAt = isStopped || isSilenced() ? 0 : Date.now() + delayMs;
}

export function onKeepaliveConnected(): void {
  if (isStopped) return;
  failures = 0;
  scheduleKeepalive(AFTER_CONNECT_MS);
}

function startTicker(): void {
  if (ticker || typeof Worker === 'undefined') return;
  try {
    const url = URL.createObjectURL(new Blob([TICKER], { type: 'text/javascript' }));
    const worker = new Worker(url);
    worker.onmessage = onTick;
    worker.onerror = (event) => diagLog(`keepalive worker error: ${event.message}`, 'warn');
    ticker = { worker, url };
  } catch (error) {
    diagLog(`keepalive worker start failed: ${describeError(error)}`, 'warn');
  }
}

function onTick(): void {
  if (!isStopped && !isSilenced() && dueAt > 0 && Date.now() >= dueAt) void keepaliveTick();
}

async function keepaliveTick(): Promise<void> {
  dueAt = 0;
  const { state } = useConnectionStore.getState();
  if (state === 'syncing') {
    diagLog('keepalive deferred: syncing');
    scheduleKeepalive(WHILE_SYNCING_MS);
    return;
  }
  if (state !== 'connected') {
    diagLog(`keepalive skipped: connect=${state}`);
    scheduleKeepalive(KEEPALIVE_MS);
    return;
  }
  markCheckpoint('keepalive:before');
  const result = await sendKeepalive();
  markCheckpoint(`keepalive:after(${result})`);
  if (result === 'ok') failures = 0;
  if (result === 'failed') failures += 1;
  if (failures < FAILURES_BEFORE_BACKOFF) {
    scheduleKeepalive(KEEPALIVE_MS);
    return;
  }
  diagLog(`keepalive backoff ${BACKOFF_MS}ms (failures=${failures})`, 'warn');
  scheduleKeepalive(BACKOFF_MS);
}
