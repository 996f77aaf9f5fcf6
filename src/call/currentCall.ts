import { currentPlatformID } from '@/api/deviceIdentity';
import { toast } from '@/api/toast';
import { newOperationID } from '@/base/ids';
import type { NativeCallAction } from '@/base/plugins';
import { delay } from '@/base/timers';
import { diagLog } from '@/diagnostics/diagLog';
import { tMobile } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { selfUserID, useUserStore } from '@/store/useUserStore';
import { CallController } from './callController';
import type { CallEvent } from './callEvents';
import { callPermissions } from './callPermissions';
import {
  CALL_INVITE_TIMEOUT_SECONDS,
  type CallInvitation,
  callSignaling,
  createCallDedupe,
  foldCallSignals,
  parseCallInvitation,
  parseCallSignal,
} from './callSignals';
import type { CallMediaType, CallPeer } from './callState';
import { syncIncomingPreview } from './incomingPreview';
import { createLazyRoomPort, preloadCallRoomModule, warmUpCallRoom } from './lazyRoom';
import {
  declineNativeCall,
  dismissNativeIncoming,
  forgetNativeCall,
  nativeRingingRoomId,
  syncNativeCallService,
} from './nativeCall';
import { setRingMode } from './ringing';
import { forgetUnmetCall, noteUnmetCall } from './unmetCall';
import { useCallStore } from './useCallStore';

const INVITE_LIFE_MS = CALL_INVITE_TIMEOUT_SECONDS * 1000;
/** The invitation of somebody who calls at the same moment comes about when the own call is refused. */
const CROSSING_MS = 1500;

interface WaitingInvite {
  invite: CallInvitation;
  peer: CallPeer;
  at: number;
}

const memory = createCallDedupe();
let current: CallController | null = null;
let isEnabled = false;
/** Came before the app could ring, or from the very person who is being called. */
let waiting: WaitingInvite | null = null;
let onWaiting = () => {};
let ringingInvite: CallInvitation | null = null;

const isBusy = () => current?.busy === true;

/** Whoever calls again has given up the call in which they are still being waited for. */
function endCallGivenUpBy({ inviterUserID }: CallInvitation): void {
  if (current?.state.ui.peer.userID !== inviterUserID) return;
  const { ui, peerDown } = current.state;
  if (peerDown || ui.phase === 'connecting') current.dispatch({ type: 'peerHangUp' });
}

/** Whether the person who is being called turns out to be calling too. */
function isCalledByCallee(): Promise<boolean> {
  return new Promise((resolve) => {
    onWaiting = () => resolve(true);
    if (waiting) resolve(true);
    void delay(CROSSING_MS).then(() => resolve(false));
  });
}

/** Ends the call, if there is one. */
export function tearDownCall(): void {
  const former = current;
  current = null;
  ringingInvite = null;
  former?.dispose();
  useCallStore.setState({ ui: null, room: null });
}

function createCallController(): CallController {
  tearDownCall();
  const controller: CallController = new CallController(
    {
      signaling: {
        ...callSignaling,
        async send(signal, invitation, recvID) {
          await callSignaling.send(signal, invitation, recvID);
          if (signal === 'invite' || signal === 'accept') noteUnmetCall(controller.state.ui);
        },
      },
      room: createLazyRoomPort((room) => {
        if (current === controller) useCallStore.setState({ room });
      }),
      audio: {
        ring(mode) {
          const caller = useCallStore.getState().ui?.peer.nickname ?? '';
          setRingMode(mode, mode === 'incoming' && ringingInvite ? { invite: ringingInvite, caller } : undefined);
        },
      },
      timers: {
        setTimeout: (task, ms) => setTimeout(task, ms),
        clearTimeout: (handle) => clearTimeout(handle),
        setInterval: (task, ms) => setInterval(task, ms),
        clearInterval: (handle) => clearInterval(handle),
        sleep: delay,
      },
      permissions: callPermissions,
      isCalledByCallee,
      toast: ({ key, tone }) => toast[tone](tMobile(key)),
      log: (text) => diagLog(`call: ${text}`),
    },
    { selfUserID: selfUserID(), platformID: currentPlatformID },
  );
  controller.subscribe(({ ui }) => {
    if (current === controller) useCallStore.setState({ ui });
    syncNativeCallService(ui);
    syncIncomingPreview(ui);
    if (ui.phase === 'active' || ui.phase === 'ended') forgetUnmetCall();
    if (current !== controller) return;
    if (ui.phase === 'ringingOut') settleCrossing();
    if (ui.phase === 'active') refuseWaiting();
    if (ui.phase === 'ended') {
      tearDownCall();
      ringWaiting();
    }
  });
  useCallStore.setState({ ui: controller.state.ui, room: null });
  forgetNativeCall();
  current = controller;
  preloadCallRoomModule();
  return controller;
}

/** false: calls are not possible now, or there is one already. */
export function startOutgoingCall(peer: CallPeer, mediaType: CallMediaType): boolean {
  if (!isEnabled || !selfUserID() || isBusy()) return false;
  return createCallController().startOutgoing(peer, newOperationID(), mediaType);
}

/** false: the call has no use for the command now. */
export const dispatchCallCommand = (event: CallEvent): boolean => current?.dispatch(event) ?? false;

function ringIncoming(invite: CallInvitation, peer: CallPeer): void {
  const controller = createCallController();
  ringingInvite = invite;
  // the name is known when the ring starts
  useCallStore.setState({ ui: { ...controller.state.ui, peer } });
  controller.receiveInvite(invite, peer);
  warmUpCallRoom();
}

function ringWaiting(): void {
  const invited = waiting;
  if (!invited || !isEnabled || isBusy()) return;
  waiting = null;
  if (Date.now() - invited.at < INVITE_LIFE_MS) ringIncoming(invited.invite, invited.peer);
}

