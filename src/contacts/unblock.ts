/*
 * Wraps unblockUser for callers that don't handle errors: a failure is handed to
 * showRelationFailure instead of being thrown on.
 */
import { RELATION_ACTION_FALLBACK_KEYS } from '@/store/groupErrors';
import { showRelationFailure } from './relationFailure';
import { unblockUser } from './relationOps';

/** For a button: a failure is told. */
export async function unblock(userID: string): Promise<void> {
  try {
    await unblockUser(userID);
  } catch (error) {
    showRelationFailure('unblocking', error, { fallback: RELATION_ACTION_FALLBACK_KEYS.unblock });
  }
}
