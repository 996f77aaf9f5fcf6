import { raceWithDefault } from '@/base/timers';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { fetchAllGroupMembers } from '@/store/useGroupMembersStore';
import { selfUserID } from '@/store/useUserStore';
import type { Mention } from './draftContext';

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

/** Those whom a text calls although nobody has picked them here: it was begun on another device. */
export async function membersCalledIn(text: string, groupID: string, picked: readonly Mention[]): Promise<Mention[]> {
  const calls = openCalls(text, picked);
  if (calls.length === 0) return [];
  try {
    const members = await raceWithDefault(fetchAllGroupMembers(groupID), READ_WITHIN_MS, []);
    const others = members.filter(({ userID }) => userID !== selfUserID());
    return membersNamed(
      calls,
      others.map(({ userID, nickname }) => ({ userID, name: nickname })),
    );
  } catch (error) {
    diagLog(`messages: members not read for a mention ${describeError(error)}`, 'warn');
    return [];
  }
}
