import { isDesktopShell } from '@/base/runtime';
import { IMSDK, isNativeImRuntime } from '@/im/imsdk';
import { useConnectionStore } from '@/store/useConnectionStore';
import { type GateResult, gatedSdkCall, isSilenced } from './sdkGate';

const RETRY_DELAY_MS = 1000;
const MAX_RETRIES = 3;

interface ReporterPorts {
  isTransportReady(): boolean;
  isInBackground(): boolean;
  isSilenced(): boolean;
  send(isInBackground: boolean, reason: string): Promise<GateResult>;
}

/** Tells the IM core whether the page is in the background: one send at a time, the latest state wins. */
export function createBackgroundStatusReporter(ports: ReporterPorts) {
  /** asked for while there was no connection */
  let isPending = false;
  /** what the core has accepted last; undefined after a failure */
  let lastSent: boolean | undefined;
  let hasEverSent = false;
  /** makes one send happen although nothing has changed */
  let forcedReason = '';
  let cycle: Promise<GateResult> | null = null;
  let retries = 0;
  let isRetryScheduled = false;

  const canSend = () => !ports.isSilenced() && ports.isTransportReady();

  async function sendUntilCurrent(reason: string): Promise<GateResult> {
    let result: GateResult = 'skipped';
    for (let nextReason = reason; ; nextReason = `${reason}+latest`) {
      if (!canSend()) {
        if (!ports.isSilenced()) isPending = true;
        return result;
      }
      const value = ports.isInBackground();
      if (!forcedReason && value === lastSent) return result;
      const sendReason = forcedReason || nextReason;
      forcedReason = '';
      hasEverSent = true;
      result = await ports.send(value, sendReason).catch((): GateResult => 'failed');
      if (result !== 'ok') {
        lastSent = undefined;
        scheduleRetry();
        return result;
      }
      lastSent = value;
      retries = 0;
    }
  }

  function runCycle(reason: string): Promise<GateResult> {
    // Begins after this step, so that a request from within the send joins this cycle.
    cycle ??= Promise.resolve(reason)
      .then(sendUntilCurrent)
      .finally(() => {
        cycle = null;
      });
    return cycle;
  }

  function scheduleRetry(): void {
    if (isRetryScheduled || retries >= MAX_RETRIES) return;
    isRetryScheduled = true;
    retries += 1;
    setTimeout(() => {
      isRetryScheduled = false;
      if (canSend()) void runCycle('retry');
    }, RETRY_DELAY_MS);
  }

  return {
    /** The page has been hidden or shown. */
    async report(reason: string): Promise<GateResult> {
      if (ports.isSilenced()) return 'skipped';
      if (!ports.isTransportReady()) {
        isPending = true;
        return 'skipped';
      }
      retries = 0;
      return runCycle(reason);
    },
    /** One send whatever the state. */
    async keepalive(): Promise<GateResult> {
      if (!canSend()) return 'skipped';
      forcedReason = 'keepalive';
      return runCycle('keepalive');
    },
    /** Sends what a missing connection has kept back. */
    async flushPending(): Promise<GateResult> {
      if (!canSend()) return 'skipped';
      const isStale = hasEverSent && lastSent !== ports.isInBackground();
      if (!isPending && !isStale) return 'skipped';
      forcedReason = isPending ? 'connected-flush' : 'connected-stale';
      isPending = false;
      retries = 0;
      return runCycle(forcedReason);
    },
  };
}

const reporter = createBackgroundStatusReporter({
  isTransportReady: () => ['connected', 'syncing'].includes(useConnectionStore.getState().state),
  isInBackground: () => !isDesktopShell && document.visibilityState !== 'visible',
  isSilenced,
  send: (isInBackground, reason) =>
    gatedSdkCall('bgStatus', `bgStatus(${isInBackground})[${reason}]`, () =>
      IMSDK.setAppBackgroundStatus(isInBackground),
    ),
});

/** The phone shell's own core watches the app by itself. */
const unlessNative = (operation: () => Promise<GateResult>): Promise<GateResult> =>
  isNativeImRuntime ? Promise.resolve('ok') : operation();

export const reportBackgroundStatus = (reason: 'hidden' | 'visible') => unlessNative(() => reporter.report(reason));
export const sendKeepalive = () => unlessNative(reporter.keepalive);
export const flushBackgroundStatus = () => unlessNative(reporter.flushPending);
