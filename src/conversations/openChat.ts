import { IMSDK } from '@/im/imsdk';
import { type ImConversation, SESSION_TYPE } from '@/im/types';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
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

/** The conversation with a person or a group; the core creates it when there is none. */
const conversationWith = async (sourceID: string, sessionType: number): Promise<ImConversation> =>
  (await IMSDK.getOneConversation({ sourceID, sessionType })).data;

/** These three fail with the error of the core. */
export async function openSingleChat(userID: string, clientMsgID?: string): Promise<void> {
  openChat(await conversationWith(userID, SESSION_TYPE.single), clientMsgID);
}

export async function openGroupConversation(groupID: string, clientMsgID?: string): Promise<void> {
  openChat(await conversationWith(groupID, SESSION_TYPE.group), clientMsgID);
}

export async function openGroupChatInfo(groupID: string): Promise<void> {
  openChatInfo(await conversationWith(groupID, SESSION_TYPE.group));
}
