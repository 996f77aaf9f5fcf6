import type { Budget } from '@platform/server/http/budgets';
import type { RequestName } from '@platform/wire';
import type { Caller } from './caller';
import { CODE } from './codes';
import type { Im } from './im';

/** More than the app asks for when it starts with thousands of chats. */
const USUAL_BUDGET: Budget = [[1000, 10_000, CODE.tooFrequent]];
/** These reach other people. */
const CONTACT_BUDGET: Budget = [[60, 60_000, CODE.tooFrequent]];
const CONTACTING = new Set<RequestName>(['addFriend', 'createGroup', 'joinGroup', 'inviteUserToGroup']);
/** IDs that name nothing: an app has a few of them, somebody who tries all numbers has nothing else. */
const UNKNOWN_IDS: Budget = [[100, 60_000, CODE.tooFrequent]];

/**
 * What is not refused but waits: a message that was written has to arrive, and a chat has to open. Nobody has
 * to wait so long that he gives up.
 */
const WAITING = new Set<RequestName>(['sendMessage', 'history']);
const PER_SECOND = 30;

/** 0 when the request may run now, or the milliseconds until it should be tried again. Refuses what does not wait. */
export function waitOf(im: Im, userID: string, name: RequestName): number {
  const key = `im ${name} ${userID}`;
  if (WAITING.has(name)) return im.budgets.waitFor(key, PER_SECOND, 1000);
  im.budgets.spend(key, CONTACTING.has(name) ? CONTACT_BUDGET : USUAL_BUDGET);
  return 0;
}

/** Group IDs have ten digits: unchecked, one connection could find all groups in a day. */
export function countUnknown(im: Im, caller: Pick<Caller, 'userID'>, asked: number, found: number): void {
  if (found < asked) im.budgets.spend(`im unknown ${caller.userID}`, UNKNOWN_IDS, asked - found);
}
