import type { Lane } from '@/base/lane';
import { clamp } from '@/base/numbers';
import { type ImMessage, MESSAGE_STATUS } from '@/im/types';
import type { Connection } from './connection';
import type { Conversations } from './conversations';
import { CODE, CoreError, isNoConnection } from './coreError';
import { isStorageFull, type LocalDatabase } from './localDatabase';
import { type StoredRow, toMessage } from './messageRows';
import type { MessageTables } from './messageTables';

const FETCH_MIN = 50;
const FETCH_MAX = 500;
const FETCH_WITHIN_MS = 20_000;

export interface HistoryPage {
  /** oldest first */
  messageList: ImMessage[];
  isEnd: boolean;
}

interface HistoryRequest {
  conversationID: string;
  startClientMsgID: string;
  count: number;
}

export interface History {
  older(request: HistoryRequest): Promise<HistoryPage>;
  newer(request: HistoryRequest): Promise<HistoryPage>;
}

interface HistoryParts {
  db: LocalDatabase;
  lane: Lane;
  conversations: Conversations;
  tables: MessageTables;
  request: Connection['request'];
}

/**
 * The seqs of a conversation run 1, 2, 3 ... without holes, so a hole in the stored ones means "not fetched yet".
 * A walk passes stored rows in one direction and remembers which seq must come next.
 */
interface Walk {
  newer: boolean;
  /** the row passed last */
  from: StoredRow | null;
  /** null until the first row is known: then the end of the conversation */
  want: number | null;
}

type Step = { rows: StoredRow[]; more: boolean; gapAt: number | null };

const anchorOf = (row: StoredRow) => row.vqAnchor ?? 0;

export function createHistory({ db, lane, conversations, tables, request }: HistoryParts): History {
  function readRows(conversationID: string, { from, newer }: Walk, count: number): Promise<StoredRow[]> {
    if (!from) return db.list('getMessageListNoTime', conversationID, count, newer);
    return db.list('getMessageList', conversationID, count, from.sendTime, from.seq, from.clientMsgID, newer);
  }

  /** Passes up to `count` stored rows and stops where a message is missing. */
  async function step(conversationID: string, walk: Walk, count: number): Promise<Step> {
    const { minSeq = 0, maxSeq = 0 } = conversations.get(conversationID) ?? {};
    const low = Math.max(minSeq, 1);
    const stored = await readRows(conversationID, walk, count + 1);
    let want = walk.want ?? (walk.newer ? low : maxSeq);
    if (walk.newer) want = Math.max(want, low);
    const isWanted = () => (walk.newer ? want <= maxSeq : want >= low);
    const isBeyond = (row: StoredRow) => row.seq > 0 && !isWanted();
    const isGap = (row: StoredRow) => {
      if (row.seq > 0) return row.seq !== want;
      return isWanted() && (walk.newer ? anchorOf(row) >= want : anchorOf(row) < want);
    };

    const passed: StoredRow[] = [];
    let rows = stored;
    for (const [index, row] of stored.slice(0, count).entries()) {
      if (isBeyond(row)) rows = stored.slice(0, index);
      if (isBeyond(row) || isGap(row)) break;
      if (row.seq > 0) want += walk.newer ? 1 : -1;
      passed.push(row);
      walk.from = row;
      walk.want = want;
    }
    const stoppedEarly = passed.length < Math.min(rows.length, count);
    const isMissing = stoppedEarly || (rows.length <= passed.length && passed.length < count && isWanted());
    return { rows: passed, more: rows.length > passed.length || isWanted(), gapAt: isMissing ? want : null };
  }

  /** Gives the seq to go on with: `gapAt`, unless the server has nothing there either. */
  function fetchGap(conversationID: string, newer: boolean, gapAt: number, wanted: number): Promise<number> {
    const count = clamp(wanted, FETCH_MIN, FETCH_MAX);
    const range = newer ? { after: gapAt - 1 } : { before: gapAt + 1 };
    return request(
      'history',
      { conversationID, count, ...range },
      {
        withinMs: FETCH_WITHIN_MS,
        async apply({ messages }) {
          await tables.store(conversationID, messages);
          const seqs = messages.map(({ seq }) => seq);
          if (seqs.includes(gapAt)) return gapAt;
          if (newer) return seqs.length > 0 ? Math.min(...seqs) : Number.POSITIVE_INFINITY;
          return Math.max(0, ...seqs);
        },
      },
    );
  }

  async function startOf({ conversationID, startClientMsgID }: HistoryRequest, newer: boolean): Promise<Walk> {
    if (!startClientMsgID) return { newer, from: null, want: null };
    const row = await db.record<StoredRow>('getMessage', conversationID, startClientMsgID);
    if (!row) throw new CoreError(CODE.NotFound, 'the start message is not stored');
    const place = row.seq > 0 ? row.seq : anchorOf(row);
    if (newer) return { newer, from: row, want: place + 1 };
    return { newer, from: row, want: row.seq > 0 ? place - 1 : place };
  }

  async function page(asked: HistoryRequest, newer: boolean): Promise<HistoryPage> {
    const { conversationID, count } = asked;
    if (!conversations.get(conversationID)) return { messageList: [], isEnd: true };
    const walk = await startOf(asked, newer);
    const found: StoredRow[] = [];
    let isEnd = false;
    let fetchedAt: number | null = null;
    while (found.length < count && !isEnd) {
      const missing = count - found.length;
      // In the lane, so that rows and conversation belong together.
      const { rows, more, gapAt } = await lane(() => step(conversationID, walk, missing));
      found.push(...rows.filter(({ status }) => status < MESSAGE_STATUS.deleted));
      isEnd = !more;
      if (gapAt === null || found.length >= count) continue;
      if (gapAt === fetchedAt) {
        // Fetched and still not there: nothing that could be shown.
        walk.want = newer ? gapAt + 1 : gapAt - 1;
        continue;
      }
      fetchedAt = gapAt;
      try {
        const next = await fetchGap(conversationID, newer, gapAt, missing);
        if (next !== gapAt) walk.want = next;
      } catch (error) {
        if (!isNoConnection(error) && !isStorageFull(error)) throw error;
        // Whoever reads on would take unsent messages alone for the end of the chat.
        if (newer ? found.some(({ seq }) => seq > 0) : found.length > 0) break;
        // What is newer than all that is stored comes with the connection: until then the chat shows what it has.
        const [newest] = newer || walk.from ? [] : await readRows(conversationID, walk, 1);
        if (!newest) throw error;
        walk.want = newest.seq > 0 ? newest.seq : anchorOf(newest);
      }
    }
    const messageList = found.map((row) => toMessage(conversationID, row));
    return { messageList: newer ? messageList : messageList.reverse(), isEnd };
  }

  return {
    older: (asked) => page(asked, false),
    newer: (asked) => page(asked, true),
  };
}
