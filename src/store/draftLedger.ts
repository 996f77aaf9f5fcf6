import { readLocal, removeLocal, writeLocal } from '@/base/storage';
import type { StoredKey } from '@/base/storedKeys';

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

interface LedgerStorage {
  read(key: StoredKey): string | null;
  write(key: StoredKey, text: string): void;
  remove(key: StoredKey): void;
}

const CAPACITY = 500;
const ledgerKey = (userID: string) => `vrel:draftledger:${userID}` as const;
const olderKey = (userID: string) => `vrel:draftbase:${userID}` as const;

const isEntry = (value: unknown): value is DraftEntry => {
  if (typeof value !== 'object' || value === null) return false;
  const { l, s, t } = value as Partial<DraftEntry>;
  return (l === null || typeof l === 'string') && typeof s === 'string' && typeof t === 'number';
};

function parseList(text: string | null): [string, unknown][] | null {
  try {
    const stored: unknown = JSON.parse(text ?? 'null');
    if (!Array.isArray(stored)) return null;
    return stored.filter((pair) => Array.isArray(pair) && typeof pair[0] === 'string' && pair[0] !== '');
  } catch {
    return null;
  }
}

/** All drafts of one user, kept across restarts. What is typed before the user is known joins their ledger. */
export function createDraftLedgerStore(storage: LedgerStorage, capacity = CAPACITY) {
  let owner = '';
  /** least recently written first */
  let entries = new Map<string, DraftEntry>();

  const save = () => {
    if (owner) storage.write(ledgerKey(owner), JSON.stringify([...entries]));
  };

  const put = (conversationID: string, entry: DraftEntry) => {
    entries.delete(conversationID);
    if (entry.l || entry.s || entry.t || entry.u) entries.set(conversationID, entry);
    for (const oldest of entries.keys()) {
      if (entries.size <= capacity) break;
      entries.delete(oldest);
    }
  };

  const loadOlder = (userID: string) => {
    const pairs = parseList(storage.read(olderKey(userID))) ?? [];
    storage.remove(olderKey(userID));
    for (const [id, text] of pairs) if (typeof text === 'string') put(id, { l: null, s: text, t: 0 });
    if (entries.size > 0) save();
  };

  return {
    get owner() {
      return owner;
    },
    get: (conversationID: string): DraftEntry | undefined => entries.get(conversationID),
    all: (): [string, DraftEntry][] => [...entries],
    set: (conversationID: string, entry: DraftEntry) => {
      put(conversationID, entry);
      save();
    },
    /** For an entry whose text is as it was: it reaches the storage with the next `save`. */
    note: put,
    save,
    /** Gives whether the ledger went over to this user. */
    adopt: (userID: string): boolean => {
      if (!userID || userID === owner) return false;
      const typedBefore = owner === '' ? [...entries] : [];
      owner = userID;
      entries = new Map();
      const stored = parseList(storage.read(ledgerKey(userID)));
      if (stored) for (const [id, entry] of stored) if (isEntry(entry)) put(id, entry);
      if (!stored) loadOlder(userID);
      for (const [id, { l }] of typedBefore) put(id, { ...(entries.get(id) ?? NO_DRAFT), l });
      if (typedBefore.length > 0) save();
      return true;
    },
    reset: () => {
      owner = '';
      entries = new Map();
    },
  };
}

export const draftLedger = createDraftLedgerStore({ read: readLocal, write: writeLocal, remove: removeLocal });
