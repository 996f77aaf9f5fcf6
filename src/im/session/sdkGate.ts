import { isPageExitError } from '@/api/toast';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { markCheckpoint } from '@/diagnostics/watchdog';
import { IMSDK, isNativeImRuntime } from '@/im/imsdk';

export class CallTimeoutError extends Error {
  override name = 'CallTimeoutError';
  constructor(label: string, ms: number) {
    super(`${label} timeout after ${ms}ms`);
  }
}

/** Settles like the promise, or fails once the time is up; a late answer is only logged. */
export function withTimeout<T>(pending: Promise<T>, label: string, ms: number): Promise<T> {
  const startedAt = Date.now();
  let hasTimedOut = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise<never>((_, reject) => {
    timer = setTimeout(() => {
      hasTimedOut = true;
      reject(new CallTimeoutError(label, ms));
    }, ms);
  });
  const settle = (outcome: string) => {
    clearTimeout(timer);
    if (hasTimedOut) diagLog(`${label} ${outcome} late after ${Date.now() - startedAt}ms`, 'warn');
  };
  pending.then(
    () => settle('resolved'),
    (error: unknown) => settle(`rejected(${describeError(error)})`),
  );
  return Promise.race([pending, timeout]);
}

export type GateResult = 'ok' | 'skipped' | 'failed';
type CallKind = 'bgStatus' | 'network';

const GATE_TIMEOUT_MS = 5000;
/** A call that hangs longer than this no longer keeps others of its kind back. */
const GATE_STALE_MS = 60_000;
const startedCalls = new Map<CallKind, number>();

let isReloading = false;

/** True once the page has begun to reload by itself: nothing new goes to the IM core any more. */
export const isSilenced = () => isReloading;
export function silenceForReload(): void {
  isReloading = true;
}

export const logWakeStep = (step: string) => diagLog(`wakestep: ${step}`);

interface GateOptions {
  /** comes again and again: only a failure is worth a line in the log, which holds few */
  isRoutine?: boolean;
}

/** Keeps one call of each kind in flight; a core that does not answer must not pile them up. */
export async function gatedSdkCall(
  kind: CallKind,
  label: string,
  start: () => Promise<unknown>,
  { isRoutine = false }: GateOptions = {},
): Promise<GateResult> {
  if (isReloading) {
    diagLog(`${label} skipped: preventive reload in progress`, 'warn');
    return 'skipped';
  }
  const startedAt = Date.now();
  const busySince = startedAt - (startedCalls.get(kind) ?? Number.NEGATIVE_INFINITY);
  const step = (text: string) => {
    if (!isRoutine) logWakeStep(`sdk/${label} ${text}`);
  };
  if (busySince < GATE_STALE_MS) {
    step(`gate busySince=${busySince}ms`);
    diagLog(`${label} skipped: in-flight for ${busySince}ms`, 'warn');
    return 'skipped';
  }

  startedCalls.set(kind, startedAt);
  const release = () => {
    if (startedCalls.get(kind) === startedAt) startedCalls.delete(kind);
  };
  try {
    step('invoke:before');
    markCheckpoint(`invoking:${label}`);
    const pending = start();
    markCheckpoint(`invoked:${label}`);
    pending.then(release, release);
    step('invoke:returned');
    step('await:before');
    await withTimeout(pending, label, GATE_TIMEOUT_MS);
    step('await:resolved');
    if (!isRoutine) diagLog(`${label} ok in ${Date.now() - startedAt}ms`);
    return 'ok';
  } catch (error) {
    if (isPageExitError(error)) return 'skipped';
    step('await:rejected');
    diagLog(`${label} failed in ${Date.now() - startedAt}ms: ${describeError(error)}`, 'warn');
    return 'failed';
  }
}

/** Lets the IM core look at its connection at once instead of at its next attempt. */
export async function notifyNetworkChanged(reason: string): Promise<GateResult> {
  if (isNativeImRuntime) return 'ok';
  if (isReloading) return 'skipped';
  return gatedSdkCall('network', `networkStatusChanged[${reason}]`, () => IMSDK.networkStatusChanged());
}
