import { getImToken, getUserID } from '@/api/credentials';
import { bindDeviceAtStart } from '@/api/deviceBinding';
import { currentPlatformID } from '@/api/deviceIdentity';
import { readErrCode } from '@/api/errorText';
import { isSessionExpiredError } from '@/api/sessionPolicy';
import { subscribeWebPush } from '@/api/webPush';
import { imApiBase, imWsUrl } from '@/base/config';
import { desktopShell, isDesktopShell } from '@/base/runtime';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { endPreventiveRestoreUi } from '@/diagnostics/preventiveRestore';
import { markCheckpoint } from '@/diagnostics/watchdog';
import { awaitSdkRuntimeReady, IMSDK, isNativeImRuntime, purgeStaleWasmCache } from '@/im/imsdk';
import { SDK_LOG_SETTINGS } from '@/im/sdkConfig';
import type { SdkLogin } from '@/im/sdkOperations';
import { bootMark } from '@/mobile/perf/bootMark';
import { useConnectionStore } from '@/store/useConnectionStore';
import { useContactStore } from '@/store/useContactStore';
import { useConversationStore } from '@/store/useConversationStore';
import { useUserStatusStore } from '@/store/useUserStatusStore';
import { useUserStore } from '@/store/useUserStore';
import { handleLoginFailure, RuntimeLoadFailedError, RuntimeLoadTimeoutError } from './loginFailure';
import { loadPostLoginData } from './postLoginLoad';
import { reconcileLocalDb } from './reconcileLocalDb';
import { isSilenced, withTimeout } from './sdkGate';

const LOGIN_TIMEOUT_MS = 45_000;
const SILENT_LOGIN_TIMEOUT_MS = 20_000;
const RUNTIME_HINT_AFTER_MS = 300;
const RUNTIME_LIMIT_MS = 180_000;
const ALREADY_LOGGED_IN = 10102;
const WEB_PLATFORM = 5;

/** fresh: a plain login; reused: the core had this user already; relogin: it had somebody else. */
type LoginOutcome = 'fresh' | 'reused' | 'relogin';

interface LoginSteps {
  login(): Promise<unknown>;
  logout(): Promise<unknown>;
  getLoggedInUserID(): Promise<string>;
  expectedUserID: string;
}

export async function loginWithReuse(steps: LoginSteps): Promise<LoginOutcome> {
  try {
    await steps.login();
    return 'fresh';
  } catch (error) {
    if (readErrCode(error) !== ALREADY_LOGGED_IN) throw error;
  }
  const userID = await steps.getLoggedInUserID().catch((error: unknown) => {
    diagLog(`10102: cannot read logged-in user, will relogin (${describeError(error)})`, 'warn');
    return '';
  });
  if (userID && userID === steps.expectedUserID) {
    diagLog('10102: SDK session already valid for same user, reuse', 'warn');
    return 'reused';
  }
  diagLog(
    `10102: SDK session belongs to ${userID || 'unknown'}, expected ${steps.expectedUserID}; logout then relogin`,
    'warn',
  );
  await steps.logout();
  await steps.login();
  return 'relogin';
}

async function waitForSdkRuntime(): Promise<void> {
  let readiness = await awaitSdkRuntimeReady(RUNTIME_HINT_AFTER_MS);
  if (readiness === 'timeout') {
    diagLog('sdk runtime still loading, show loading hint');
    const { updateIsLoadingRuntime } = useUserStore.getState();
    updateIsLoadingRuntime(true);
    try {
      readiness = await awaitSdkRuntimeReady(RUNTIME_LIMIT_MS);
    } finally {
      updateIsLoadingRuntime(false);
    }
    if (readiness === 'timeout') {
      throw new RuntimeLoadTimeoutError(`sdk runtime not ready after ${RUNTIME_LIMIT_MS}ms`);
    }
    diagLog(`sdk runtime ${readiness}`);
  }
  if (readiness === 'failed') throw new RuntimeLoadFailedError();
  if (readiness === 'no-signal') diagLog('sdk runtime ready signal unavailable, falling back to plain login', 'warn');
}

const serverAddresses = { apiAddr: imApiBase, wsAddr: imWsUrl };

