import { STORED_KEYS, type StoredKey, type StoredLife } from './storedKeys';

/**
 * Storage that may be full or forbidden: then a read gives null and a write gives false, and the app goes on.
 */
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

/** Each key is declared in `storedKeys.ts`, with how long its value lives. */
export const readLocal = (key: StoredKey) => read(local, key);
export const writeLocal = (key: StoredKey, value: string) => write(local, key, value);
export const removeLocal = (key: StoredKey) => remove(local, key);

/** The list that is stored there as JSON; whatever else is found counts as empty. */
export function readLocalList(key: StoredKey): unknown[] {
  try {
    const stored: unknown = JSON.parse(readLocal(key) ?? '[]');
    return Array.isArray(stored) ? stored : [];
  } catch {
    return [];
  }
}

/** The entries of a pattern such as `name:*`. */
export function localKeysLike(pattern: string): StoredKey[] {
  const [start = '', end] = pattern.split('*');
  const isLike = (key: string) => (end === undefined ? key === start : key.startsWith(start) && key.endsWith(end));
  try {
    return Object.keys(localStorage).filter((key): key is StoredKey => isLike(key));
  } catch {
    return [];
  }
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
