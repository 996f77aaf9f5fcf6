import { createListeners } from './emitter';
import { type JsonRecord, parseList, parseRecord } from './records';
import { STORED_KEYS, type StoredKey, type StoredLife } from './storedKeys';

/** Storage may be full or forbidden: the app goes on. */
const read = (storage: () => Storage, key: string): string | null => {
  try {
    return storage().getItem(key);
  } catch {
    return null;
  }
};

const write = (storage: () => Storage, key: string, value: string): boolean => {
  try {
    storage().setItem(key, value);
    return true;
  } catch {
    return false;
  }
};

const remove = (storage: () => Storage, key: string): void => {
  try {
    storage().removeItem(key);
  } catch {
    // What cannot be reached holds nothing that the app would read again.
  }
};

const local = () => localStorage;
const session = () => sessionStorage;

const isOfDevice = (key: StoredKey) => (STORED_KEYS.device as readonly string[]).includes(key);

let isSealed = false;
/** For a page that still runs although its person has left: it writes nothing more of theirs. */
export function sealLocal(): void {
  isSealed = true;
}

/** What could not be written lives as long as the page. */
const unwritten = new Map<string, string>();
const changes = createListeners<[key: string | null]>();

/** Each key is declared in `storedKeys.ts`, with how long its value lives. */
export const readLocal = (key: StoredKey) => unwritten.get(key) ?? read(local, key);

/** Gives whether the next page will find it. */
export function writeLocal(key: StoredKey, value: string): boolean {
  if (isSealed && !isOfDevice(key)) return false;
  const isWritten = write(local, key, value);
  if (isWritten) unwritten.delete(key);
  else unwritten.set(key, value);
  changes.tell(key);
  return isWritten;
}

export function removeLocal(key: StoredKey): void {
  unwritten.delete(key);
  remove(local, key);
  changes.tell(key);
}

globalThis.addEventListener?.('storage', ({ key }) => {
  if (key === null) unwritten.clear();
  else unwritten.delete(key);
  changes.tell(key);
});

/** Runs whenever the entry changes, here or in another tab. Gives the function that ends this. */
export const onLocalChange = (keyOf: () => StoredKey, run: () => void): (() => void) =>
  changes.listen((key) => {
    // null: the storage was emptied
    if (key === null || key === keyOf()) run();
  });

export const readLocalList = (key: StoredKey): unknown[] => parseList(readLocal(key));

function localKeys(): string[] {
  try {
    return Object.keys(localStorage);
  } catch {
    return [];
  }
}

/** The entries of a pattern such as `name:*`. */
export function localKeysLike(pattern: string): StoredKey[] {
  const [start = '', end] = pattern.split('*');
  const isLike = (key: string): key is StoredKey =>
    end === undefined ? key === start : key.startsWith(start) && key.endsWith(end);
  return [...new Set([...unwritten.keys(), ...localKeys()])].filter(isLike);
}

/** Removes all that lives so long, whoever it belongs to. */
export function removeLocalLives(...lives: StoredLife[]): void {
  const patterns = lives.flatMap((life): readonly string[] => STORED_KEYS[life]);
  for (const key of patterns.flatMap(localKeysLike)) removeLocal(key);
}

/** Session storage lives as long as the browser tab, reloads included. */
export const readSession = (key: string) => read(session, key);
export const writeSession = (key: string, value: string) => write(session, key, value);
export const removeSession = (key: string) => remove(session, key);

/** What a page that begins anew soon goes on with, such as after a look into another app. */
export const keepForNextPage = (key: string, kept: JsonRecord, lifeMs: number) =>
  writeSession(key, JSON.stringify({ ...kept, until: Date.now() + lifeMs }));
export function keptForNextPage(key: string): JsonRecord | undefined {
  const kept = parseRecord(readSession(key));
  return Number(kept?.until) > Date.now() ? kept : undefined;
}
