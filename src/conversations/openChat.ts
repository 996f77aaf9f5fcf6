import { IMSDK } from '@/im/imsdk';
import { type ImConversation, SESSION_TYPE } from '@/im/types';
import { noteTopPage, pushPage } from '@/mobile/shell/frame/useNavStore';
import { chatPathOf } from '@/notifications/openChatPath';
import { rememberUnreadCarryOver } from '@/store/conversationOrder';
import { useConversationStore } from '@/store/useConversationStore';

/** Opens a chat, at one of its messages when that is given. */
export function openChat(conversation: ImConversation, clientMsgID?: string): void {
  rememberUnreadCarryOver(conversation.conversationID, conversation.unreadCount);
  useConversationStore.getState().keepConversation(conversation);
  const path = chatPathOf(conversation.conversationID);
  pushPage(clientMsgID ? `${path}/at/${encodeURIComponent(clientMsgID)}` : path);
}

export function openChatInfo(conversation: ImConversation): void {
  useConversationStore.getState().keepConversation(conversation);
  pushPage(`${chatPathOf(conversation.conversationID)}/info`);
}

/** The core creates the conversation with a person or a group when there is none. */
async function openConversationWith(
  sourceID: string,
  sessionType: number,
  open: (conversation: ImConversation) => void,
): Promise<void> {
  const isStillOnTop = noteTopPage();
  const { data: conversation } = await IMSDK.getOneConversation({ sourceID, sessionType });
  if (isStillOnTop()) open(conversation);
}

/** These three open nothing when the user has gone on meanwhile, and fail with the error of the core. */
export const openSingleChat = (userID: string, clientMsgID?: string): Promise<void> =>
  openConversationWith(userID, SESSION_TYPE.single, (conversation) => openChat(conversation, clientMsgID));

export const openGroupConversation = (groupID: string, clientMsgID?: string): Promise<void> =>
  openConversationWith(groupID, SESSION_TYPE.group, (conversation) => openChat(conversation, clientMsgID));

export const openGroupChatInfo = (groupID: string): Promise<void> =>
  openConversationWith(groupID, SESSION_TYPE.group, openChatInfo);
