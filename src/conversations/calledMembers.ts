import { raceWithDefault } from '@/base/timers';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { groupRoleFlags } from '@/store/capabilities';
import { fetchAllGroupMembers } from '@/store/useGroupMembersStore';
import { readOwnMember } from '@/store/useMembershipStore';
import { selfUserID } from '@/store/useUserStore';
import type { Mention } from './draftContext';

/** Calls the whole group, in place of a member's ID. */
export const EVERYONE_ID = 'AtAllTag';
/** The other device may show another language. */
const EVERYONE: readonly Mention[] = ['Everyone', '所有人'].map((name) => ({ userID: EVERYONE_ID, name }));

/** A text does not wait longer to be sent. */
const READ_WITHIN_MS = 1000;
/** What may stand before the "@" of an e-mail address. */
const IN_ADDRESS = /[\w.%+-]/;
const GOES_ON = /^[\p{L}\p{N}_]/u;

/** What follows each "@" that may call somebody who was not picked. */
function openCalls(text: string, picked: readonly Mention[]): string[] {
  const calls: string[] = [];
  for (let at = text.indexOf('@'); at >= 0; at = text.indexOf('@', at + 1)) {
    const rest = text.slice(at + 1);
    if (IN_ADDRESS.test(text[at - 1] ?? '') || picked.some(({ name }) => name && rest.startsWith(name))) continue;
    calls.push(rest);
  }
  return calls;
}

/** The longest name that stands whole at the beginning of a text counts, if it is that of one member only. */
export function membersNamed(calls: readonly string[], members: readonly Mention[]): Mention[] {
  return calls.flatMap((rest) => {
    const named = members.filter(({ name }) => name && rest.startsWith(name) && !GOES_ON.test(rest.slice(name.length)));
    const length = Math.max(...named.map(({ name }) => name.length));
    const longest = named.filter(({ name }) => name.length === length);
    return longest.length === 1 ? longest : [];
  });
}

async function callableMembers(groupID: string): Promise<Mention[]> {
  const members = await fetchAllGroupMembers(groupID);
  const others = members.filter(({ userID }) => userID !== selfUserID());
  return others.map(({ userID, nickname }) => ({ userID, name: nickname }));
}

/** Only owner and admins can call everybody. */
const callableEveryone = async (groupID: string): Promise<readonly Mention[]> =>
  groupRoleFlags((await readOwnMember(groupID))?.roleLevel).groupManager ? EVERYONE : [];

/** Those whom a text calls although nobody has picked them here: it was begun on another device. */
export async function membersCalledIn(text: string, groupID: string, picked: readonly Mention[]): Promise<Mention[]> {
  const calls = openCalls(text, picked);
  if (calls.length === 0) return [];
  try {
    const named = await Promise.all(
      [callableEveryone, callableMembers].map((read) => raceWithDefault(read(groupID), READ_WITHIN_MS, [])),
    );
    return membersNamed(calls, named.flat());
  } catch (error) {
    diagLog(`messages: members not read for a mention ${describeError(error)}`, 'warn');
    return [];
  }
}
