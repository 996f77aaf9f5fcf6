import { getChatToken } from '@/api/credentials';
import { currentPlatformID } from '@/api/deviceIdentity';
import { reportPresenceFocus, reportPresenceFocusByFetch } from '@/api/presenceApi';
import { isAndroidShell } from '@/base/runtime';
import { serverNow } from '@/base/serverClock';
import { type GateResult, isSilenced } from './sdkGate';
import { createStateReporter } from './stateReporter';

interface PresencePorts {
  /** microseconds since the epoch */
  now(): number;
  isAway(): boolean;
  send(isAway: boolean, timestamp: number): Promise<GateResult>;
}

/** Tells the server whether the person looks at the app; the growing timestamps let it order late reports. */
export function createPresenceFocusReporter({ now, isAway, send }: PresencePorts) {
  let lastTimestamp = 0;
  const reporter = createStateReporter({
    canSend: () => true,
    read: isAway,
    send: (state) => {
      lastTimestamp = Math.max(lastTimestamp + 1, now());
      return send(state, lastTimestamp);
    },
  });

  return {
    onActivityChanged: () => void reporter.report('activity'),
    /** The server takes a new connection for a person who is there. */
    onConnected(): void {
      reporter.assume(false);
      void reporter.report('connected');
    },
  };
}

const isPageHidden = () => document.visibilityState !== 'visible';
let isInstalled = false;

const reporter = createPresenceFocusReporter({
  now: () => serverNow() * 1000,
  isAway: () => isInstalled && isPageHidden(),
  async send(isAway, timestamp) {
    const token = getChatToken();
    if (!token) return 'failed';
    try {
      await reportPresenceFocusByFetch(token, currentPlatformID, isAway, timestamp);
    } catch {
      await reportPresenceFocus(currentPlatformID, isAway, timestamp);
    }
    return 'ok';
  },
});

/** The phone shell has a presence of its own. Gives the remover. */
export function installActivityReporter(): () => void {
  if (isAndroidShell) return () => {};
  isInstalled = true;
  const report = () => {
    if (!isSilenced()) reporter.onActivityChanged();
  };
  document.addEventListener('visibilitychange', report, true);
  window.addEventListener('pageshow', report);
  return () => {
    document.removeEventListener('visibilitychange', report, true);
    window.removeEventListener('pageshow', report);
  };
}

export function onPresenceConnected(): void {
  if (!isAndroidShell) reporter.onConnected();
}
