import { imApi } from '@/api/client';
import { getUserID } from '@/api/credentials';
import { currentPlatformID } from '@/api/deviceIdentity';
import { onAppResume } from '@/base/appLifecycle';
import { type PluginListener, VrelCall, VrelPush } from '@/base/plugins';
import { isAndroidShell } from '@/base/runtime';
import { readLocal, writeLocal } from '@/base/storage';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { tMobile } from '@/i18n/i18n';
import { IMSDK, isNativeImRuntime } from '@/im/imsdk';
import type { SdkEventHandler } from '@/im/sdkEvents';
import { RECEIVE_OPTION } from '@/im/types';
import { useConnectionStore } from '@/store/useConnectionStore';
import { useConversationStore } from '@/store/useConversationStore';
import { useUserStore } from '@/store/useUserStore';
import { showConfirm } from '@/ui/feedback';
import { dispatchCallAction } from './callActions';

/** 90 days, in seconds */
const FCM_TOKEN_TTL_S = 7_776_000;
const PUSH_PREFS_DEBOUNCE_MS = 800;
const CALL_GUIDE_KEY = 'vq.shell.callGuideShown';

let cleanups: (() => void)[] = [];
let isStarted = false;
let prefsTimer: ReturnType<typeof setTimeout> | undefined;

/** Lets the phone shell notify of messages and calls for the signed-in user. */
export function startShellPush({ openConversation }: { openConversation(conversationID: string): void }): void {
  if (!isAndroidShell || isStarted) return;
  isStarted = true;
  listen(VrelPush.addListener('tokenRefresh', ({ token }) => void uploadPushToken(token)));
  listen(
    VrelPush.addListener('notificationTap', ({ conversationID }) => {
      if (conversationID) openConversation(conversationID);
    }),
  );
  listen(VrelCall.addListener('callAction', dispatchCallAction));
  cleanups.push(onAppResume(() => void VrelPush.clearMessageNotification().catch(() => undefined)));
  cleanups.push(useConversationStore.subscribe(schedulePushPrefs), useUserStore.subscribe(schedulePushPrefs));
  sendPushPrefs();
  if (!isNativeImRuntime) reportMessagesToShell();
  void startPushRegistration().then(showCallGuideOnce);
}

export async function stopShellPush(): Promise<void> {
  if (!isAndroidShell) return;
  for (const cleanup of cleanups) cleanup();
  cleanups = [];
  isStarted = false;
  clearTimeout(prefsTimer);
  await Promise.allSettled([
    VrelPush.setPrefs({ loggedIn: false, globalDnd: false, mutedConversationIDs: [] }),
    VrelPush.deleteToken(),
  ]);
}

function listen(registration: Promise<PluginListener>): void {
  registration.then(
    (listener) => {
      if (isStarted) cleanups.push(() => void listener.remove());
      else void listener.remove();
    },
    () => undefined,
  );
}

function sendPushPrefs(): void {
  const { globalRecvMsgOpt } = useUserStore.getState().selfInfo;
  const muted = useConversationStore
    .getState()
    .conversationList.filter(({ recvMsgOpt }) => recvMsgOpt !== RECEIVE_OPTION.notify);
  const mutedConversationIDs = muted.map(({ conversationID }) => conversationID);
  VrelPush.setPrefs({ loggedIn: true, globalDnd: Boolean(globalRecvMsgOpt), mutedConversationIDs }).catch(
    () => undefined,
  );
}

function schedulePushPrefs(): void {
  clearTimeout(prefsTimer);
  prefsTimer = setTimeout(sendPushPrefs, PUSH_PREFS_DEBOUNCE_MS);
}

/** The shell's own IM core notifies by itself; the page's core has to tell the shell. */
function reportMessagesToShell(): void {
  const onMessages: SdkEventHandler<'OnRecvNewMessages'> = ({ data }) => {
    const clientMsgIDs = data.map(({ clientMsgID }) => clientMsgID).filter(Boolean);
    if (document.hidden) VrelPush.notifyMessage({ clientMsgIDs }).catch(() => undefined);
  };
  const onDeleted: SdkEventHandler<'OnMsgDeleted'> = ({ data: { clientMsgID } }) => {
    if (clientMsgID) VrelPush.retractMessage({ clientMsgID }).catch(() => undefined);
  };
  IMSDK.on('OnRecvNewMessages', onMessages);
  IMSDK.on('OnMsgDeleted', onDeleted);
  cleanups.push(() => {
    IMSDK.off('OnRecvNewMessages', onMessages);
    IMSDK.off('OnMsgDeleted', onDeleted);
  });
}

async function startPushRegistration(): Promise<void> {
  await whenConnected();
  const permission = await VrelPush.checkPermission().catch(() => null);
  diagLog(`shell push: notifications=${permission?.notifications ?? 'error'}`);
  try {
    const { token } = await VrelPush.getToken();
    await uploadPushToken(token);
  } catch (error) {
    diagLog(`shell push: no FCM token ${describeError(error)}`, 'warn');
  }
}

/** Never resolves when the user signs out first. */
function whenConnected(): Promise<void> {
  const isConnected = () => ['connected', 'syncing'].includes(useConnectionStore.getState().state);
  if (isConnected()) return Promise.resolve();
  return new Promise((resolve) => {
    const stop = useConnectionStore.subscribe(() => {
      if (!isConnected()) return;
      stop();
      resolve();
    });
    cleanups.push(stop);
  });
}

async function uploadPushToken(fcmToken: string): Promise<void> {
  try {
    if (isNativeImRuntime) {
      await IMSDK.updateFcmToken({ fcmToken, expireTime: FCM_TOKEN_TTL_S });
    } else {
      const account = getUserID();
      if (!account) return;
      const token = { platformID: currentPlatformID, fcmToken, account, expireTime: FCM_TOKEN_TTL_S };
      await imApi.post('/third/fcm_update_token', token);
    }
    diagLog('shell push: token uploaded');
  } catch (error) {
    diagLog(`shell push: token upload failed ${describeError(error)}`, 'warn');
  }
}

/** Once per installation: without these permissions an incoming call cannot show itself. */
async function showCallGuideOnce(): Promise<void> {
  if (readLocal(CALL_GUIDE_KEY)) return;
  const state = await VrelCall.getPermissionState().catch(() => null);
  // Where storage is closed the guide would come back at every start.
  if (!state || !writeLocal(CALL_GUIDE_KEY, '1')) return;
  const buttons = { okText: tMobile('shell.goSettings'), cancelText: tMobile('shell.notNow') };
  if (state.fullScreenIntent === 'denied') {
    const question = { title: tMobile('shell.fsiTitle'), content: tMobile('shell.fsiBody') };
    if (await showConfirm({ ...question, ...buttons })) await VrelCall.openFullScreenIntentSettings().catch(() => {});
  } else if (state.backgroundPopup === 'denied') {
    const question = { title: tMobile('shell.bgPopupTitle'), content: tMobile('shell.bgPopupBody') };
    if (await showConfirm({ ...question, ...buttons })) await VrelCall.openBackgroundPopupSettings().catch(() => {});
  }
}
