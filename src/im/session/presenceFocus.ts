import { getChatToken } from '@/api/credentials';
import { currentPlatformID } from '@/api/deviceIdentity';
import { reportPresenceFocus, reportPresenceFocusByFetch } from '@/api/presenceApi';
import { isAndroidShell } from '@/base/runtime';
import { isSilenced } from './sdkGate';

const RETRY_DELAY_MS = 1000;
const MAX_RETRIES = 3;

interface PresencePorts {
  /** microseconds since the epoch */
  now(): number;
  isAway(): boolean;
  /** false = not delivered */
  send(isAway: boolean, timestamp: number): Promise<boolean>;
}

/** Tells the server whether the person looks at the app; the growing timestamps let it order late reports. */
export function createPresenceFocusReporter(ports: PresencePorts) {
  let retries = 0;
  let isRetryScheduled = false;
  let lastSent: boolean | undefined;
  let desired: boolean | undefined;
  let lastTimestamp = 0;
  let isRunning = false;

  async function run(): Promise<void> {
    if (isRunning) return;
    isRunning = true;
    while (desired !== undefined && desired !== lastSent) {
      const isAway = desired;
      lastSent = isAway;
      lastTimestamp = Math.max(lastTimestamp + 1, ports.now());
      const wasDelivered = await ports.send(isAway, lastTimestamp).catch(() => false);
      if (!wasDelivered) {
        if (lastSent === isAway) lastSent = undefined;
        scheduleRetry();
        break;
      }
      retries = 0;
    }
    isRunning = false;
  }

  function scheduleRetry(): void {
    if (isRetryScheduled || retries >= MAX_RETRIES) return;
    isRetryScheduled = true;
    retries += 1;
    setTimeout(() => {
      isRetryScheduled = false;
      desired = ports.isAway();
      void run();
    }, RETRY_DELAY_MS);
  }

  return {
    onActivityChanged(isActive: boolean): void {
      desired = !isActive;
      retries = 0;
      void run();
    },
    /** The server takes a new connection for a person who is there. */
    onConnected(): void {
      lastSent = false;
      desired = ports.isAway();
      retries = 0;
      void run();
    },
  };
}

const isPageHidden = () => document.visibilityState !== 'visible';
let isInstalled = false;

const reporter = createPresenceFocusReporter({
  now: () => Date.now() * 1000,
  isAway: () => isInstalled && isPageHidden(),
  async send(isAway, timestamp) {
    const token = getChatToken();
    if (!token) return false;
    try {
      await reportPresenceFocusByFetch(token, currentPlatformID, isAway, timestamp);
    } catch {
      await reportPresenceFocus(currentPlatformID, isAway, timestamp);
    }
    return true;
  },
});

/** The phone shell has a presence of its own. Gives the remover. */
export function installActivityReporter(): () => void {
  if (isAndroidShell) return () => {};
  isInstalled = true;
  const report = () => {
    if (!isSilenced()) reporter.onActivityChanged(!isPageHidden());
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
