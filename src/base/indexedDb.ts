import { createLane } from './lane';

export const resultOf = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

/** Opens a database that holds nothing but one object store; makes both when they are not there yet. */
export function openObjectStore(database: string, store: string): Promise<IDBDatabase> {
  const opening = indexedDB.open(database, 1);
  opening.onupgradeneeded = () => opening.result.createObjectStore(store);
  return resultOf(opening);
}

// A store that is open only while it is used

const BRIEF_STORE = 'files';

type UseObjects = <T>(mode: IDBTransactionMode, run: (objects: IDBObjectStore) => IDBRequest<T>) => Promise<T>;

/** Objects in a database that is open only while it is used, so that a sign-out can delete it at any time. */
export function createBriefStore(name: string): UseObjects {
  const inOrder = createLane();

  async function use<T>(mode: IDBTransactionMode, run: (objects: IDBObjectStore) => IDBRequest<T>): Promise<T> {
    const database = await openObjectStore(name, BRIEF_STORE);
    try {
      return await resultOf(run(database.transaction(BRIEF_STORE, mode).objectStore(BRIEF_STORE)));
    } finally {
      // Ends what has begun first.
      database.close();
    }
  }

  return (mode, run) => inOrder(() => use(mode, run));
}
