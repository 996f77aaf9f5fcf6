import { describeError, diagLog } from './diagLog';

/** Kept in local storage once the databases of older builds have been removed. */
export const LOCAL_DB_RECONCILE_VERSION = '1';
const DELETE_DB_WAIT_MS = 5000;

const isSdkDatabaseName = (name: string | undefined) =>
  Boolean(name) && (name?.startsWith('-sql-') === true || name?.endsWith('.sqlite') === true);

/** Never fails: a database that cannot be deleted in time is left alone. */
export function deleteIndexedDbQuietly(name: string): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, DELETE_DB_WAIT_MS);
    const finish = () => {
      clearTimeout(timer);
      resolve();
    };
    try {
      const request = indexedDB.deleteDatabase(name);
      request.onsuccess = finish;
      request.onerror = finish;
      request.onblocked = () => diagLog(`localDbReconcile: deleteDatabase blocked (${name})`, 'warn');
    } catch (error) {
      diagLog(`localDbReconcile: deleteDatabase threw (${name}): ${describeError(error)}`, 'warn');
      finish();
    }
  });
}

/** All messages that are kept in this browser, whoever they belong to; gives how many databases there were. */
export async function deleteSdkDatabases(): Promise<number> {
  const names = (await indexedDB.databases()).flatMap(({ name }) => (name && isSdkDatabaseName(name) ? [name] : []));
  for (const name of names) await deleteIndexedDbQuietly(name);
  return names.length;
}
