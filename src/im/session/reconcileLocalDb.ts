import { readLocal, writeLocal } from '@/base/storage';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { deleteSdkDatabases, LOCAL_DB_RECONCILE_VERSION } from '@/diagnostics/localDbCleanup';

const RECONCILE_KEY = 'vrel.localDbReconcile';

/** Removes, once per installation, message databases that another build has left; true when there were any. */
export async function reconcileLocalDb(): Promise<boolean> {
  if (typeof indexedDB === 'undefined') return false;
  if (readLocal(RECONCILE_KEY) === LOCAL_DB_RECONCILE_VERSION) return false;
  if (typeof indexedDB.databases !== 'function') {
    diagLog('localDbReconcile: indexedDB.databases() unsupported, skipped', 'warn');
    return false;
  }
  // Where this cannot be noted, all messages would go at every start.
  if (!writeLocal(RECONCILE_KEY, 'begun')) return false;
  try {
    const count = await deleteSdkDatabases();
    writeLocal(RECONCILE_KEY, LOCAL_DB_RECONCILE_VERSION);
    diagLog(`localDbReconcile: cleared ${count} SDK database(s), full sync will follow`);
    return count > 0;
  } catch (error) {
    diagLog(`localDbReconcile failed: ${describeError(error)}`, 'warn');
    return false;
  }
}
