/*
 * Holds the pinned messages of each conversation in a store and pins or unpins them through the
 * business API. A chat that uses `usePins` is counted as shown, loads its list and has it loaded
 * again on pin events and after a sync. Loads are numbered by conversation, so that a late answer
 * can't replace a newer one. A change goes to the server first, then `noteChange` is called, then
 * a reload starts that nobody waits for. The exported dialog functions put a question before such
 * a change and a toast after it.
 */
import { useCallback, useEffect } from 'react';
import { create } from 'zustand';
import { businessApi } from '@/api/client';
import { readErrCode } from '@/api/errorText';
import { createFreshReads } from '@/base/singleFlight';
import { resolveMessageSeq } from '@/conversations/resolveMessageSeq';
import type { ChatSubject } from '@/conversations/useChatSubject';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { tMobile } from '@/i18n/i18n';
import { draftEvents } from '@/im/appEvents';
import type { ImMessage, SessionType } from '@/im/types';
import { onSynced, useConnectionStore } from '@/store/useConnectionStore';
import { showConfirm, showToast } from '@/ui/feedback';
import { type PinChoice, pinTypeFor, sortPins } from './pinHelpers';

export interface PinnedMessage {
  /** the message's `clientMsgID` */
  messageID: string;
  /** JSON text of the whole message */
  messageContent: string;
  messageType: number;
  /** 1: for everyone in the chat, 0: for oneself */
  pinType: 0 | 1;
  messageSeq: number;
  messageSendTime: number;
  sessionType: SessionType;
  /** who pinned it */
  operatorID: string;
  senderID: string;
  senderName: string;
}

interface PinsState {
  /** the oldest message first */
  items: PinnedMessage[];
  phase: 'loading' | 'ready';
  /** the last load failed; `items` are those from before */
  loadFailed: boolean;
  /** number of the newest load that was started */
  gen: number;
  /** number of the load whose answer is shown */
  appliedGen: number;
}

const PIN_LIMIT_PER_TYPE = 100;
const NOT_ALLOWED = 1002;
/**
 * One constant object, so that the selector in `usePins` gives the same reference while a
 * conversation has no entry. A new object on each call would look like a change to the store's
 * subscribers.
 */
const INITIAL: PinsState = { items: [], phase: 'loading', loadFailed: false, gen: 0, appliedGen: 0 };

/** By conversation, for the whole session: a chat that is opened again shows its pins at once. */
const usePinsStore = create<Record<string, PinsState>>()(() => ({}));

const pinsStateOf = (conversationID: string): PinsState => usePinsStore.getState()[conversationID] ?? INITIAL;
/**
 * `setState` merges only the top level: other conversations keep their entries, and the inner
 * spread keeps those fields of this one that `change` doesn't name.
 */
const update = (conversationID: string, change: Partial<PinsState>) =>
  usePinsStore.setState({ [conversationID]: { ...pinsStateOf(conversationID), ...change } });

/**
 * Only the last six characters of the conversation's ID go into the log.
 */
const warn = (what: string, conversationID: string, error: unknown) =>
  diagLog(`pins: ${what} ${conversationID.slice(-6)} ${describeError(error)}`, 'warn');

// Loading

const { read, noteChange } = createFreshReads();

const isConnected = () => navigator.onLine && useConnectionStore.getState().state === 'connected';

/**
 * A failed request is caught and stored as `loadFailed`, so callers may drop the promise with
 * `void`.
 */
async function refreshPins(conversationID: string): Promise<void> {
  if (!conversationID) return;
  // The number is taken before the request goes out. If loads 4 and 5 run together and 5 answers
  // first, `appliedGen` becomes 5 and the answer to 4 is dropped. If 4 answers first, it is shown
  // until 5 replaces it.
  const gen = pinsStateOf(conversationID).gen + 1;
  update(conversationID, { gen });
  // Stays undefined when the load fails, which keeps a failure apart from an empty list: the first
  // leaves the old pins, the second clears them.
  let items: PinnedMessage[] | undefined;
  let loadFailed = false;
  try {
    const { data } = await read(() => businessApi.post<PinnedMessage[]>('/msg/get_pins', { conversationID }));
    // An answer that is no array counts as no pins.
    items = sortPins(Array.isArray(data) ? data : []);
  } catch (error) {
    warn('get_pins', conversationID, error);
    // Who takes no part in the chat has no pins to miss: another try would be refused as well. Without a connection the
    // chat says so itself, and its return brings the pins.
    loadFailed = readErrCode(error) !== NOT_ALLOWED && isConnected();
  }
  // The answer to an earlier load must not replace that to a later one.
  if (gen <= pinsStateOf(conversationID).appliedGen) return;
  // A failed load is applied too, so the phase leaves "loading" either way. The old pins are read
  // here and not before the request, so that a pin dropped in the meantime stays away.
  update(conversationID, {
    appliedGen: gen,
    phase: 'ready',
    loadFailed,
    items: items ?? pinsStateOf(conversationID).items,
  });
}

