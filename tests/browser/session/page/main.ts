/** The IM session without the app's screens: what stands on it, driven and read by the tests. */
import { createApiClient } from '@/api/client';
import { storeCredentials } from '@/api/credentials';
import { removeOtherDevices } from '@/api/deviceApi';
import { currentPlatformID, devicePayload } from '@/api/deviceIdentity';
import { setSessionTerminator } from '@/api/sessionPolicy';
import { transformPassword } from '@/api/transformPassword';
import { createSessionController } from '@/auth/sessionMachine';
import { apiBase } from '@/base/config';
import { keepCurrent } from '@/conversations/catchUp';
import { createHistory } from '@/conversations/history';
import { diagText } from '@/diagnostics/diagLog';
import { markCheckpoint, probeWatchdog } from '@/diagnostics/watchdog';
import { getI18n } from '@/i18n/i18n';
import { IMSDK, sdkRuntime } from '@/im/imsdk';
import { sendKeepalive } from '@/im/session/backgroundStatus';
import { hydrateConversationSnapshot } from '@/im/session/conversationSnapshot';
import { startImSession } from '@/im/session/startImSession';
import { readStoredSession } from '@/im/session/storedSession';
import { useNavStore } from '@/mobile/shell/frame/useNavStore';
import * as serviceWorkerBridge from '@/notifications/serviceWorkerBridge';
import { displayNamesOf } from '@/notifications/useServiceWorkerDisplayNames';
import { useConnectionStore } from '@/store/useConnectionStore';
import { useContactStore } from '@/store/useContactStore';
import { useConversationStore } from '@/store/useConversationStore';
import { useUserStore } from '@/store/useUserStore';

/**
 * Reasons in the order they were told. Nothing removes repeats, so a reason told twice shows up as
 * two entries.
 */
const ended: string[] = [];
const controller = createSessionController({
  onPhase: () => {},
  onTerminated: () => useConnectionStore.getState().onSessionInvalid(),
  showSessionEnd: async (reason) => void ended.push(reason),
  clearSession: async () => {},
  onError: console.error,
});
controller.settleSignIn(controller.generation, 'ready');
// Set while the module loads, before `start` can run, so that an end found during the start
// reaches this controller.
setSessionTerminator(controller.terminate);

/** What the page showed before the IM core had anything to say. */
let paintedAtStart: string[] = [];

/**
 * Runs at page load and again after a sign-in; without a stored session it leaves the page idle.
 * The names are read between hydrating and starting the session, so they come from the snapshot
 * alone.
 */
async function start(): Promise<void> {
  const stored = readStoredSession();
  if (!stored) return;
  hydrateConversationSnapshot(stored.userID);
  paintedAtStart = useConversationStore.getState().conversationList.map(({ showName }) => showName);
  startImSession(() => ended.push('sign-in needed'));
}

async function signIn(account: string, password: string): Promise<void> {
  const body = { account, password: transformPassword(password), platform: currentPlatformID, ...devicePayload() };
  const answer = await createApiClient(apiBase).post<{ chatToken: string; imToken: string; userID: string }>(
    '/account/login',
    body,
  );
  // Must come before `start`, which reads the session back from storage and would otherwise return
  // at once.
  storeCredentials(answer.data);
  await start();
}

/**
 * Store entries are the `getState` functions themselves, so each call from a test reads the state
 * of that moment. `ended` can be shared as it is, because it is changed in place.
 */
const page = {
  IMSDK,
  sdkRuntime,
  signIn,
  ended,
  // A function, since `start` assigns a new array and a plain property would keep the empty one.
  paintedAtStart: () => paintedAtStart,
  log: diagText,
  connection: useConnectionStore.getState,
  contacts: useContactStore.getState,
  conversations: useConversationStore.getState,
  user: useUserStore.getState,
  createHistory,
  keepCurrent,
  nav: useNavStore.getState,
  removeOtherDevices,
  markCheckpoint,
  probeWatchdog,
  sendKeepalive,
  displayNamesOf,
  ...serviceWorkerBridge,
};
export type SessionPage = typeof page;

// Tests wait for `session` on the window. `start` has no await inside and runs in the same turn,
// so `paintedAtStart` is already filled when they first see it.
void getI18n().then(() => {
  Object.assign(window, { session: page });
  return start();
});
