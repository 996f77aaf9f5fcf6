import type { ImMessage } from '@/im/types';
import type { Conversations } from './conversations';
import type { CoreEnvironment } from './environment';
import type { LocalDatabase } from './localDatabase';
import { type MessageRow, toMessage } from './messageRows';

const ANY_KEYWORD = 0;

interface SearchArgument {
  /** '' = everywhere */
  conversationID: string;
  keywordList: string[];
  messageTypeList: number[];
  /** in seconds, 0 = now */
  searchTimePosition: number;
  /** from 1 */
  pageIndex: number;
  count: number;
}

interface SearchParts {
  db: LocalDatabase;
  conversations: Conversations;
  now: CoreEnvironment['now'];
}

/** What a person reads in a message; the stored JSON holds names and addresses as well. */
function readableText(message: ImMessage): string {
  const { textElem, atTextElem, quoteElem, fileElem } = message;
  const quoted = quoteElem?.quoteMessage;
  return [textElem?.content, atTextElem?.text, quoteElem?.text, quoted ? readableText(quoted) : '', fileElem?.fileName]
    .filter(Boolean)
    .join('\n');
}

/** Texts lie in the database as JSON writes them. */
const asStored = (keyword: string) => JSON.stringify(keyword).slice(1, -1);

export function createSearch({ db, conversations, now }: SearchParts) {
  return async function searchLocalMessages(asked: SearchArgument) {
    const { messageTypeList, pageIndex, count } = asked;
    const keywords = asked.keywordList.filter((keyword) => keyword !== '');
    const endTime = asked.searchTimePosition > 0 ? Math.min(asked.searchTimePosition * 1000, now()) : now();
    const offset = (Math.max(pageIndex, 1) - 1) * count;

    const isHit = (message: ImMessage) => {
      const text = readableText(message).toLowerCase();
      return keywords.length === 0 || keywords.some((keyword) => text.includes(keyword.toLowerCase()));
    };

    async function hitsIn(conversationID: string): Promise<ImMessage[]> {
      const stored = keywords.map(asStored);
      const rows = await db.list<MessageRow>(
        'searchMessageByContentTypeAndKeyword',
        conversationID,
        messageTypeList,
        stored,
        ANY_KEYWORD,
        0,
        endTime,
      );
      return rows.map((row) => toMessage(conversationID, row)).filter(isHit);
    }

    async function pageIn(conversationID: string): Promise<ImMessage[]> {
      if (keywords.length > 0) return (await hitsIn(conversationID)).slice(offset, offset + count);
      const rows = await db.list<MessageRow>(
        'searchMessageByContentType',
        conversationID,
        messageTypeList,
        0,
        endTime,
        offset,
        count,
      );
      return rows.map((row) => toMessage(conversationID, row));
    }

    async function pageEverywhere(): Promise<ImMessage[]> {
      const ids = await db.list<string>('getAllConversationIDList');
      const hits = (await Promise.all(ids.map(hitsIn))).flat();
      return hits.sort((a, b) => b.sendTime - a.sendTime).slice(offset, offset + count);
    }

    const found = new Map<string, ImMessage[]>();
    for (const message of await (asked.conversationID ? pageIn(asked.conversationID) : pageEverywhere())) {
      const id = message.conversationID ?? '';
      found.set(id, [...(found.get(id) ?? []), message]);
    }
    return {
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