/** How many open chats show the pins of each conversation. */
const shown = new Map<string, number>();
let isListening = false;

/**
 * The listeners are added once and stay for the session. They belong to no single chat; the
 * `shown` map decides which conversations they reload.
 */
function listenForChanges(): void {
  if (isListening) return;
  isListening = true;
  draftEvents.on('REFRESH_PINNED', ({ conversationID }) => {
    if (shown.has(conversationID)) void refreshPins(conversationID);
  });
  onSynced(() => {
    for (const id of shown.keys()) void refreshPins(id);
  });
}

export function usePins(conversationID: string): Pick<PinsState, 'items' | 'phase' | 'loadFailed'> & {
  refresh(): void;
} {
  // An empty ID is never loaded, so it stays in the initial "loading" phase.
  const { items, phase, loadFailed } = usePinsStore((state) => state[conversationID] ?? INITIAL);
  useEffect(() => {
    if (!conversationID) return;
    listenForChanges();
    // A count and not a mere mark, since two components may show the same conversation. When the
    // first unmounts, 2 becomes 1 and the reloads go on; at 0 the entry goes, and events for that
    // conversation are ignored.
    shown.set(conversationID, (shown.get(conversationID) ?? 0) + 1);
    void refreshPins(conversationID);
    return () => {
      const left = (shown.get(conversationID) ?? 1) - 1;
      if (left > 0) shown.set(conversationID, left);
      else shown.delete(conversationID);
    };
  }, [conversationID]);
  return { items, phase, loadFailed, refresh: useCallback(() => void refreshPins(conversationID), [conversationID]) };
}

// Changing

type PinResult = { ok: true } | { ok: false; reason: 'limit' | 'seqPending' | 'server' };

export async function pinMessage(
  conversationID: string,
  message: ImMessage,
  { pinType, notify }: PinChoice,
): Promise<PinResult> {
  // The limit holds for each type by itself: 100 pins for everyone don't stop one for oneself. The
  // count comes from the list in the store, which is empty before the first load.
  const sameType = pinsStateOf(conversationID).items.filter((pin) => pin.pinType === pinType);
  if (sameType.length >= PIN_LIMIT_PER_TYPE) return { ok: false, reason: 'limit' };
  // A pin is sent with the message's sequence number. While that can't be found nothing is sent,
  // and the caller gets a reason of its own to tell.
  const found = await resolveMessageSeq(conversationID, message);
  if (found.status !== 'ok') return { ok: false, reason: 'seqPending' };
  const { clientMsgID: messageID, contentType: messageType, sendTime: messageSendTime, sessionType } = message;
  try {
    const pin = {
      conversationID,
      messageID,
      messageContent: JSON.stringify(message),
      messageType,
      pinType,
      messageSeq: found.seq,
      messageSendTime,
      sessionType,
      notify,
    };
    await businessApi.post('/msg/pin', pin, { isRepeatable: true });
  } catch (error) {
    warn('pin', conversationID, error);
    return { ok: false, reason: 'server' };
  }
  // Comes after the server has accepted the change and before the reload. Both unpin functions
  // keep this order.
  noteChange();
  void refreshPins(conversationID);
  return { ok: true };
}

const dropPin = (conversationID: string, messageID: string) =>
  update(conversationID, { items: pinsStateOf(conversationID).items.filter((pin) => pin.messageID !== messageID) });

