import type { ApiEnvelope } from '@/api/client';
import { clearProfile, getUserID, isSessionReplaced, useMustChangePasswordStore } from '@/api/credentials';
import { isNetworkError } from '@/api/errorText';
import { type SessionEndReason, setSessionTerminator, terminateSession } from '@/api/sessionPolicy';
import { unsubscribeWebPush } from '@/api/webPush';
import { dropPictures } from '@/base/pictureCache';
import { replacePage } from '@/base/replacePage';
import { sealLocal } from '@/base/storage';
import { raceWithDefault } from '@/base/timers';
import { keepUnsentTexts } from '@/conversations/unstoredTexts';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { tMobile } from '@/i18n/i18n';
import { IMSDK } from '@/im/imsdk';
import { hydrateConversationSnapshot, stopSnapshotWriter } from '@/im/session/conversationSnapshot';
import { startImSession } from '@/im/session/startImSession';
import { readStoredSession, waitForStoredCredentials } from '@/im/session/storedSession';
import { updateUnreadBadge } from '@/notifications/badges';
import { stopShellPush } from '@/notifications/nativePush';
import { closeShownNotifications, postDisplayNamesToServiceWorker } from '@/notifications/serviceWorkerBridge';
import { useConnectionStore } from '@/store/useConnectionStore';
import { useDeviceProtectionStore } from '@/store/useDeviceProtectionStore';
import { selfUserID } from '@/store/useUserStore';
import { showSessionEnd } from '@/ui/feedback';
import { applyLoginResponse, type LoginReply } from './accountApi';
import {
  clearSigningOutMark,
  isSigningOutMarked,
  markSigningOut,
  noteOwnSessionEnd,
  ownSessionEnd,
  saveLastLoginAccount,
  writeLoginNotice,
} from './accountMemory';
import { isLoginCovered, useAuthFlowStore } from './authFlow';
import { areChatsKept, clearFormerChats, formerChatsCleared, keepForReturn, takeOverChats } from './formerChats';
import { finishLeftSessions, signOutThisDevice } from './leftSessions';
import { isSessionEndReason, SESSION_ENDS } from './sessionEnds';
import { createSessionController } from './sessionMachine';
import { useSessionPhase, useSessionPhaseStore } from './useSessionPhaseStore';
import { createWipe, useWipeStore, WIPE_TIMEOUTS } from './wipe';

/** What this device tried to do to the session without getting an answer: it may have been done. */
let unansweredEnd: SessionEndReason | undefined;
export const forgetUnansweredEnd = () => {
  unansweredEnd = undefined;
};

/** Who was signed in, also after the credentials have gone. */
const formerUserID = () => getUserID() || selfUserID();

/** What the former user left in this browser, outside of the local storage, and the next one must not see. */
const USER_TRACES: (() => unknown)[] = [stopSnapshotWriter, dropPictures, () => postDisplayNamesToServiceWorker({})];

function clearUserTraces(): Promise<unknown> {
  const clearing = USER_TRACES.map((clear) => {
    try {
      return clear();
    } catch (error) {
      diagLog(`early clear step failed - ${describeError(error)}`, 'warn');
      return undefined;
    }
  });
  return Promise.all(clearing);
}

/** The path alone: what was open belonged to the former user. */
function showAnew(): void {
  // What is being typed is stored as the page goes, and would be found by whoever signs in next.
  if (!areChatsKept()) sealLocal();
  replacePage(() => location.replace(location.pathname));
}

const wipeSession = createWipe({
  stopShell: () => Promise.all([stopShellPush(), unsubscribeWebPush(), closeShownNotifications()]),
  sdkLogout: () => IMSDK.logout(),
  deviceSignOut: signOutThisDevice,
  clearSnapshot: clearUserTraces,
  clearProfile,
  reload: showAnew,
  log: (line) => diagLog(line, 'warn'),
});

const UNSENT_READ_WITHIN_MS = 3000;

/** The texts that were not sent are copied before the messages go. */
let copyingUnsent: Promise<unknown> = Promise.resolve();

