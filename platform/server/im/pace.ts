import type { Budget } from '@platform/server/http/budgets';
import type { RequestName } from '@platform/wire';
import { HOUR_MS } from '@/base/durations';
import { CODE } from './codes';
import type { Im } from './im';

/** More than the app asks for when it starts with thousands of chats. */
const USUAL_BUDGET: Budget = [[1000, 10_000, CODE.tooFrequent]];
/** These reach other people, many of them with a line in everybody's chat. */
const CONTACT_BUDGET: Budget = [[60, 60_000, CODE.tooFrequent]];
const CONTACTING = new Set<RequestName>([
  'addFriend',
  'createGroup',
  'joinGroup',
  'quitGroup',
  'inviteUserToGroup',
  'kickGroupMember',
  'setGroupInfo',
  'setGroupMemberInfo',
  'changeGroupMute',
  'changeGroupMemberMute',
  'transferGroupOwner',
]);
/** Nobody has to refuse the same person, or leave his groups, without end. */
const PAIR_BUDGET: Budget = [[20, HOUR_MS, CODE.tooFrequent]];

/**
 * What is not refused but waits: a message that was written has to arrive, and a chat has to open. Nobody has
 * to wait so long that he gives up.
 */
const WAITING = new Set<RequestName>(['sendMessage', 'history']);
const PER_SECOND = 30;

/**
 * All others tell by their answer whether a person or a group exists. What is said and read among friends goes on,
 * whatever IDs somebody has slipped into a message: only where these lead to strangers they are told apart.
 */
const NAME_NOBODY = new Set<RequestName>([
  'sync',
  'setAppBackgroundStatus',
  'sendMessage',
  'history',
  'markConversationMessageAsRead',
  'changeInputStates',
  'setConversation',
  'clearConversationAndDeleteAllMsg',
  'deleteConversationAndDeleteAllMsg',
]);
const NAMES_NOTHING: number[] = [CODE.noReceiver, CODE.noGroup, CODE.noSuchUser];

/** 0 when the request may run now, or the milliseconds until it should be tried again. Refuses what does not wait. */
export function waitOf(im: Im, userID: string, name: RequestName): number {
  const pause = im.budgets.pauseOf(userID);
  if (pause > 0) return pause;
  if (!NAME_NOBODY.has(name)) im.budgets.requireKnowing(userID);
  const key = `im ${name} ${userID}`;
  if (WAITING.has(name)) return im.budgets.waitFor(key, PER_SECOND, 1000);
  im.budgets.spend(key, CONTACTING.has(name) ? CONTACT_BUDGET : USUAL_BUDGET);
  return 0;
}

/** Before somebody asks something of another person or a group, or brings a person into a group. */
export const spendOnOne = (im: Im, userID: string, what: string, targetID: string) =>
  im.budgets.spend(`${what} ${userID} ${targetID}`, PAIR_BUDGET);

/** A refusal can tell as much as an answer. */
export function noteRefusal(im: Im, userID: string, errCode: number): void {
  if (NAMES_NOTHING.includes(errCode)) im.budgets.noteUnknown(userID, 1);
}
