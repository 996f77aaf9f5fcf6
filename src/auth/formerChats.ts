import { readLocal, removeLocal, removeLocalLives, writeLocal } from '@/base/storage';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { deleteSdkDatabases } from '@/diagnostics/localDbCleanup';

/**
 * The messages that this browser has kept of somebody who is no longer signed in. They go, unless his session merely
 * expired: then the texts that he has not sent wait for him there.
 */
const EXPIRED_USER_KEY = 'vrel_expired_user';

let clearing: Promise<void> = Promise.resolve();

function clearChats(): void {
  removeLocalLives('chats', 'unsent');
  clearing = deleteSdkDatabases().then(
    (count) => void (count > 0 && diagLog(`former chats: ${count} database(s) deleted`)),
    (error) => diagLog(`former chats: not deleted - ${describeError(error)}`, 'warn'),
  );
}

/** '' = nobody's. */
export const keepChatsOfExpired = (userID: string) => void writeLocal(EXPIRED_USER_KEY, userID);

/** Whether they wait for somebody. */
export const areChatsKept = () => Boolean(readLocal(EXPIRED_USER_KEY));

/** The app has started and nobody is signed in. */
export function clearFormerChats(): void {
  if (!areChatsKept()) clearChats();
}

/** Somebody has signed in. */
export function takeOverChats(userID: string): void {
  const expired = readLocal(EXPIRED_USER_KEY);
  removeLocal(EXPIRED_USER_KEY);
  if (expired && expired !== userID) clearChats();
}

/** New messages are stored after this, or they would go with the old ones. */
export const formerChatsCleared = () => clearing;
