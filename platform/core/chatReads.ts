import type { ImConversation } from '@/im/types';
import type { Conversations } from './conversations';
import type { LocalDatabase } from './localDatabase';
import type { MessageTables } from './messageTables';
import type { OpenConversation } from './openConversation';
import { conversationRecord } from './records';

interface ChatReadParts {
  db: LocalDatabase;
  conversations: Conversations;
  tables: MessageTables;
  openConversation: OpenConversation;
  /** Resolves when these messages are stored, in case they are being sent. */
  written(clientMsgIDs: string[]): Promise<unknown>;
}

const GROUP = 3;

/** What the app reads of chats without asking the server, while a sync runs as well. */
export function chatReads({ db, conversations, tables, openConversation, written }: ChatReadParts) {
  const listFrom = async (method: string, ...params: unknown[]) =>
    (await db.list<ImConversation>(method, ...params)).map(conversationRecord);

  return {
    getConversationListSplit: ({ offset, count }: { offset: number; count: number }) =>
      listFrom('getConversationListSplit', offset, count),
    getAllConversationList: () => listFrom('getAllConversationList'),
    getMultipleConversation: async (ids: string[]) => ids.flatMap((id) => conversations.get(id) ?? []),
    getOneConversation: ({ sourceID, sessionType }: { sourceID: string; sessionType: number }) =>
      openConversation(sessionType === GROUP ? { userID: '', groupID: sourceID } : { userID: sourceID, groupID: '' }),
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
