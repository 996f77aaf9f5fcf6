import { readLocal, removeLocal, removeLocalLives, writeLocal } from '@/base/storage';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { deleteIndexedDbQuietly, deleteSdkDatabases } from '@/diagnostics/localDbCleanup';
import { UNSENT_FILES_DATABASE } from '@/im/sdkConfig';

/** What this browser keeps for the return of somebody who is no longer signed in; `unsent`: texts that were not sent. */
export type KeptForReturn = 'chats' | 'unsent' | 'nothing';

/** What waits, and for whom, in one entry. */
const FORMER_USER_KEY = 'vrel.formerUser';
/** The app wrote two entries before: those whose session ended then may still come back. */
const EARLIER_KEYS = { chats: 'vrel_expired_user', unsent: 'vrel_unsent_user' } as const;

function readFormer(): { kept: KeptForReturn; userID: string } {
  const [kept, userID = ''] = readLocal(FORMER_USER_KEY)?.split(' ') ?? [];
  if (kept === 'chats' || kept === 'unsent') return { kept, userID };
  for (const earlier of ['chats', 'unsent'] as const) {
    const formerID = readLocal(EARLIER_KEYS[earlier]);
    if (formerID) return { kept: earlier, userID: formerID };
  }
  return { kept: 'nothing', userID: '' };
}

function forgetFormer(): void {
  for (const key of [FORMER_USER_KEY, ...Object.values(EARLIER_KEYS)] as const) removeLocal(key);
}

/** Says what waits for this person. */
export function keepForReturn(userID: string, kept: KeptForReturn): void {
  // First: full storage must not leave more than this waiting.
  forgetFormer();
  if (kept !== 'nothing' && userID) writeLocal(FORMER_USER_KEY, `${kept} ${userID}`);
}

/** Whether they wait for somebody. */
export const areChatsKept = () => readFormer().kept === 'chats';

let clearing: Promise<unknown> = Promise.resolve();

function clearChats(): void {
  removeLocalLives('chats');
  const deleting = deleteSdkDatabases().then(
    (count) => void (count > 0 && diagLog(`former chats: ${count} database(s) deleted`)),
    (error) => diagLog(`former chats: not deleted - ${describeError(error)}`, 'warn'),
  );
  clearing = Promise.all([deleting, deleteIndexedDbQuietly(UNSENT_FILES_DATABASE)]);
}

/** The app has started and nobody is signed in. */
export function clearFormerChats(): void {
  const { kept } = readFormer();
  if (kept !== 'chats') clearChats();
  if (kept === 'nothing') removeLocalLives('unsent');
}

/** Somebody has signed in. */
export function takeOverChats(userID: string): void {
  const former = readFormer();
  forgetFormer();
  if (former.kept === 'nothing' || former.userID === userID) return;
  clearChats();
  removeLocalLives('unsent');
}

/** New messages are stored after this, or they would go with the old ones. */
export const formerChatsCleared = () => clearing;
