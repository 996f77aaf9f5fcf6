import { queryOptions } from '@tanstack/react-query';
import { businessApi } from '@/api/client';
import { readErrCode } from '@/api/errorText';
import { useAnswer } from '@/components/useAnswer';
import { resolveMessageSeq } from '@/conversations/resolveMessageSeq';
import type { ChatSubject } from '@/conversations/useChatSubject';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { tMobile } from '@/i18n/i18n';
import { draftEvents } from '@/im/appEvents';
import { groupConversationID } from '@/im/conversationIds';
import type { ImMessage, SessionType } from '@/im/types';
import { subscribeGroupJoined } from '@/store/groupJoinMarks';
import { askAgain, queries, sendChange } from '@/store/queries';
import { useConnectionStore } from '@/store/useConnectionStore';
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

const PIN_LIMIT_PER_TYPE = 100;
const NOT_ALLOWED = 1002;
const NONE: PinnedMessage[] = [];

const warn = (what: string, conversationID: string, error: unknown) =>
  diagLog(`pins: ${what} ${conversationID.slice(-6)} ${describeError(error)}`, 'warn');

/** The oldest message first. Signals keep them right, for the whole session: a chat that is opened again asks nobody. */
const pinsOf = (conversationID: string) =>
  queryOptions({
    queryKey: ['pins', conversationID],
    queryFn: async () => {
      const { data } = await businessApi.post<PinnedMessage[]>('/msg/get_pins', { conversationID });
      return sortPins(Array.isArray(data) ? data : []);
    },
    staleTime: Number.POSITIVE_INFINITY,
  });

const pinned = (conversationID: string) => queries.getQueryData(pinsOf(conversationID).queryKey) ?? NONE;

draftEvents.on('REFRESH_PINNED', ({ conversationID, messageID }) => {
  const isMeant = !messageID || pinned(conversationID).some((pin) => pin.messageID === messageID);
  if (isMeant) askAgain(pinsOf(conversationID).queryKey);
});

// Who is out of a group hears nothing of its pins.
subscribeGroupJoined((groupID) => askAgain(pinsOf(groupConversationID(groupID)).queryKey));

const isConnected = () => navigator.onLine && useConnectionStore.getState().state === 'connected';

export function usePins(conversationID: string) {
  const query = pinsOf(conversationID);
  const { data, error, isFetching, refetch } = useAnswer({ ...query, enabled: conversationID !== '' });
  // Who takes no part in the chat has no pins to miss: another try would be refused as well. Without a connection the
  // chat says so itself, and its return brings the pins.
  const isFailed = error !== null && !isFetching && readErrCode(error) !== NOT_ALLOWED && isConnected();
  return { items: data ?? NONE, isFailed, refresh: refetch };
}

// Changing

type PinResult = { ok: true } | { ok: false; reason: 'limit' | 'seqPending' | 'server' };

export async function pinMessage(
  conversationID: string,
  message: ImMessage,
  { pinType, notify }: PinChoice,
): Promise<PinResult> {
  const { queryKey } = pinsOf(conversationID);
  const sameType = pinned(conversationID).filter((pin) => pin.pinType === pinType);
  if (sameType.length >= PIN_LIMIT_PER_TYPE) return { ok: false, reason: 'limit' };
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
    await sendChange(queryKey, { messageID, pinType }, () => businessApi.post('/msg/pin', pin, { isRepeatable: true }));
  } catch (error) {
    warn('pin', conversationID, error);
    return { ok: false, reason: 'server' };
  }
  return { ok: true };
}

/** True when the server has taken it away. Without `messageID` all of them. */
async function unpin(conversationID: string, messageID?: string): Promise<boolean> {
  const { queryKey } = pinsOf(conversationID);
  try {
    await sendChange(queryKey, { unpin: messageID }, async () => {
      if (messageID) await businessApi.post('/msg/unpin', { conversationID, messageID }, { isRepeatable: true });
      else await businessApi.post('/msg/unpin_all', { conversationID }, { isRepeatable: true });
      queries.setQueryData(queryKey, (pins) => (messageID ? pins?.filter((pin) => pin.messageID !== messageID) : []));
    });
    return true;
  } catch (error) {
    warn('unpin', conversationID, error);
    return false;
  }
}

// Asking and telling

const PIN_FAILURE_KEYS = {
  limit: 'chat.pinLimitReached',
  seqPending: 'messageSeqSyncing',
  server: 'pinFailedToast',
} as const;

const isOlderThanAll = ({ sendTime }: ImMessage, pins: readonly PinnedMessage[]) =>
  pins.length > 0 && pins.every(({ messageSendTime }) => sendTime < (messageSendTime ?? 0));

/** Asks for whom, pins and tells how it went. */
export async function pinWithDialog(
  { conversationID, kind, title }: Pick<ChatSubject, 'conversationID' | 'kind' | 'title'>,
  message: ImMessage,
  pins: readonly PinnedMessage[],
): Promise<void> {
  const bodyKey = isOlderThanAll(message, pins)
    ? 'pinDialogBodyOlder'
    : kind === 'group'
      ? 'pinDialogBodyGroup'
      : 'pinDialogBody';
  const dialog = { title: tMobile('pinDialogTitle'), content: tMobile(bodyKey), okText: tMobile('pinMessage') };
  const checkbox =
    kind === 'group'
      ? { label: tMobile('pinNotifyAllMembers'), defaultChecked: true }
      : { label: tMobile('pinAlsoFor', { v1: title }) };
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
  if (confirmFirst) {
    const isConfirmed = await showConfirm({
      title: tMobile('unpinDialogTitle'),
      content: tMobile(publicPin ? 'unpinDialogBody' : 'unpinDialogBodySelf'),
      okText: tMobile('unpinMessage'),
    });
    if (!isConfirmed) return;
  }
  tellUnpinned(await unpin(conversationID, messageID));
}

/** True when all are unpinned. */
export async function unpinAllWithConfirm(conversationID: string, count: number): Promise<boolean> {
  const isConfirmed = await showConfirm({
    title: tMobile('unpinAllDialogTitle'),
    content: tMobile('unpinAllDialogBody', { v1: count, count }),
    okText: tMobile('unpinAllAction'),
    danger: true,
  });
  if (!isConfirmed) return false;
  const isDone = await unpin(conversationID);
  tellUnpinned(isDone);
  return isDone;
}
