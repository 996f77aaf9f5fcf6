import type { ImMessage } from '@/im/types';
import type { Conversations } from './conversations';
import type { CoreEnvironment } from './environment';
import type { LocalDatabase } from './localDatabase';
import { type MessageRow, toMessage } from './messageRows';

const ANY_KEYWORD = 0;
const ENOUGH_AFTER_MS = 300;

interface SearchArgument {
  /** '' = everywhere */
  conversationID: string;
  keywordList: string[];
  messageTypeList: number[];
  /** in seconds, 0 = from the newest on */
  searchTimePosition: number;
  /** from 1 */
  pageIndex: number;
  count: number;
}

type FoundRow = MessageRow & { conversationID: string };

interface SearchParts {
  db: LocalDatabase;
  conversations: Conversations;
  now: CoreEnvironment['now'];
  /** Whether older messages of the chat, or of any for '', are still to be fetched. */
  isLacking(conversationID: string): boolean;
}

const newestFirst = (a: { sendTime: number }, b: { sendTime: number }) => b.sendTime - a.sendTime;

export function createSearch({ db, conversations, now, isLacking }: SearchParts) {
  /** what is searched for in all chats */
  let latestKeywords = '';

  return async function searchLocalMessages(asked: SearchArgument) {
    const { conversationID, messageTypeList, pageIndex, count } = asked;
    const keywords = asked.keywordList.filter((keyword) => keyword !== '');
    // Messages bear the server's time: the clock of this device may be behind it.
    const endTime = asked.searchTimePosition > 0 ? asked.searchTimePosition * 1000 : Number.MAX_SAFE_INTEGER;
    const offset = (Math.max(pageIndex, 1) - 1) * count;
    // What comes while it searches may be missed.
    const wasLacking = isLacking(conversationID);

    async function hitsIn(conversationID: string, startTime: number, skip: number, limit: number) {
      const times = [startTime, endTime] as const;
      const query = [conversationID, messageTypeList, keywords, ANY_KEYWORD, ...times, skip, limit] as const;
      const rows = await db.list<MessageRow>('searchMessageByKeyword', ...query);
      return rows.map((row) => toMessage(conversationID, row));
    }

    /** Chat after chat, so that others can use the database in between. */
    async function pageEverywhere(): Promise<ImMessage[]> {
      const search = keywords.join('\n');
      latestKeywords = search;
      const startedAt = now();
      const limit = offset + count;
      const chats = conversations.all().sort((a, b) => b.latestMsgSendTime - a.latestMsgSendTime);
      let hits: ImMessage[] = [];
      for (const { conversationID, latestMsgSendTime } of chats) {
        const oldest = hits[limit - 1]?.sendTime;
        // No chat that follows can hold a newer one; and the person is not to wait for the proof that none does.
        if (oldest && (oldest > latestMsgSendTime || now() - startedAt > ENOUGH_AFTER_MS)) break;
        // The next letter was typed.
        if (latestKeywords !== search) break;
        hits = [...hits, ...(await hitsIn(conversationID, oldest ?? 0, 0, limit))].sort(newestFirst).slice(0, limit);
      }
      return hits.slice(offset);
    }

    /** From the words of all messages; nothing as long as some are still to be noted, which a full storage prevents. */
    async function pageOfNoted(): Promise<ImMessage[] | undefined> {
      const query = [conversationID, messageTypeList, keywords, endTime, offset, count] as const;
      const found = await db.record<{ messages: FoundRow[] }>('searchNotedMessages', ...query).catch(() => null);
      return found?.messages.map((row) => toMessage(row.conversationID, row)).sort(newestFirst);
    }

    const noted = keywords.length > 0 ? await pageOfNoted() : undefined;
    const page = noted ?? (await (conversationID ? hitsIn(conversationID, 0, offset, count) : pageEverywhere()));
    const found = new Map<string, ImMessage[]>();
    for (const message of page) {
      const id = message.conversationID ?? '';
      found.set(id, [...(found.get(id) ?? []), message]);
    }
    return {
      isLacking: wasLacking,
      searchResultItems: [...found].map(([conversationID, messageList]) => {
        const conversation = conversations.get(conversationID);
        return {
          conversationID,
          conversationType: conversation?.conversationType ?? 1,
          showName: conversation?.showName ?? '',
          faceURL: conversation?.faceURL ?? '',
          messageList,
        };
      }),
    };
  };
}
