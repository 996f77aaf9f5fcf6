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
const NOTES_PER_COMMIT = 100;
/** A text that is sent meanwhile waits no longer than this. */
const NOTE_WORDS_MS = 30;

interface Note {
  conversationID: string;
  seq: number;
}

/** Names the note that says from which seq on a chat is complete; the one by its own name says up to which. */
const startOf = (conversationID: string) => `from:${conversationID}`;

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
  /** What is complete is noted in the database, so that not every start reads all histories again. */
  let notes = new Map<string, number>();
  /** chats whose older messages are not all here */
  const lacking = new Set<string>();

  const isOver = () => isStopped || mustBeginAnew;
  const pause = (ms: number) => new Promise<void>((resolve) => env.after(ms, resolve));

  const rangeOf = (conversationID: string) => {
    const { minSeq = 0, maxSeq = 0 } = conversations.get(conversationID) ?? {};
    return { first: Math.max(minSeq, 1), last: maxSeq };
  };

  /** From here on a chat is complete; without a note it has had its first turn. */
  function completeFrom(conversationID: string): number {
    const upTo = notes.get(conversationID) ?? 0;
    const { first } = rangeOf(conversationID);
    return Math.max(first, notes.get(startOf(conversationID)) ?? upTo - MESSAGES_PER_TURN + 1);
  }

  async function note(conversationID: string, seq: number) {
    if (notes.get(conversationID) !== seq) await db.run('setNotificationSeq', conversationID, seq);
    notes.set(conversationID, seq);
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
    let added: Note[] = [];
    const saveAdded = async () => {
      if (added.length > 0) await db.run('batchInsertNotificationSeq', added);
      added = [];
    };
    try {
      for (const conversationID of chats) {
        const upTo = notes.get(conversationID);
        const { first, last } = rangeOf(conversationID);
        if (isOver()) return;
        if (upTo === last) continue;
        const low = Math.max(first, last - MESSAGES_PER_TURN + 1);
        const goesOn = upTo !== undefined && upTo < last && upTo + 1 >= low;
        await fill(conversationID, goesOn ? upTo + 1 : low, last);
        if (isOver()) return;
        // Between this and what was complete before there is a gap.
        if (!goesOn && notes.has(startOf(conversationID))) await note(startOf(conversationID), low);
        if (upTo === undefined) added.push({ conversationID, seq: last });
        else await note(conversationID, last);
        notes.set(conversationID, last);
        if (completeFrom(conversationID) === first) lacking.delete(conversationID);
        if (added.length >= NOTES_PER_COMMIT) await saveAdded();
      }
    } finally {
      if (!isOver()) await saveAdded();
    }
  }

  /** Gives whether there are still older ones. */
  async function fillOlder(conversationID: string): Promise<boolean> {
    const from = completeFrom(conversationID);
    const { first } = rangeOf(conversationID);
    const low = Math.max(first, from - MESSAGES_PER_TURN);
    if (low < from) {
      await fill(conversationID, low, from - 1);
      if (isOver()) return false;
      await note(startOf(conversationID), low);
    }
    if (low === first) lacking.delete(conversationID);
    return low > first;
  }

  /** Those of databases that were filled before there were such notes take some 15 s of computing. */
  async function noteWords() {
    while (!isOver() && (await db.number('noteMessages', NOTE_WORDS_MS)) > 0) await pause(PAUSE_MS);
  }

  async function readNotes(chats: string[]) {
    notes = new Map(
      (await db.list<Note>('getNotificationAllSeqs')).map(({ conversationID, seq }) => [conversationID, seq]),
    );
    lacking.clear();
    for (const conversationID of chats) {
      const { first, last } = rangeOf(conversationID);
      const isComplete = notes.has(conversationID) && completeFrom(conversationID) === first;
      if (first <= last && !isComplete) lacking.add(conversationID);
    }
  }

  async function fillAll() {
    const newestFirst = conversations.all().sort((a, b) => b.latestMsgSendTime - a.latestMsgSendTime);
    const chats = newestFirst.map(({ conversationID }) => conversationID);
    await readNotes(chats);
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
