import { parseList, textOf } from '@/base/records';
import { onLocalChange, readLocal, removeLocal, writeLocal } from '@/base/storage';

/** One conversation's draft; the short names are those of the stored text. */
export interface DraftEntry {
  /** the text on this device, null while it is not known */
  l: string | null;
  /** the server's copy as last seen */
  s: string;
  /** the server's time of that copy, 0 when unknown */
  t: number;
  /** an upload has begun and was never answered: the server may have another copy than `s` */
  u?: true;
}

export interface RemoteDraft {
  text: string;
  at: number;
  /** `text` is only the beginning */
  truncated?: boolean;
}

type DraftMerge =
  | { outcome: 'ignored' }
  | { outcome: 'needFull' }
  | { outcome: 'kept'; entry: DraftEntry }
  | { outcome: 'applied'; entry: DraftEntry; changed: boolean };

export const NO_DRAFT: DraftEntry = { l: '', s: '', t: 0 };

export const isDraftDirty = ({ l, s, u }: DraftEntry): boolean => l !== null && (u === true || l !== s);

/** What was typed here and has not reached the server wins; otherwise the server's newer copy does. */
export function mergeRemoteDraft(entry: DraftEntry, remote: RemoteDraft): DraftMerge {
  if (remote.at > 0 && entry.t > 0 && remote.at <= entry.t) return { outcome: 'ignored' };
  const t = Math.max(entry.t, remote.at);
  if (isDraftDirty(entry)) {
    return { outcome: 'kept', entry: { ...entry, s: remote.truncated ? entry.s : remote.text, t } };
  }
  if (remote.truncated) return { outcome: 'needFull' };
  return {
    outcome: 'applied',
    entry: { l: remote.text, s: remote.text, t },
    changed: (entry.l ?? entry.s) !== remote.text,
  };
}

const CAPACITY = 500;
const ledgerKey = (userID: string) => `vrel:draftledger:${userID}` as const;
const olderKey = (userID: string) => `vrel:draftbase:${userID}` as const;

const isEntry = (value: unknown): value is DraftEntry => {
  if (typeof value !== 'object' || value === null) return false;
  const { l, s, t } = value as Partial<DraftEntry>;
  return (l === null || typeof l === 'string') && typeof s === 'string' && typeof t === 'number';
};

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

  const put = (conversationID: string, entry: DraftEntry) => {
    entries.delete(conversationID);
    if (entry.l || entry.s || entry.t || entry.u) entries.set(conversationID, entry);
    for (const oldest of entries.keys()) {
      if (entries.size <= capacity) break;
      entries.delete(oldest);
    }
  };

  /** Other tabs write into the same ledger. */
  const read = () => {
    const stored = owner ? readLocal(ledgerKey(owner)) : null;
    if (stored === null || stored === seen) return;
    seen = stored;
    entries = new Map();
    for (const [id, entry] of pairsOf(stored)) if (isEntry(entry)) put(id, entry);
    for (const [id, entry] of unstored) put(id, entry);
  };

  const save = () => {
    if (!owner) return;
    read();
    seen = JSON.stringify([...entries]);
    if (writeLocal(ledgerKey(owner), seen)) unstored.clear();
  };

  /** For an entry whose text is as it was: it reaches the storage with the next `save`. */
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
    set: (conversationID: string, entry: DraftEntry) => {
      note(conversationID, entry);
      save();
    },
    note,
    save,
    /** Gives whether the ledger went over to this user. */
    adopt: (userID: string): boolean => {
      if (!userID || owner) return false;
      owner = userID;
      const typedBefore = [...unstored];
      unstored.clear();
      read();
      if (seen === null) noteOlder();
      for (const [id, { l }] of typedBefore) note(id, { ...(entries.get(id) ?? NO_DRAFT), l });
      if (unstored.size > 0) save();
      return true;
    },
    /** Tells which texts another tab has changed. */
    follow: (onChange: (conversationID: string, text: string) => void) =>
      onLocalChange(
        () => ledgerKey(owner),
        () => {
          const before = entries;
          read();
          for (const [id, { l }] of entries) if (l !== null && l !== before.get(id)?.l) onChange(id, l);
          for (const id of before.keys()) if (!entries.has(id)) onChange(id, '');
        },
      ),
  };
}

export const draftLedger = createDraftLedger();
