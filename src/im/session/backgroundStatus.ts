import { isDesktopShell } from '@/base/runtime';
import { IMSDK, isNativeImRuntime } from '@/im/imsdk';
import { useConnectionStore } from '@/store/useConnectionStore';
import { type GateResult, gatedSdkCall, isSilenced } from './sdkGate';
import { createStateReporter } from './stateReporter';

const HEARTBEAT = 'keepalive';

interface ReporterPorts {
  isTransportReady(): boolean;
  isInBackground(): boolean;
  isSilenced(): boolean;
  send(isInBackground: boolean, reason: string): Promise<GateResult>;
}

/** Tells the IM core whether the page is in the background, as soon as there is a connection. */
export function createBackgroundStatusReporter({ isTransportReady, isInBackground, isSilenced, send }: ReporterPorts) {
  /** asked for while there was no connection */
  let isPending = false;
  let hasEverSent = false;

  const canSend = () => {
    if (isSilenced()) return false;
    isPending ||= !isTransportReady();
    return isTransportReady();
  };
  const reporter = createStateReporter({
    canSend,
    read: isInBackground,
    send: (state, reason) => {
      hasEverSent = true;
      return send(state, reason);
    },
  });

  return {
    /** The page has been hidden or shown. */
    report: async (reason: string): Promise<GateResult> => (canSend() ? reporter.report(reason) : 'skipped'),
    /** One send whatever the state. */
    keepalive: async (): Promise<GateResult> =>
      !isSilenced() && isTransportReady() ? reporter.force(HEARTBEAT) : 'skipped',
    /** Sends what a missing connection has kept back. */
    async flushPending(): Promise<GateResult> {
      if (isSilenced() || !isTransportReady()) return 'skipped';
      const isStale = hasEverSent && !reporter.isCurrent();
      if (!isPending && !isStale) return 'skipped';
      const reason = isPending ? 'connected-flush' : 'connected-stale';
      isPending = false;
      // told before or not: a new connection may not know it
      reporter.assume(!isInBackground());
      return reporter.report(reason);
    },
  };
}

const reporter = createBackgroundStatusReporter({
  isTransportReady: () => ['connected', 'syncing'].includes(useConnectionStore.getState().state),
  isInBackground: () => !isDesktopShell && document.visibilityState !== 'visible',
  isSilenced,
  send: (isInBackground, reason) =>
    gatedSdkCall(
      'bgStatus',
      `bgStatus(${isInBackground})[${reason}]`,
      () => IMSDK.setAppBackgroundStatus(isInBackground),
      { isRoutine: reason === HEARTBEAT },
    ),
});

/** The phone shell's own core watches the app by itself. */
const unlessNative = (operation: () => Promise<GateResult>): Promise<GateResult> =>
  isNativeImRuntime ? Promise.resolve('ok') : operation();

export const reportBackgroundStatus = (reason: 'hidden' | 'visible') => unlessNative(() => reporter.report(reason));
export const sendKeepalive = () => unlessNative(reporter.keepalive);
export const flushBackgroundStatus = () => unlessNative(reporter.flushPending);