function replyBusy(invite: CallInvitation): void {
  callSignaling
    .send('busy', invite, invite.inviterUserID)
    .catch((error) => diagLog(`call: busy reply failed: ${error}`, 'warn'));
}

function turnAway(invite: CallInvitation): void {
  replyBusy(invite);
  current?.noteDroppedBusy();
}

/**
 * Two people call each other, and both calls ring: both sides keep the one of the smaller ID. There the other one goes
 * on waiting, in case the own call comes to nothing.
 */
function settleCrossing(): void {
  if (!waiting || current?.state.ui.isAnswered) return;
  if (waiting.invite.inviterUserID < selfUserID()) current?.dispatch({ type: 'cancel' });
}

/** The two talk already: another device of the other one is still calling. */
function refuseWaiting(): void {
  if (waiting) replyBusy(waiting.invite);
  waiting = null;
}

export function setCallsEnabled(on: boolean): void {
  isEnabled = on;
  if (on) ringWaiting();
  else tearDownCall();
}

/** Anybody can write a signal: it counts only from those whom the call concerns. */
function isGenuine(message: ImMessage): boolean {
  const signal = parseCallSignal(message);
  if (signal?.type !== 'signal') return signal !== null;
  const { kind, invitation } = signal;
  if (message.groupID) return false;
  if (kind === 'invite') return invitation.inviterUserID === message.sendID;
  if (message.sendID === selfUserID() || invitation.roomID !== current?.callId) return true;
  return message.sendID === current.state.ui.peer.userID;
}

/** The waiting call is over, or was answered on another device. */
function settlesWaiting(message: ImMessage): boolean {
  const signal = parseCallSignal(message);
  if (!signal || !waiting) return false;
  const { roomID, inviterUserID } = waiting.invite;
  if (signal.type === 'record') return signal.callId === roomID;
  const isOfTheTwo = message.sendID === inviterUserID || message.sendID === selfUserID();
  return signal.kind !== 'invite' && signal.invitation.roomID === roomID && isOfTheTwo;
}

function callPeerFromMessages({ inviterUserID }: CallInvitation, messages: ImMessage[]): CallPeer {
  const message = messages.find(({ sendID }) => sendID === inviterUserID);
  return { userID: inviterUserID, nickname: message?.senderNickname ?? '', faceURL: message?.senderFaceUrl ?? '' };
}

/** `at`: when the messages came */
export function receiveCallSignals(received: ImMessage[], at = Date.now()): void {
  if (!selfUserID()) return;
  const messages = received.filter(isGenuine);
  if (messages.some(settlesWaiting)) waiting = null;
  const currentCallId = current?.callId || undefined;
  const { ringable, busy, events } = foldCallSignals(messages, { selfUserID: selfUserID(), currentCallId, memory });
  for (const event of events) current?.dispatch(event);
  if (isEnabled) for (const invite of busy) replyBusy(invite);
  if (!ringable) return;

  endCallGivenUpBy(ringable);
  const invited = { invite: ringable, peer: callPeerFromMessages(ringable, messages), at };
  const ui = current?.state.ui;
  const isCallee = ui?.peer.userID === ringable.inviterUserID;
  if (!isEnabled || (isCallee && (ui.phase === 'dialing' || ui.phase === 'ringingOut'))) {
    waiting = invited;
    onWaiting();
    if (ui?.phase === 'ringingOut') settleCrossing();
  } else if (isBusy()) {
    turnAway(ringable);
  } else {
    ringIncoming(ringable, invited.peer);
  }
}

/** Resolves when somebody is signed in; false when nobody has within the time an invitation lives. */
function whenSignedIn(): Promise<boolean> {
  if (selfUserID()) return Promise.resolve(true);
  return new Promise((resolve) => {
    const settle = (isSignedIn: boolean) => {
      clearTimeout(timer);
      unsubscribe();
      resolve(isSignedIn);
    };
    const timer = setTimeout(() => settle(false), INVITE_LIFE_MS);
    const unsubscribe = useUserStore.subscribe(({ selfInfo }) => selfInfo.userID && settle(true));
  });
}

/** Makes the call of the phone's own screen the current one; false when it cannot be. */
function takeOver(invite: CallInvitation, caller: string): boolean {
  const { roomID, inviterUserID } = invite;
  if (current?.callId === roomID) return true;
  if (waiting?.invite.roomID === roomID) {
    waiting = null;
  } else if (memory.settled.has(roomID)) {
    dismissNativeIncoming(roomID, true);
    return false;
  }
  endCallGivenUpBy(invite);
  if (isBusy()) {
    turnAway(invite);
    dismissNativeIncoming(roomID, false);
    return false;
  }
  memory.settled.remember(roomID);
  ringIncoming(invite, { userID: inviterUserID, nickname: caller, faceURL: '' });
  return true;
}

/** A button of the phone's own call screen was pressed. */
export async function handleNativeCallAction({ action, invite: raw, caller = '' }: NativeCallAction): Promise<void> {
  const invite = parseCallInvitation(raw);
  if (!invite) return;
  const { roomID } = invite;
  if (action === 'decline') {
    if (current?.callId === roomID && current.dispatch({ type: 'reject' })) return;
    memory.settled.remember(roomID);
    return declineNativeCall(raw);
  }
  if (!(await whenSignedIn())) return;
  if (action === 'accept') {
    if (takeOver(invite, caller)) dispatchCallCommand({ type: 'accept' });
    return;
  }
  if (current?.callId === roomID || (await nativeRingingRoomId()) === roomID) takeOver(invite, caller);
  else dismissNativeIncoming(roomID, true);
}