function keepWhatWaits(reason: SessionEndReason): void {
  const userID = formerUserID();
  const { keeps } = SESSION_ENDS[reason];
  keepForReturn(userID, keeps);
  if (keeps === 'chats') return;
  if (keeps === 'unsent') {
    copyingUnsent = raceWithDefault(keepUnsentTexts(userID), UNSENT_READ_WITHIN_MS, undefined).catch((error) =>
      diagLog(`session end: unsent texts not kept - ${describeError(error)}`, 'warn'),
    );
  }
  void copyingUnsent.then(deleteChats);
}

/** At once: on a phone that was lost nobody may ever read why. */
async function deleteChats(): Promise<void> {
  // the core holds them open
  await raceWithDefault(IMSDK.logout(), WIPE_TIMEOUTS.sdkLogout, undefined).catch((error) =>
    diagLog(`session end: core not closed - ${describeError(error)}`, 'warn'),
  );
  clearFormerChats();
}

const sessionController = createSessionController({
  onPhase: (phase, generation) => useSessionPhaseStore.setState({ phase, generation }),
  showSessionEnd: (reason) => {
    // A better reason than the first may have come.
    keepWhatWaits(reason);
    return showSessionEnd({
      title: tMobile(`session.end.${reason}.title`),
      content: tMobile(SESSION_ENDS[reason].textKey),
      okText: tMobile('session.end.ok'),
    });
  },
  onTerminated: (reason) => {
    keepWhatWaits(reason);
    useConnectionStore.getState().onSessionInvalid();
    useDeviceProtectionStore.getState().clearProtection();
    void clearUserTraces();
    // The server takes the device off its list of pushes only for who is still signed in.
    void unsubscribeWebPush().then(clearProfile);
  },
  clearSession: async (reason) => {
    if (reason === 'deviceRemoved') writeLoginNotice(reason);
    await copyingUnsent;
    return wipeSession(false);
  },
  onError: (error, where) => diagLog(`session terminate: ${where} failed - ${describeError(error)}`, 'error'),
});

/** The session was ended from outside: the person reads why, then this device is cleared. */
setSessionTerminator((heard) => {
  // There may be no other word of it than the end of the session.
  const noted = ownSessionEnd();
  const ownEnd = unansweredEnd ?? (isSessionEndReason(noted) ? noted : heard);
  const reason = SESSION_ENDS[heard].isExplained ? heard : ownEnd;
  const isExecuted = sessionController.terminate(reason);
  diagLog(`session terminate(${reason}) ${isExecuted ? 'executed' : 'absorbed'}`, isExecuted ? 'warn' : 'info');
});

/** The person signs out. */
export async function signOut(): Promise<void> {
  markSigningOut();
  sessionController.signOut();
  await wipeSession(true);
}

/**
 * Runs work after which the session is over, such as a change of the password; gives its result and whether it was
 * this that ended it. Signs of the end that come before the result are no news.
 */
export async function runLocalSessionEnd<T>(
  reason: SessionEndReason,
  work: () => Promise<T>,
): Promise<[result: T, committed: boolean]> {
  const end = sessionController.beginLocalEnd(reason);
  noteOwnSessionEnd(reason);
  try {
    const result = await work();
    const isCommitted = end.commit();
    if (isCommitted) keepWhatWaits(reason);
    if (isCommitted) useConnectionStore.getState().onSessionInvalid();
    return [result, isCommitted];
  } catch (error) {
    unansweredEnd = isNetworkError(error) ? reason : undefined;
    if (!unansweredEnd) noteOwnSessionEnd('');
    const heard = end.abort();
    if (heard) terminateSession(heard);
    throw error;
  }
}

/** The app itself ends the session; the credentials go at once, the rest when the returned function is called. */
export function endSessionLocally(): () => Promise<void> {
  clearProfile();
  return async () => {
    sessionController.signOut();
    await copyingUnsent;
    await wipeSession(false);
  };
}

