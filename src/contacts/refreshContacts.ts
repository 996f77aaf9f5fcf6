import { describeError, diagLog } from '@/diagnostics/diagLog';
import { useContactStore } from '@/store/useContactStore';

/** Loads the friends and the requests again; fails only when the friends could not be loaded. */
export async function refreshContacts(): Promise<void> {
  const contacts = useContactStore.getState();
  const logFailure = (list: string) => (error: unknown) =>
    diagLog(`refreshContacts ${list} applications failed: ${describeError(error)}`, 'warn');
  await Promise.all([
    contacts.getFriendListByReq(),
    contacts.getRecvFriendApplicationListByReq().catch(logFailure('friend')),
    contacts.getRecvGroupApplicationListByReq().catch(logFailure('group')),
  ]);
  if (useContactStore.getState().friendListLoadState === 'error') throw new Error('contacts refresh failed');
}
