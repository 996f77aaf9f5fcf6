import type { Connection } from './connection';
import type { Conversations } from './conversations';
import { isNoConnection } from './coreError';
import type { CoreEnvironment } from './environment';
import type { LocalDatabase } from './localDatabase';
import type { MessageTables } from './messageTables';

const MESSAGES_PER_CHAT = 2000;
const MESSAGES_PER_REQUEST = 500;
/** What the person does right after signing in comes first. */
const START_AFTER_MS = 2000;
const PAUSE_MS = 50;
const FETCH_WITHIN_MS = 20_000;
const NOTES_PER_COMMIT = 100;

interface Note {
  conversationID: string;
  seq: number;
}

interface BackfillParts {
  env: CoreEnvironment;
  db: LocalDatabase;
  conversations: Conversations;
  tables: MessageTables;
  request: Connection['request'];
}

/** Fetches the histories that were never read, one request at a time: the search finds only what is stored. */
export function createBackfill({ env, db, conversations, tables, request }: BackfillParts) {
  let stopped = false;
  let running = false;

  const pause = (ms: number) => new Promise<void>((resolve) => env.after(ms, resolve));

  async function newestMissing(conversationID: string, low: number, maxSeq: number): Promise<number | undefined> {
    const wanted = Array.from({ length: maxSeq - low + 1 }, (_, index) => low + index);
    if (wanted.length === 0) return undefined;
    const stored = new Set(await db.list<number>('getAlreadyExistSeqList', conversationID, wanted));
    return wanted.reverse().find((seq) => !stored.has(seq));
  }

  /** `upTo`: the chat is complete up to there. Gives how far it is now. */
  async function fill(conversationID: string, upTo: number): Promise<number> {
    const { minSeq = 0, maxSeq = 0 } = conversations.get(conversationID) ?? {};
    const low = Math.max(minSeq, 1, upTo < maxSeq ? upTo + 1 : 1, maxSeq - MESSAGES_PER_CHAT + 1);
    for (let above = maxSeq + 1; !stopped; ) {
      const missing = await newestMissing(conversationID, low, maxSeq);
      // Asked for before and still missing: the server does not have it either.
      if (missing === undefined || missing >= above) break;
      above = missing;
      const count = Math.min(missing - low + 1, MESSAGES_PER_REQUEST);
      const asked = { conversationID, before: missing + 1, count };
      await request('history', asked, {
        withinMs: FETCH_WITHIN_MS,
        apply: ({ messages }) => tables.store(conversationID, messages),
      });
      await pause(PAUSE_MS);
    }
    return stopped ? upTo : maxSeq;
  }

  /** What is complete is noted in the database, so that not every start reads all histories again. */
  async function fillAll() {
    const notes = await db.list<Note>('getNotificationAllSeqs');
    const known = new Map(notes.map(({ conversationID, seq }) => [conversationID, seq]));
    let added: Note[] = [];
    const saveAdded = async () => {
      if (added.length > 0) await db.run('batchInsertNotificationSeq', added);
      added = [];
    };
    const newestFirst = conversations.all().sort((a, b) => b.latestMsgSendTime - a.latestMsgSendTime);
    try {
      for (const { conversationID } of newestFirst) {
        const upTo = known.get(conversationID);
        if (stopped || upTo === conversations.get(conversationID)?.maxSeq) continue;
        const seq = await fill(conversationID, upTo ?? 0);
        if (upTo === undefined) added.push({ conversationID, seq });
        else await db.run('setNotificationSeq', conversationID, seq);
        if (added.length >= NOTES_PER_COMMIT) await saveAdded();
      }
    } finally {
      if (!stopped) await saveAdded();
    }
  }

  return {
    /** Called after every sync; goes on until all is there or the connection breaks. */
    async run() {
      if (running) return;
      running = true;
      await pause(START_AFTER_MS);
      try {
        await fillAll();
      } catch (error) {
        if (!isNoConnection(error)) env.logError('im: histories were not fetched', error);
      } finally {
        running = false;
      }
    },
    stop() {
      stopped = true;
    },
  };
}
