import { type ImConversation, SESSION_TYPE } from '@/im/types';
import type { Conversations } from './conversations';
import type { MessageTables } from './messageTables';
import type { OpenConversation } from './openConversation';

interface ChatReadParts {
  conversations: Conversations;
  tables: MessageTables;
  openConversation: OpenConversation;
  /** Resolves when these messages are stored, in case they are being sent. */
  written(clientMsgIDs: string[]): Promise<unknown>;
}

/** What the app reads of chats without asking the server, while a sync runs as well. */
export function chatReads({ conversations, tables, openConversation, written }: ChatReadParts) {
  const placeOf = ({ latestMsgSendTime, draftTextTime }: ImConversation) => Math.max(latestMsgSendTime, draftTextTime);

  /** As they are listed: pinned ones first, then what was written or drafted last. */
  const shownInOrder = () =>
    conversations
      .all()
      .filter(({ latestMsgSendTime }) => latestMsgSendTime > 0)
      .sort((a, b) => Number(b.isPinned) - Number(a.isPinned) || placeOf(b) - placeOf(a));

  return {
    getConversationListSplit: async ({ offset, count }: { offset: number; count: number }) =>
      shownInOrder().slice(offset, offset + count),
    getAllConversationList: async () => shownInOrder(),
    getMultipleConversation: async (ids: string[]) => ids.flatMap((id) => conversations.get(id) ?? []),
    getOneConversation: ({ sourceID, sessionType }: { sourceID: string; sessionType: number }) =>
      openConversation(
        sessionType === SESSION_TYPE.group ? { userID: '', groupID: sourceID } : { userID: sourceID, groupID: '' },
      ),
    findMessageList: async (wanted: { conversationID: string; clientMsgIDList: string[] }[]) => ({
      findResultItems: await Promise.all(
        wanted.map(async ({ conversationID, clientMsgIDList }) => {
          await written(clientMsgIDList);
          return { conversationID, messageList: await tables.findMany(conversationID, clientMsgIDList) };
        }),
      ),
    }),
  };
}
