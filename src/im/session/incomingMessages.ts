import { vibrateOnMessage } from '@/base/haptics';
import { type JsonRecord, parseRecord, textOf } from '@/base/records';
import { isDesktopShell } from '@/base/runtime';
import { diagLog } from '@/diagnostics/diagLog';
import { isSystemAdminUser, OFFICIAL_ACCOUNT_ID } from '@/format/names';
import { emitDraftEvent } from '@/im/appEvents';
import { groupConversationID, pairConversationID } from '@/im/conversationIds';
import { CHAT_CONTENT_TYPES, type ImMessage, RECEIVE_OPTION, REVOKED_TYPE, SESSION_TYPE } from '@/im/types';
import { isCallSignalMessage } from '@/messages/customPayload';
import { CUSTOM_MESSAGE_TYPE } from '@/messages/customTypes';
import { isKnownCall } from '@/messages/unreadDivider';
import { pushStoredMessage, useMessageStore } from '@/messages/useMessageStore';
import { isPageInUse } from '@/notifications/badges';
import { showDesktopNotification } from '@/notifications/conversationNotifications';
import { messageSoundPlayer } from '@/notifications/messageSound';
import { applyDraftPush, type DraftPush } from '@/store/draftSync';
import { findConversation, useConversationStore } from '@/store/useConversationStore';
import { useMomentNotifyStore } from '@/store/useMomentNotifyStore';
import { isPeerTypingMessage, useTypingStore } from '@/store/useTypingStore';
import { selfUserID, useUserStore } from '@/store/useUserStore';

/** The server cuts the text of a draft signal at this many bytes. */
const DRAFT_SIGNAL_BYTES = 197;

/** '' when the message belongs to no conversation of the signed-in user. */
export function conversationIdOf({ groupID, sendID, recvID }: ImMessage): string {
  if (groupID) return groupConversationID(groupID);
  const selfID = selfUserID();
  const peerID = sendID === selfID ? recvID : sendID;
  return selfID && peerID ? pairConversationID(selfID, peerID) : '';
}

const payloadOf = ({ contentType, customElem }: ImMessage) =>
  contentType === CHAT_CONTENT_TYPES.custom ? parseRecord(customElem?.data) : undefined;

function parseDraftUpdate(message: ImMessage): DraftPush | null {
  const payload = payloadOf(message);
  const conversationID = textOf(payload?.conversationID);
  if (payload?.customType !== CUSTOM_MESSAGE_TYPE.DraftUpdate || !conversationID) return null;
  const text = textOf(payload.text);
  const isCut = () => new TextEncoder().encode(text).length >= DRAFT_SIGNAL_BYTES;
  return {
    conversationID,
    text,
    hasDraft: Boolean(payload.hasDraft),
    updatedAt: typeof payload.updatedAt === 'number' ? payload.updatedAt : 0,
    truncated: typeof payload.truncated === 'boolean' ? payload.truncated : isCut(),
  };
}

/** Drafts come from the user's other devices or the server; anybody else could write into the user's input. */
const maySyncDrafts = ({ sendID }: ImMessage) =>
  sendID === selfUserID() || sendID === OFFICIAL_ACCOUNT_ID || isSystemAdminUser({ userID: sendID, nickname: '' });

/** Whether the chat of this conversation shows the message. */
function belongsTo(message: ImMessage, conversationID: string): boolean {
  // Notices of the system come in a conversation with an ID of its own.
  if (message.sessionType === SESSION_TYPE.notices) return findConversation(conversationID)?.userID === message.sendID;
  return conversationIdOf(message) === conversationID;
}

/** Brings one new message to where it belongs: an indicator, a store, the open chat or the person's ear. */
export function handleIncomingMessage(message: ImMessage): void {
  const { contentType, sendID } = message;
  const conversationID = conversationIdOf(message);
  const { signalTyping, clearTyping } = useTypingStore.getState();
  if (contentType === CHAT_CONTENT_TYPES.typing) {
    diagLog(`typing recv 113 from ${sendID}`);
    if (isPeerTypingMessage(message, selfUserID())) signalTyping(conversationID);
    return;
  }
  if (sendID && sendID !== selfUserID()) clearTyping(conversationID);

  const payload = payloadOf(message);
  if (payload && !isOrdinary(message, payload, conversationID)) return;
  if (contentType !== REVOKED_TYPE) pushStoredMessage(message, (openID) => belongsTo(message, openID));
  const { activeConversationID } = useMessageStore.getState();
  // Nobody sees the open chat of a window that is hidden or not in use.
  if (!activeConversationID || !belongsTo(message, activeConversationID) || !isPageInUse()) notifyNewMessage(message);
}

/** Obeys the custom messages that are signals; false when there is nothing to list or to tell. */
function isOrdinary(message: ImMessage, payload: JsonRecord, conversationID: string): boolean {
  switch (payload.customType) {
    case CUSTOM_MESSAGE_TYPE.PinTip:
    case CUSTOM_MESSAGE_TYPE.PinUpdate:
      emitDraftEvent('REFRESH_PINNED', { conversationID: textOf(payload.conversationID) || conversationID });
      return payload.customType === CUSTOM_MESSAGE_TYPE.PinTip;
    case CUSTOM_MESSAGE_TYPE.DraftUpdate: {
      const update = parseDraftUpdate(message);
      if (update && maySyncDrafts(message)) void applyDraftPush(update);
      return false;
    }
    case CUSTOM_MESSAGE_TYPE.MomentsNotifyRead:
      void useMomentNotifyStore.getState().refresh();
      return false;
    case CUSTOM_MESSAGE_TYPE.MomentsNotifyNew:
      void useMomentNotifyStore.getState().applyNewNotifySignal(signalCountOf(payload));
      return false;
    default:
      return !isCallSignalMessage(message);
  }
}

const signalCountOf = ({ unreadCount }: JsonRecord) =>
  typeof unreadCount === 'number' && Number.isInteger(unreadCount) && unreadCount >= 0 ? unreadCount : undefined;

function notifyNewMessage(message: ImMessage): void {
  const { selfInfo, appSettings } = useUserStore.getState();
  if (!selfInfo.userID || message.sendID === selfInfo.userID || message.contentType === REVOKED_TYPE) return;
  if (isKnownCall(message)) return;
  const conversationID = conversationIdOf(message);
  const { conversationList } = useConversationStore.getState();
  const conversation = conversationList.find((listed) => listed.conversationID === conversationID);
  if (conversation?.recvMsgOpt === RECEIVE_OPTION.silently) return;
  if (isDesktopShell) {
    showDesktopNotification({ conversationID, message, showMessageDetail: appSettings.showMessageDetail });
  }
  // The desktop shell's notifications tell of it, elsewhere the pushes; but these are silent while a page is visible.
  if (isDesktopShell ? !isPageInUse() : document.visibilityState !== 'visible') return;
  if (selfInfo.allowBeep !== 0) messageSoundPlayer.play();
  if (selfInfo.allowVibration !== 0) vibrateOnMessage();
}
