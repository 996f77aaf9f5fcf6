import { createListeners } from '@/base/emitter';
import { parseList, textOf } from '@/base/records';
import { onLocalChange, readLocal, removeLocal, writeLocal } from '@/base/storage';
import { type DraftEntry, isDraftDirty, mergeTexts, NO_DRAFT } from './draftMerge';

const CAPACITY = 500;
const ledgerKey = (userID: string) => `vrel:draftledger:${userID}` as const;
const olderKey = (userID: string) => `vrel:draftbase:${userID}` as const;

/** Earlier versions noted of an open upload only that there was one. */
function entryOf(value: unknown): DraftEntry | undefined {
  if (typeof value !== 'object' || value === null) return undefined;
  const { l, s, t, u } = value as { [Name in keyof DraftEntry]?: unknown };
  if ((l !== null && typeof l !== 'string') || typeof s !== 'string' || typeof t !== 'number') return undefined;
  const { id, text } = (typeof u === 'object' && u !== null ? u : {}) as Partial<NonNullable<DraftEntry['u']>>;
  return typeof id === 'string' && typeof text === 'string' ? { l, s, t, u: { id, text } } : { l, s, t };
}

const pairsOf = (text: string | null) =>
  parseList(text).filter((pair): pair is [string, unknown] => Array.isArray(pair) && Boolean(textOf(pair[0])));

/** All drafts of one user, kept across restarts. What is typed before the user is known joins their ledger. */
export function createDraftLedger(capacity = CAPACITY) {
  let owner = '';
  /** least recently written first */
  let entries = new Map<string, DraftEntry>();
  /** changed here and not stored yet */
  const unstored = new Map<string, DraftEntry>();
  /** what the storage held when it was last read or written here */
  let seen: string | null = null;
  const foreignChanges = createListeners<[conversationID: string, text: string]>();

  const put = (conversationID: string, entry: DraftEntry) => {
    entries.delete(conversationID);
    if (entry.l || entry.s || entry.t || entry.u) entries.set(conversationID, entry);
    for (const [oldest, kept] of entries) {
      if (entries.size <= capacity) break;
      // What the server does not have is nowhere else.
      if (!isDraftDirty(kept)) entries.delete(oldest);
    }
  };

  /** Other tabs write into the same ledger. */
  const read = () => {
    const stored = owner ? readLocal(ledgerKey(owner)) : null;
    if (stored === null || stored === seen) return;
    seen = stored;
    const before = entries;
    entries = new Map();
    for (const [id, value] of pairsOf(stored)) {
      const entry = entryOf(value);
      if (entry) put(id, entry);
    }
    for (const [id, entry] of unstored) put(id, entry);
    for (const [id, { l }] of entries) if (l !== null && l !== before.get(id)?.l) foreignChanges.tell(id, l);
    for (const id of before.keys()) if (!entries.has(id)) foreignChanges.tell(id, '');
  };

  const save = () => {
    if (!owner) return;
    read();
    seen = JSON.stringify([...entries]);
    if (writeLocal(ledgerKey(owner), seen)) unstored.clear();
  };

  const note = (conversationID: string, entry: DraftEntry) => {
    unstored.set(conversationID, entry);
    put(conversationID, entry);
  };

  const noteOlder = () => {
    for (const [id, text] of pairsOf(readLocal(olderKey(owner)))) {
      if (typeof text === 'string') note(id, { l: null, s: text, t: 0 });
    }
    removeLocal(olderKey(owner));
  };

  return {
    get: (conversationID: string): DraftEntry | undefined => entries.get(conversationID),
    all: (): [string, DraftEntry][] => [...entries],
    /** Gives the new entry. One with another time only reaches the storage with the next `save`. */
    change: (conversationID: string, make: (entry: DraftEntry) => DraftEntry): DraftEntry => {
      read();
      const before = entries.get(conversationID) ?? NO_DRAFT;
      const entry = make(before);
      if (entry === before) return entry;
      if (entry.l === before.l && entry.s === before.s && entry.u === before.u) {
        put(conversationID, entry);
      } else {
        note(conversationID, entry);
        save();
      }
      return entry;
    },
    save,
    /** Gives whether the ledger went over to this user. */
    adopt: (userID: string): boolean => {
      if (!userID || owner) return false;
      owner = userID;
      const typedBefore = [...unstored];
      unstored.clear();
      read();
      if (seen === null) noteOlder();
      for (const [id, { l }] of typedBefore) {
        const stored = entries.get(id) ?? NO_DRAFT;
        note(id, { ...stored, l: mergeTexts('', l ?? '', stored.l ?? '') });
      }
      if (unstored.size > 0) save();
      return true;
    },
    /** Tells which texts another tab has changed. */
    follow: (onChange: (conversationID: string, text: string) => void) => {
      foreignChanges.listen(onChange);
      return onLocalChange(() => ledgerKey(owner), read);
    },
  };
}

export const draftLedger = createDraftLedger();
