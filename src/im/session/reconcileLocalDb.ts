import { describeError, diagLog } from '@/diagnostics/diagLog';
import { deleteSdkDatabases, LOCAL_DB_RECONCILE_VERSION } from '@/diagnostics/localDbCleanup';

const RECONCILE_KEY = 'vrel.localDbReconcile';

/** Removes, once per installation, message databases that another build has left; true when there were any. */
export async function reconcileLocalDb(): Promise<boolean> {
  try {
    if (typeof indexedDB === 'undefined') return false;
    if (localStorage.getItem(RECONCILE_KEY) === LOCAL_DB_RECONCILE_VERSION) return false;
  } catch {
    return false;
  }
  if (typeof indexedDB.databases !== 'function') {
    diagLog('localDbReconcile: indexedDB.databases() unsupported, skipped', 'warn');
    return false;
  }
  try {
    const count = await deleteSdkDatabases();
    localStorage.setItem(RECONCILE_KEY, LOCAL_DB_RECONCILE_VERSION);
    diagLog(`localDbReconcile: cleared ${count} SDK database(s), full sync will follow`);
    return count > 0;
  } catch (error) {
    diagLog(`localDbReconcile failed: ${describeError(error)}`, 'warn');
    return false;
  }
}
