/*
 * Decides whether a kicked session can go on, and ends it if not. After a short grace time a kick
 * runs one recovery: the device list must still hold this device, the token must be valid, and
 * then a silent login is made, all within one deadline. A shared budget limits how often this
 * happens. Since a login can finish after its recovery was given up, a guard lets it be recognised
 * and undone. A separate watchdog checks the token when connects keep failing.
 */
import { checkImTokenValidity, type DeviceList, type DeviceProbe, probeDevicesQuietly } from '@/api/deviceApi';
import { getLocalDeviceId } from '@/api/deviceIdentity';
import { terminateSession } from '@/api/sessionPolicy';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { IMSDK } from '@/im/imsdk';
import { useConnectionStore } from '@/store/useConnectionStore';
import { type ReloginGuard, silentRelogin } from './imLogin';
import { withTimeout } from './sdkGate';

/** The server may still say why. */
const KICK_GRACE_MS = 1500;
const RECOVERY_LIMIT_MS = 45_000;
const BUDGET_ATTEMPTS = 2;
const BUDGET_WINDOW_MS = 60_000;
const DISCARD_TIMEOUT_MS = 10_000;

type TokenValidity = 'valid' | 'invalid' | 'unknown';

/** At most two recoveries a minute: a device that is kicked again and again has to end. */
export function createKickBudget() {
  let attempts: number[] = [];
  return {
    take(): boolean {
      const now = Date.now();
      // The window slides: kicks at 0 s and 50 s use it up, one at 55 s is refused, and at 60 s
      // the first no longer counts. A refused attempt is not recorded and so does not prolong the
      // wait.
      attempts = attempts.filter((at) => now - at < BUDGET_WINDOW_MS);
      if (attempts.length >= BUDGET_ATTEMPTS) return false;
      attempts.push(now);
      return true;
    },
  };
}

const kickBudget = createKickBudget();

/**
 * An empty ID is never trusted, even if the list holds an empty one. A missing list counts as not
 * trusted.
 */
const isDeviceStillTrusted = (list: DeviceList | undefined, deviceID: string) =>
  Boolean(deviceID) &&
  (list?.current?.deviceID === deviceID || list?.devices?.some((device) => device.deviceID === deviceID) === true);

interface RecoveryPorts {
  deviceID: string;
  budget: { take(): boolean };
  probeDevices(): Promise<DeviceProbe>;
  checkToken(): Promise<TokenValidity>;
  relogin(guard: ReloginGuard): Promise<void>;
  /** the session has ended for another reason */
  isOver(): boolean;
  discardRelogin(): Promise<void>;
}

const log = (text: string) => diagLog(`kick recovery: ${text}`, 'warn');