/** True when the server has unpinned it. */
async function unpinMessage(conversationID: string, messageID: string): Promise<boolean> {
  try {
    await businessApi.post('/msg/unpin', { conversationID, messageID }, { isRepeatable: true });
  } catch (error) {
    warn('unpin', conversationID, error);
    return false;
  }
  noteChange();
  // Takes the pin off the screen without waiting for the reload. Should the reload fail, the pin
  // stays away, because a failed load keeps the items as they are now.
  dropPin(conversationID, messageID);
  void refreshPins(conversationID);
  return true;
}

/** True when the server has unpinned them. */
async function unpinAll(conversationID: string): Promise<boolean> {
  try {
    await businessApi.post('/msg/unpin_all', { conversationID }, { isRepeatable: true });
  } catch (error) {
    warn('unpin_all', conversationID, error);
    return false;
  }
  noteChange();
  // Nothing is dropped here beforehand; the list changes when the reload answers.
  void refreshPins(conversationID);
  return true;
}

// Asking and telling

const PIN_FAILURE_KEYS = {
  limit: 'chat.pinLimitReached',
  seqPending: 'messageSeqSyncing',
  server: 'pinFailedToast',
} as const;

/**
 * With no pins the answer is false, although `every` alone would say true. A pin without a send
 * time counts as 0, which makes the answer false as well.
 */
const isOlderThanAll = ({ sendTime }: ImMessage, pins: readonly PinnedMessage[]) =>
  pins.length > 0 && pins.every(({ messageSendTime }) => sendTime < (messageSendTime ?? 0));

/** Asks for whom, pins and tells how it went. */
export async function pinWithDialog(
  { conversationID, kind, title }: Pick<ChatSubject, 'conversationID' | 'kind' | 'title'>,
  message: ImMessage,
  pins: readonly PinnedMessage[],
): Promise<void> {
  // Age goes before the kind of chat: in a group, too, a message older than all pins gets the text
  // for older ones.
  const bodyKey = isOlderThanAll(message, pins)
    ? 'pinDialogBodyOlder'
    : kind === 'group'
      ? 'pinDialogBodyGroup'
      : 'pinDialogBody';
  const dialog = { title: tMobile('pinDialogTitle'), content: tMobile(bodyKey), okText: tMobile('pinMessage') };
  // The box means different things: in a group whether to notify the members, ticked at first,
  // elsewhere whether to pin for the other side too. `pinTypeFor` turns kind and tick into the
  // choice.
  const checkbox =
    kind === 'group'
      ? { label: tMobile('pinNotifyAllMembers'), defaultChecked: true }
      : { label: tMobile('pinAlsoFor', { v1: title }) };
  // The "saved" chat gets no checkbox, so its answer is filled up with an unticked one.
  const answer =
    kind === 'saved' ? { ok: await showConfirm(dialog), checked: false } : await showConfirm({ ...dialog, checkbox });
  if (!answer.ok) return;
  const result = await pinMessage(conversationID, message, pinTypeFor(kind, answer.checked));
  if (result.ok) showToast(tMobile('uirChatPinned'), 'success');
  else showToast(tMobile(PIN_FAILURE_KEYS[result.reason]), 'error');
}

const tellUnpinned = (isDone: boolean) =>
  showToast(tMobile(isDone ? 'uirChatUnpinned' : 'unpinFailedToast'), isDone ? 'success' : 'error');

export async function unpinWithToast(
  conversationID: string,
  messageID: string,
  { confirmFirst = false, publicPin = false } = {},
): Promise<void> {
  // `publicPin` only chooses the wording of the question; the request is the same for both types.
  if (confirmFirst) {
    const isConfirmed = await showConfirm({
      title: tMobile('unpinDialogTitle'),
      content: tMobile(publicPin ? 'unpinDialogBody' : 'unpinDialogBodySelf'),
      okText: tMobile('unpinMessage'),
    });
    if (!isConfirmed) return;
  }
  tellUnpinned(await unpinMessage(conversationID, messageID));
}

/** True when all are unpinned. */
export async function unpinAllWithConfirm(conversationID: string, count: number): Promise<boolean> {
  const isConfirmed = await showConfirm({
    title: tMobile('unpinAllDialogTitle'),
    content: tMobile('unpinAllDialogBody', { v1: count, count }),
    okText: tMobile('unpinAllAction'),
    danger: true,
  });
  // False means declined or failed. Only a failure is told by a toast.
  if (!isConfirmed) return false;
  const isDone = await unpinAll(conversationID);
  tellUnpinned(isDone);
  return isDone;
}
