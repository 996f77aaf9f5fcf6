import { createLane } from './lane';
import { raceWithDefault } from './timers';

export const resultOf = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

/** Fails also when the browser takes back what it has accepted, as with a full disk. */
export const endOf = (transaction: IDBTransaction) =>
  new Promise<void>((resolve, reject) => {
    transaction.oncomplete = () => resolve();
    transaction.onabort = () => reject(transaction.error ?? new DOMException('storing was aborted', 'AbortError'));
  });

/** Opens a database that holds nothing but one object store; makes both when they are not there yet. */
export function openObjectStore(database: string, store: string): Promise<IDBDatabase> {
  const opening = indexedDB.open(database, 1);
  opening.onupgradeneeded = () => opening.result.createObjectStore(store);
  return resultOf(opening);
}

/**
 * Resolves once the store answers a request; fails when it cannot be opened. In WebKit it may do neither until the browser is
 * closed: when a page ends in the middle of a request, that one never ends, and all later ones wait behind it.
 */
export async function askObjectStore(database: string, store: string): Promise<void> {
  const opened = await openObjectStore(database, store);
  try {
    // One that may write waits behind reads too.
    await resultOf(opened.transaction(store, 'readwrite').objectStore(store).getKey(0));
  } finally {
    opened.close();
  }
}

/** A healthy database on a busy phone answers sooner. */
export const ANSWERS_WITHIN_MS = 4000;

// A store that is open only while it is used

const BRIEF_STORE = 'files';

type UseObjects = <T>(mode: IDBTransactionMode, run: (objects: IDBObjectStore) => IDBRequest<T>) => Promise<T>;

/**
 * Objects in a database that is open only while it is used, so that a sign-out can delete it at any time. What was written
 * is on the disk when this resolves, whatever happens to the browser next.
 */
export function createBriefStore(name: string): UseObjects {
  const inOrder = createLane();
  let answering: Promise<boolean> | undefined;
  let isSilent = false;

  /** Nobody waits a second time for a database that does not answer, unless it does so late. */
  async function checkAnswers() {
    answering ??= askObjectStore(name, BRIEF_STORE)
      .catch(() => {})
      .then(() => true);
    isSilent = !(await raceWithDefault(answering, isSilent ? 0 : ANSWERS_WITHIN_MS, false));
    if (isSilent) throw new Error(`${name} does not answer`);
  }

  async function use<T>(mode: IDBTransactionMode, run: (objects: IDBObjectStore) => IDBRequest<T>): Promise<T> {
    await checkAnswers();
    const database = await openObjectStore(name, BRIEF_STORE);
    try {
      const transaction = database.transaction(BRIEF_STORE, mode, { durability: 'strict' });
      const [result] = await Promise.all([resultOf(run(transaction.objectStore(BRIEF_STORE))), endOf(transaction)]);
      return result;
    } finally {
      // Ends what has begun first.
      database.close();
    }
  }

  return (mode, run) => inOrder(() => use(mode, run));
}