/** Only the cores of the shells are set up apart from the login. */
async function initShellSdk(): Promise<void> {
  const common = { ...serverAddresses, logLevel: SDK_LOG_SETTINGS.logLevel, isLogStandardOutput: false };
  if (isNativeImRuntime) {
    const files = { dataDir: '', logFilePath: '' };
    await IMSDK.initSDK({ ...common, ...files, platformID: currentPlatformID, systemType: 'android' });
    bootMark('sdk:native-init-done');
  } else if (isDesktopShell) {
    const shell = desktopShell();
    await IMSDK.initSDK({
      ...common,
      platformID: currentPlatformID,
      dataDir: shell?.getDataPath?.('sdkResources') || './',
      logFilePath: shell?.getDataPath?.('logsPath') || './',
      systemType: 'electron',
    });
  }
}

function loginArgument(platformID: number): SdkLogin {
  const credentials = { userID: getUserID(), token: getImToken() };
  if (isNativeImRuntime || isDesktopShell) return credentials;
  const { logLevel, isLogStandardOutput } = SDK_LOG_SETTINGS;
  return { ...credentials, platformID, ...serverAddresses, logLevel, isLogStandardOutput };
}

function onImLoginDone(outcome: LoginOutcome): void {
  bootMark(`sdk:login-done-${outcome}`);
  diagLog(`login success (${outcome})`);
  if (outcome === 'reused') useConnectionStore.getState().onSessionReused();
  loadPostLoginData();
  if (outcome === 'reused') {
    // After a fresh login the end of the first sync loads them.
    void useContactStore.getState().getFriendListByReq();
    void useContactStore.getState().getGroupListByReq();
    // No connection is made that would ask for it.
    useUserStatusStore.getState().resyncUserStatusSubscription();
  }
  void subscribeWebPush();
  void bindDeviceAtStart();
}

async function loginToIm(): Promise<void> {
  if (isSilenced()) return;
  const { updateIsLogining } = useUserStore.getState();
  await reconcileLocalDb();
  updateIsLogining(true);
  markCheckpoint('login:start');
  diagLog('login start');
  try {
    await waitForSdkRuntime();
    bootMark('sdk:runtime-awaited');
    void purgeStaleWasmCache();
    await initShellSdk();
    const argument = loginArgument(currentPlatformID);
    const outcome = await loginWithReuse({
      login: () => withTimeout(IMSDK.login(argument), 'login', LOGIN_TIMEOUT_MS),
      logout: () => IMSDK.logout(),
      getLoggedInUserID: async () =>
        (await withTimeout(IMSDK.getSelfUserInfo(), 'getSelfUserInfo', LOGIN_TIMEOUT_MS)).data?.userID ?? '',
      expectedUserID: argument.userID,
    });
    hasLoginFailed = false;
    onImLoginDone(outcome);
  } catch (error) {
    hasLoginFailed = !isSessionExpiredError(error);
    endPreventiveRestoreUi('login failed');
    handleLoginFailure(error);
    // An empty list would say that there are no chats.
    if (hasLoginFailed) void useConversationStore.getState().reloadAfterSyncFailed();
  } finally {
    updateIsLogining(false);
  }
}

let isLoginInFlight = false;
let hasLoginFailed = false;

/** Never rejects: a failure is shown to the person. */
export async function runImLoginOnce(): Promise<void> {
  if (isLoginInFlight) {
    diagLog('login already in flight, skip duplicate entry', 'warn');
    return;
  }
  isLoginInFlight = true;
  await loginToIm();
  isLoginInFlight = false;
}

/** Who did not reload after a failed login can still be logged in. */
export async function retryFailedLogin(): Promise<void> {
  const isOver = useConnectionStore.getState().state === 'sessionInvalid';
  if (hasLoginFailed && !isLoginInFlight && !isOver) await runImLoginOnce();
}

/** Lets a recovery that has been given up undo a login that succeeds too late. */
export interface ReloginGuard {
  isStale(): boolean;
  discard(): void;
}

/** Logs in again with the stored token, without the person noticing. */
export async function silentRelogin(guard?: ReloginGuard): Promise<void> {
  if (!getImToken() || !getUserID()) throw new Error('silent relogin: no local credentials');
  const login = () => {
    const pending = IMSDK.login(loginArgument(WEB_PLATFORM));
    pending.then(
      () => {
        if (guard?.isStale()) guard.discard();
      },
      () => undefined,
    );
    return withTimeout(pending, 'silent relogin', SILENT_LOGIN_TIMEOUT_MS);
  };
  try {
    await login();
  } catch (error) {
    if (readErrCode(error) !== ALREADY_LOGGED_IN) throw error;
    diagLog('silent relogin: SDK still logged in (10102 repeat), logout then login', 'warn');
    await withTimeout(IMSDK.logout(), 'silent relogin logout', SILENT_LOGIN_TIMEOUT_MS);
    await login();
  }
}
