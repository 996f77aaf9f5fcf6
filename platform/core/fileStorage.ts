import { UNSENT_FILES_DATABASE } from '@/im/sdkConfig';
import type { FileStorage, StoredFiles } from './environment';
import { createLane } from './lane';

const STORE = 'files';

function settled<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

/** In an object database that is open only while it is used, so that a sign-out can delete it at any time. */
export function createFileStorage(): FileStorage {
  const inOrder = createLane();

  const use = <T>(mode: IDBTransactionMode, run: (files: IDBObjectStore) => IDBRequest<T>): Promise<T> =>
    inOrder(async () => {
      const opening = indexedDB.open(UNSENT_FILES_DATABASE, 1);
      opening.onupgradeneeded = () => opening.result.createObjectStore(STORE);
      const database = await settled(opening);
      try {
        return await settled(run(database.transaction(STORE, mode).objectStore(STORE)));
      } finally {
        // Ends what has begun first.
        database.close();
      }
    });

  return {
    read: (owner) =>
      use('readonly', (files): IDBRequest<StoredFiles[]> => files.getAll(IDBKeyRange.bound([owner], [owner, []]))),
    async write(owner, entry) {
      await use('readwrite', (files) => files.put(entry, [owner, entry.clientMsgID]));
    },
    remove: (owner, clientMsgID) => use('readwrite', (files) => files.delete([owner, clientMsgID])),
  };
}
