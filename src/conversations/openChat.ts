import { IMSDK } from '@/im/imsdk';
import { type ImConversation, SESSION_TYPE } from '@/im/types';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { rememberUnreadCarryOver } from '@/store/conversationOrder';
import { useConversationStore } from '@/store/useConversationStore';

const chatPath = ({ conversationID }: ImConversation) => `/chat/${encodeURIComponent(conversationID)}`;

function openPage(conversation: ImConversation, path: string): void {
  useConversationStore.getState().keepConversation(conversation);
  pushPage(path);
}

/** Opens a chat, at one of its messages when that is given. */
export function openChat(conversation: ImConversation, clientMsgID?: string): void {
  rememberUnreadCarryOver(conversation.conversationID, conversation.unreadCount);
  const place = clientMsgID ? `/at/${encodeURIComponent(clientMsgID)}` : '';
  openPage(conversation, chatPath(conversation) + place);
}

export const openChatInfo = (conversation: ImConversation): void =>
  openPage(conversation, `${chatPath(conversation)}/info`);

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
