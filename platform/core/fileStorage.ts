/*
 * Keeps file entries in IndexedDB under the key [owner, clientMsgID], so that one owner's entries
 * lie side by side.
 */
import { createBriefStore } from '@/base/indexedDb';
import { UNSENT_FILES_DATABASE } from '@/im/sdkConfig';
import type { FileStorage, StoredFiles } from './environment';

export function createFileStorage(): FileStorage {
  const use = createBriefStore(UNSENT_FILES_DATABASE);
  return {
    // IndexedDB sorts arrays after strings, so [owner, []] lies above [owner, 'any ID'] and the
    // range ends with this owner.
    read: (owner) =>
      use('readonly', (files): IDBRequest<StoredFiles[]> => files.getAll(IDBKeyRange.bound([owner], [owner, []]))),
    async write(owner, entry) {
      await use('readwrite', (files) => files.put(entry, [owner, entry.clientMsgID]));
    },
    remove: (owner, clientMsgID) => use('readwrite', (files) => files.delete([owner, clientMsgID])),
  };
}
