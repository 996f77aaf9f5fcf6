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

export const readLocal = (key: string) => read(local, key);
export const writeLocal = (key: string, value: string) => write(local, key, value);
export const removeLocal = (key: string) => remove(local, key);

/** The list that is stored there as JSON; whatever else is found counts as empty. */
export function readLocalList(key: string): unknown[] {
  try {
    const stored: unknown = JSON.parse(readLocal(key) ?? '[]');
    return Array.isArray(stored) ? stored : [];
  } catch {
    return [];
  }
}

export function localKeysStarting(...beginnings: string[]): string[] {
  try {
    return Object.keys(localStorage).filter((key) => beginnings.some((beginning) => key.startsWith(beginning)));
  } catch {
    return [];
  }
}

/** Every entry whose key begins so. */
export function removeLocalStarting(...beginnings: string[]): void {
  for (const key of localKeysStarting(...beginnings)) removeLocal(key);
}

/** Session storage lives as long as the browser tab, reloads included. */
export const readSession = (key: string) => read(session, key);
export const writeSession = (key: string, value: string) => write(session, key, value);
export const removeSession = (key: string) => remove(session, key);
