import type { NativeCallAction } from '@/base/plugins';
import { importWithRecovery, loadFailureKey } from '@/diagnostics/staleChunk';
import { tMobile } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { customTypeOf } from '@/messages/customPayload';
import { CALL_SIGNAL_KINDS, CUSTOM_MESSAGE_TYPE } from '@/messages/customTypes';
import { noteTopPage } from '@/mobile/shell/frame/useNavStore';
import { selfUserID } from '@/store/useUserStore';
import { showToast } from '@/ui/feedback';
import type { CallMediaType, CallPeer } from './callState';
import { endUnmetCall } from './unmetCall';
import { useCallStore } from './useCallStore';

/**
 * The part of the calls that is there from the start. It keeps what concerns them in order, and hands it on once the
 * rest is loaded: in an idle moment, or with the first call.
 */
type CurrentCall = typeof import('./currentCall');
type CallOverlay = typeof import('./CallOverlay').CallOverlay;

let calls: CurrentCall | undefined;
let overlay: CallOverlay | undefined;
let loading: Promise<CurrentCall> | undefined;
/** what has happened before the rest was there */
let backlog: ((calls: CurrentCall) => void)[] = [];
let isEnabled = false;

async function load(): Promise<CurrentCall> {
  const [module, { CallOverlay }] = await Promise.all([
    importWithRecovery(() => import('./currentCall')),
    importWithRecovery(() => import('./CallOverlay')),
  ]);
  calls = module;
  overlay = CallOverlay;
  for (const task of backlog) task(module);
  backlog = [];
  return module;
}

function loadCalls(): Promise<CurrentCall> {
  loading ??= load().catch((error) => {
    loading = undefined;
    throw error;
  });
  return loading;
}

function tell(task: (calls: CurrentCall) => void): void {
  if (calls) task(calls);
  else backlog.push(task);
}

/** What shows a call: there before the first one is. */
export const loadedCallOverlay = (): CallOverlay | undefined => overlay;

/** Ahead of the first call; a failure shows when there is one. */
export async function preloadCalls(): Promise<void> {
  try {
    await loadCalls();
    (await import('./lazyRoom')).preloadCallRoomModule();
  } catch {
    // The next call tries again.
  }
}

/** false: calls are not possible now, or there is one already. */
export function startOutgoingCall(peer: CallPeer, mediaType: CallMediaType): boolean {
  if (calls) return calls.startOutgoingCall(peer, mediaType);
  if (!isEnabled || !selfUserID()) return false;
  const isStillOnTop = noteTopPage();
  loadCalls().then(
    // nothing has shown so far: whoever has left by now would call somebody without knowing
    (module) => isStillOnTop() && module.startOutgoingCall(peer, mediaType),
    (error) => showToast(tMobile(loadFailureKey(error, 'callConnectFailed')), 'error'),
  );
  return true;
}

/** Starts a call, or says that there is one. */
export function callOrTell(peer: CallPeer, mediaType: CallMediaType): void {
  if (useCallStore.getState().ui || !startOutgoingCall(peer, mediaType)) showToast(tMobile('callingBusy'), 'info');
}

const concernsCalls = (message: ImMessage): boolean => {
  const type = customTypeOf(message);
  return typeof type === 'number' && (type === CUSTOM_MESSAGE_TYPE.CallRecord || CALL_SIGNAL_KINDS[type] !== undefined);
};

/** New messages, and those that a device has missed: calls are made of them. */
export function onCallSignalMessages({ data }: { data: ImMessage[] }): void {
  const messages = Array.isArray(data) ? data.filter(concernsCalls) : [];
  if (messages.length === 0) return;
  const at = Date.now();
  tell((module) => module.receiveCallSignals(messages, at));
  if (messages.some((message) => customTypeOf(message) === CUSTOM_MESSAGE_TYPE.CallInvite))
    void loadCalls().catch(() => {});
}

export function handleNativeCallAction(action: NativeCallAction): void {
  tell((module) => void module.handleNativeCallAction(action));
  void loadCalls().catch(() => {});
}

/** Calls are possible while the main area is there to show them. */
export function setCallsEnabled(on: boolean): void {
  isEnabled = on;
  if (on) endUnmetCall();
  tell((module) => module.setCallsEnabled(on));
}

export const tearDownCall = () => calls?.tearDownCall();
