import { readLocal, removeLocal, removeLocalStarting, writeLocal } from '@/base/storage';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { deleteIndexedDbQuietly, deleteSdkDatabases } from '@/diagnostics/localDbCleanup';
import {
  BUILT_MEDIA_PREFIX,
  GROUP_NAMES_PREFIX,
  OPEN_PAYMENTS_DATABASE,
  OPEN_PAYMENTS_KEY,
  PACKET_STATES_PREFIX,
  TRANSFERS_PREFIX,
  UNREAD_MARKS_PREFIX,
  UNSTORED_TEXTS_PREFIX,
} from '@/store/ownerStorage';

/**
 * The messages that this browser has kept of somebody who is no longer signed in. They go, unless his session merely
 * expired: then the texts that he has not sent, and the payments without an answer, wait for him there.
 */
const EXPIRED_USER_KEY = 'vrel_expired_user';

/** Beside the databases: what the servers tell again, marks, and what was sent a moment before the end. */
const PREFIXES = [
  GROUP_NAMES_PREFIX,
  PACKET_STATES_PREFIX,
  TRANSFERS_PREFIX,
  UNREAD_MARKS_PREFIX,
  UNSTORED_TEXTS_PREFIX,
  BUILT_MEDIA_PREFIX,
  OPEN_PAYMENTS_KEY,
];

let clearing: Promise<void> = Promise.resolve();

function clearChats(): void {
  removeLocalStarting(...PREFIXES);
  void deleteIndexedDbQuietly(OPEN_PAYMENTS_DATABASE);
  clearing = deleteSdkDatabases().then(
    (count) => void (count > 0 && diagLog(`former chats: ${count} database(s) deleted`)),
    (error) => diagLog(`former chats: not deleted - ${describeError(error)}`, 'warn'),
  );
}

/** '' = nobody's. */
export const keepChatsOfExpired = (userID: string) => void writeLocal(EXPIRED_USER_KEY, userID);

/** The app has started and nobody is signed in. */
export function clearFormerChats(): void {
  if (!readLocal(EXPIRED_USER_KEY)) clearChats();
}

/** Somebody has signed in. */
export function takeOverChats(userID: string): void {
  const expired = readLocal(EXPIRED_USER_KEY);
  removeLocal(EXPIRED_USER_KEY);
  if (expired && expired !== userID) clearChats();
}

/** New messages are stored after this, or they would go with the old ones. */
export const formerChatsCleared = () => clearing;
