import { readLocal, removeLocal, removeLocalLives, writeLocal } from '@/base/storage';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { deleteIndexedDbQuietly, deleteSdkDatabases } from '@/diagnostics/localDbCleanup';
import { UNSENT_FILES_DATABASE } from '@/im/sdkConfig';

/**
 * What this browser has kept of somebody who is no longer signed in. Who signs out leaves nothing. When a session merely
 * expired, all waits for the same person; when it was ended from outside, only the texts that were not sent do.
 */
const EXPIRED_USER_KEY = 'vrel_expired_user';
const UNSENT_USER_KEY = 'vrel_unsent_user';

let clearing: Promise<unknown> = Promise.resolve();

function clearChats(): void {
  removeLocalLives('chats');
  if (!readLocal(UNSENT_USER_KEY)) removeLocalLives('unsent');
  const deleting = deleteSdkDatabases().then(
    (count) => void (count > 0 && diagLog(`former chats: ${count} database(s) deleted`)),
    (error) => diagLog(`former chats: not deleted - ${describeError(error)}`, 'warn'),
  );
  clearing = Promise.all([deleting, deleteIndexedDbQuietly(UNSENT_FILES_DATABASE)]);
}

/** Says what waits for this person. */
export function keepForReturn(userID: string, what: 'chats' | 'unsent' | 'nothing'): void {
  writeLocal(EXPIRED_USER_KEY, what === 'chats' ? userID : '');
  writeLocal(UNSENT_USER_KEY, what === 'nothing' ? '' : userID);
}

/** Whether they wait for somebody. */
export const areChatsKept = () => Boolean(readLocal(EXPIRED_USER_KEY));

/** The app has started and nobody is signed in. */
export function clearFormerChats(): void {
  if (!areChatsKept()) clearChats();
}

/** Somebody has signed in. */
export function takeOverChats(userID: string): void {
  const former = readLocal(UNSENT_USER_KEY) || readLocal(EXPIRED_USER_KEY);
  removeLocal(UNSENT_USER_KEY);
  removeLocal(EXPIRED_USER_KEY);
  if (former && former !== userID) clearChats();
}

/** New messages are stored after this, or they would go with the old ones. */
export const formerChatsCleared = () => clearing;
