import { openObjectStore, resultOf } from '@/base/indexedDb';
import { UNSENT_FILES_DATABASE } from '@/im/sdkConfig';
import type { FileStorage, StoredFiles } from './environment';
import { createLane } from './lane';

const STORE = 'files';

/** In an object database that is open only while it is used, so that a sign-out can delete it at any time. */
export function createFileStorage(): FileStorage {
  const inOrder = createLane();

  const use = <T>(mode: IDBTransactionMode, run: (files: IDBObjectStore) => IDBRequest<T>): Promise<T> =>
    inOrder(async () => {
      const database = await openObjectStore(UNSENT_FILES_DATABASE, STORE);
      try {
        return await resultOf(run(database.transaction(STORE, mode).objectStore(STORE)));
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