/** Resolves to true when the session goes on: another device was meant, this one is still trusted. */
export async function recoverFromKick(ports: RecoveryPorts): Promise<boolean> {
  if (!ports.budget.take()) {
    log('attempt limit reached (2 per 60s), end session');
    return false;
  }
  // Set by the deadline or by a failed login, and read through the guard by whatever is still
  // running.
  let isGivenUp = false;
  let isDiscarded = false;
  const isStale = () => isGivenUp || ports.isOver();
  const discard = () => {
    // Both the login and the recovery may find out that they are late; the flag keeps this to one
    // logout.
    if (isDiscarded) return;
    isDiscarded = true;
    log('late relogin belongs to an ended recovery/session, discard (logout SDK)');
    ports.discardRelogin().catch((error: unknown) => log(`discard late relogin failed (${describeError(error)})`));
  };

  async function recover(): Promise<boolean> {
    const probe = await ports.probeDevices();
    // The deadline may have passed or the session may have ended during the wait, so this is asked
    // again after each step. The deadline cannot stop a running step.
    if (isStale()) return false;
    if (!probe.ok) {
      log(`probe failed (errCode=${probe.errCode ?? 'none'}), end session`);
      return false;
    }
    if (!isDeviceStillTrusted(probe.data, ports.deviceID)) {
      log('this device is no longer trusted, end session');
      return false;
    }
    // A check that fails counts as unknown, which ends the session just like an invalid token.
    const validity = await ports.checkToken().catch((): TokenValidity => 'unknown');
    if (isStale()) return false;
    if (validity !== 'valid') {
      log(`local IM token ${validity === 'invalid' ? 'revoked' : 'unverifiable'}, end session`);
      return false;
    }
    try {
      await ports.relogin({ isStale, discard });
    } catch (error) {
      // The login may still complete behind the rejected promise; from here on its guard reports
      // it as stale.
      isGivenUp = true;
      log(`relogin failed (${describeError(error)}), end session`);
      return false;
    }
    if (isStale()) {
      discard();
      return false;
    }
    log('sibling device kicked by platform-level logout, silently reconnected');
    return true;
  }

  let timer: ReturnType<typeof setTimeout> | undefined;
  const deadline = new Promise<false>((resolve) => {
    timer = setTimeout(() => {
      isGivenUp = true;
      log(`not finished within ${RECOVERY_LIMIT_MS}ms, end session`);
      resolve(false);
    }, RECOVERY_LIMIT_MS);
  });
  // Without clearing the timer, it would mark a recovery that had succeeded as given up and log a
  // false timeout.
  return Promise.race([recover(), deadline]).finally(() => clearTimeout(timer));
}

const isOver = () => useConnectionStore.getState().state === 'sessionInvalid';

async function discardLateRelogin(): Promise<void> {
  // The SDK is shared, so a logout now would hit the session that has taken the place of the ended
  // one.
  if (!isOver()) {
    log('late relogin dropped, a new session is active');
    return;
  }
  await withTimeout(IMSDK.logout(), 'discard late relogin', DISCARD_TIMEOUT_MS);
  log('late relogin discarded, SDK logged out');
}

const runKickRecovery = () =>
  recoverFromKick({
    deviceID: getLocalDeviceId(),
    budget: kickBudget,
    probeDevices: probeDevicesQuietly,
    checkToken: checkImTokenValidity,
    relogin: silentRelogin,
    isOver,
    discardRelogin: discardLateRelogin,
  });

let isHandlingKick = false;

/** A kick may have been meant for another device: the session ends only when it cannot be taken up again. */
export function handleKick(): void {
  // Further kicks are ignored until the running one is settled: kicks at 0 ms and 1000 ms give one
  // recovery, begun at 1500 ms.
  if (isHandlingKick || isOver()) return;
  isHandlingKick = true;
  setTimeout(async () => {
    const isRestored = !isOver() && (await runKickRecovery().catch(() => false));
    isHandlingKick = false;
    if (!isRestored) terminateSession('kicked');
  }, KICK_GRACE_MS);
}

const FAILURES_BEFORE_CHECK = 3;
const CHECK_GAP_MS = 30_000;

/** A token revoked while this device was offline shows only in connects that keep failing. */
export function createImTokenWatchdog(ports: {
  check(): Promise<TokenValidity>;
  onInvalid(): void;
  isDone(): boolean;
}) {
  let failures = 0;
  let isChecking = false;
  // Makes the gap test pass for the first check, whatever the clock shows.
  let lastCheckAt = Number.NEGATIVE_INFINITY;
  return {
    onSuccess(): void {
      failures = 0;
    },
    async onFailed(): Promise<void> {
      failures += 1;
      const now = Date.now();
      // The count is not reset by a check. After the third failure in a row, each later one may
      // check again once 30 s have passed since the last check began.
      if (failures < FAILURES_BEFORE_CHECK || isChecking || ports.isDone() || now - lastCheckAt < CHECK_GAP_MS) return;
      isChecking = true;
      lastCheckAt = now;
      const validity = await ports.check().catch((): TokenValidity => 'unknown');
      isChecking = false;
      // The session may have ended during the check. An unknown result changes nothing here; a
      // later failure can ask again.
      if (validity === 'invalid' && !ports.isDone()) ports.onInvalid();
    },
  };
}