const phaseAfterSignIn = () =>
  useMustChangePasswordStore.getState().mustChangePassword ? 'needPasswordChange' : 'ready';

/**
 * When another tab signs out or lets somebody else in, this one must neither show nor store the former user's chats.
 * An end that comes from the server is told to every tab, which then shows why.
 */
function followOtherTabs(): void {
  if (useWipeStore.getState().running) return;
  const { kind } = sessionController.phase;
  const showsChats = ['ready', 'needPasswordChange', 'terminated'].includes(kind);
  if (showsChats && (isSigningOutMarked() || isSessionReplaced())) {
    void clearUserTraces();
    showAnew();
  }
  // Who has signed in there is signed in here; a registration that is being filled in stays.
  if (kind === 'signedOut' && !isLoginCovered() && isSessionReplaced()) showAnew();
}

/** The app was closed while somebody signed out; the server may not have heard of it. */
function finishSignOut(): void {
  void clearUserTraces();
  void signOutThisDevice();
  clearProfile();
  clearSigningOutMark();
}

let isRestored = false;

/** Takes up the stored session, once per page. */
export function restoreSignInAtStart(): void {
  if (isRestored) return;
  isRestored = true;
  addEventListener('storage', followOtherTabs);
  finishLeftSessions();
  if (isSigningOutMarked()) finishSignOut();
  const { generation } = sessionController;
  const stored = readStoredSession();
  if (!stored) {
    sessionController.settleSignIn(generation, 'signedOut');
    clearFormerChats();
    // A sign-out that took too long may have left them.
    void unsubscribeWebPush();
    void closeShownNotifications();
    void updateUnreadBadge();
    return;
  }
  hydrateConversationSnapshot(stored.userID);
  sessionController.settleSignIn(generation, phaseAfterSignIn());
  startImSession(() => {
    if (sessionController.phase.kind !== 'signingIn') terminateSession('restoreFailed');
    else sessionController.settleSignIn(sessionController.generation, 'signedOut');
  });
}

/** Undefined: somebody is signed in, signing in or being signed out, and no request may go out. */
export function beginFormSignIn(): number | undefined {
  if (useWipeStore.getState().running) return undefined;
  noteOwnSessionEnd('');
  return sessionController.beginSignIn('form');
}

/** The page is about to begin anew: what is typed into it now would be lost. */
export const useIsSigningOut = () => useWipeStore(({ running }) => running);

/** Whether the sign-in screens have to wait, as their buttons show. */
export function useSignInBusy(): boolean {
  const isSigningOut = useIsSigningOut();
  return useSessionPhase().phase.kind === 'signingIn' || isSigningOut;
}

export const isCurrentSignIn = (generation: number) =>
  generation === sessionController.generation && sessionController.phase.kind === 'signingIn';

async function startSignedInSession(): Promise<void> {
  await formerChatsCleared();
  if (await waitForStoredCredentials()) {
    const stored = readStoredSession();
    if (stored) hydrateConversationSnapshot(stored.userID);
  } else {
    diagLog('form sign-in: credentials not persisted in time', 'warn');
  }
  startImSession(() => terminateSession('restoreFailed'));
}

/** Ends an attempt; false when it is no longer the current one. */
export function settleFormSignIn(generation: number, target: 'ready' | 'needDeviceVerify' | 'signedOut'): boolean {
  const phase = target === 'ready' ? phaseAfterSignIn() : target;
  if (!sessionController.settleSignIn(generation, phase)) return false;
  if (target === 'ready') void startSignedInSession();
  return true;
}

/** Signs in with the server's reply, unless the person has moved on meanwhile. */
export function completeSignIn(generation: number, envelope: ApiEnvelope<LoginReply>): boolean {
  if (!isCurrentSignIn(generation)) return false;
  clearSigningOutMark();
  applyLoginResponse(envelope);
  takeOverChats(getUserID());
  const { account } = useAuthFlowStore.getState();
  if (account) saveLastLoginAccount(account);
  return settleFormSignIn(generation, 'ready');
}
