import type { CompleteHistory } from '@/localdb/completeHistories';
import type { Connection } from './connection';
import type { Conversations } from './conversations';
import { isNoConnection } from './coreError';
import type { CoreEnvironment } from './environment';
import type { LocalDatabase } from './localDatabase';
import type { MessageTables } from './messageTables';

/** So many of every chat come first, then as many older ones of each in turn. */
const MESSAGES_PER_TURN = 2000;
const MESSAGES_PER_REQUEST = 500;
/** What the person does right after signing in comes first. */
const START_AFTER_MS = 2000;
const PAUSE_MS = 50;
const FETCH_WITHIN_MS = 20_000;
const HISTORIES_PER_COMMIT = 100;
/** A text that is sent meanwhile waits no longer than this. */
const NOTE_WORDS_MS = 30;

interface BackfillParts {
  env: CoreEnvironment;
  db: LocalDatabase;
  conversations: Conversations;
  tables: MessageTables;
  request: Connection['request'];
}

/** Fetches the histories that were never read, one request at a time: the search finds only what is stored. */
export function createBackfill({ env, db, conversations, tables, request }: BackfillParts) {
  let isStopped = false;
  let isRunning = false;
  /** Another sync has ended: what is noted may no longer hold. */
  let mustBeginAnew = false;
  /** as the database has it */
  let complete = new Map<string, CompleteHistory>();
  /** chats whose older messages are not all here */
  const lacking = new Set<string>();

  const isOver = () => isStopped || mustBeginAnew;
  const pause = (ms: number) => new Promise<void>((resolve) => env.after(ms, resolve));

  const rangeOf = (conversationID: string) => {
    const { minSeq = 0, maxSeq = 0 } = conversations.get(conversationID) ?? {};
    return { first: Math.max(minSeq, 1), last: maxSeq };
  };

  function note(history: CompleteHistory): void {
    const { conversationID, firstSeq } = history;
    complete.set(conversationID, history);
    if (firstSeq <= rangeOf(conversationID).first) lacking.delete(conversationID);
  }

  async function newestMissing(conversationID: string, low: number, high: number): Promise<number | undefined> {
    const wanted = Array.from({ length: Math.max(high - low + 1, 0) }, (_, index) => low + index);
    if (wanted.length === 0) return undefined;
    const stored = new Set(await db.list<number>('getAlreadyExistSeqList', conversationID, wanted));
    return wanted.reverse().find((seq) => !stored.has(seq));
  }

  async function fill(conversationID: string, low: number, high: number) {
    for (let top = high; !isOver(); ) {
      const missing = await newestMissing(conversationID, low, top);
      if (missing === undefined) return;
      const count = Math.min(missing - low + 1, MESSAGES_PER_REQUEST);
      const asked = { conversationID, before: missing + 1, count };
      top = await request('history', asked, {
        withinMs: FETCH_WITHIN_MS,
        async apply({ messages }) {
          await tables.store(conversationID, messages);
          // What is still missing among these the server does not have either.
          return messages.length > 0 ? Math.min(missing, ...messages.map(({ seq }) => seq)) - 1 : 0;
        },
      });
      await db.run('noteMessages', NOTE_WORDS_MS);
      await pause(PAUSE_MS);
    }
  }

  async function fillNewest(chats: string[]) {
    let noted: CompleteHistory[] = [];
    const save = async () => {
      if (noted.length > 0) await db.run('setCompleteHistories', noted);
      noted = [];
    };
    try {
      for (const conversationID of chats) {
        const before = complete.get(conversationID);
        const { first, last } = rangeOf(conversationID);
        if (isOver()) return;
        if (before?.lastSeq === last) continue;
        const low = Math.max(first, last - MESSAGES_PER_TURN + 1);
        // Else there is a gap between this and what was complete before.
        const goesOn = before !== undefined && before.lastSeq < last && before.lastSeq + 1 >= low;
        await fill(conversationID, goesOn ? before.lastSeq + 1 : low, last);
        if (isOver()) return;
        const history = { conversationID, firstSeq: goesOn ? before.firstSeq : low, lastSeq: last };
        note(history);
        noted.push(history);
        if (noted.length >= HISTORIES_PER_COMMIT) await save();
      }
    } finally {
      if (!isOver()) await save();
    }
  }

  /** Gives whether there are still older ones. */
  async function fillOlder(conversationID: string): Promise<boolean> {
    const before = complete.get(conversationID);
    const { first } = rangeOf(conversationID);
    if (!before || before.firstSeq <= first) return false;
    const firstSeq = Math.max(first, before.firstSeq - MESSAGES_PER_TURN);
    await fill(conversationID, firstSeq, before.firstSeq - 1);
    if (isOver()) return false;
    const history = { ...before, firstSeq };
    await db.run('setCompleteHistories', [history]);
    note(history);
    return firstSeq > first;
  }

  /** Those of databases that were filled before there were such notes take some 15 s of computing. */
  async function noteWords() {
    while (!isOver() && (await db.number('noteMessages', NOTE_WORDS_MS)) > 0) await pause(PAUSE_MS);
  }

  async function readComplete(chats: string[]) {
    const histories = await db.list<CompleteHistory>('getCompleteHistories');
    complete = new Map(histories.map((history) => [history.conversationID, history]));
    lacking.clear();
    for (const conversationID of chats) {
      const { first, last } = rangeOf(conversationID);
      const { firstSeq } = complete.get(conversationID) ?? {};
      if (first <= last && (firstSeq === undefined || firstSeq > first)) lacking.add(conversationID);
    }
  }

  async function fillAll() {
    const newestFirst = conversations.all().sort((a, b) => b.latestMsgSendTime - a.latestMsgSendTime);
    const chats = newestFirst.map(({ conversationID }) => conversationID);
    await readComplete(chats);
    await pause(START_AFTER_MS);
    await fillNewest(chats);
    await noteWords();
    for (let left = chats; left.length > 0 && !isOver(); ) {
      const unfinished: string[] = [];
      for (const conversationID of left) if (await fillOlder(conversationID)) unfinished.push(conversationID);
      left = unfinished;
    }
  }

  return {
    /** Called after every sync; goes on until all is there or the connection breaks. */
    async run() {
      mustBeginAnew = isRunning;
      if (isRunning) return;
      isRunning = true;
      do {
        mustBeginAnew = false;
        try {
          await fillAll();
        } catch (error) {
          if (!isNoConnection(error)) env.logError('im: histories were not fetched', error);
        }
      } while (mustBeginAnew && !isStopped);
      isRunning = false;
    },
    /** Whether messages of the chat, or of any for '', are still to come. */
    isLacking: (conversationID: string) => (conversationID ? lacking.has(conversationID) : lacking.size > 0),
    stop() {
      isStopped = true;
    },
  };
}
