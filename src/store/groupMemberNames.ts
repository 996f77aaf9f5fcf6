import { create } from 'zustand';
import { diagLog } from '@/diagnostics/diagLog';
import { IMSDK } from '@/im/imsdk';
import type { ImGroupMember } from '@/im/types';
import { createAsker } from './batchFetcher';
import { onSynced } from './useConnectionStore';

/** What a member is called and looks like in one group; both '' for who has no name there. */
interface GroupMemberName {
  name: string;
  face: string;
  at: number;
}

const CAPACITY = 2000;
const BATCH_WINDOW_MS = 200;
const NO_NAME_HOLDS_MS = 5 * 60_000;
const MAX_ATTEMPTS = 5;
const LEFT_ALONE_MS = 10 * 60_000;

const keyOf = (groupID: string, userID: string) => `${groupID} ${userID}`;

/** Least recently used first. */
const names = new Map<string, GroupMemberName>();
/** Groups that did not answer, until when nobody asks for them. */
const leftAlone = new Map<string, number>();
/** One for each group, so that those that don't answer hold up no others. */
const askers = new Map<string, (userIDs: readonly string[]) => void>();

/** Screens that show these names draw again when the number changes. */
export const useGroupMemberNamesVersion = create<{ version: number }>()(() => ({ version: 0 }));

function keep(groupID: string, userIDs: readonly string[], members: readonly ImGroupMember[]): void {
  const byID = new Map(members.map((member) => [member.userID, member]));
  const at = Date.now();
  for (const userID of userIDs) {
    const key = keyOf(groupID, userID);
    const { nickname: name = '', faceURL: face = '' } = byID.get(userID) ?? {};
    names.delete(key);
    names.set(key, { name, face, at });
  }
  for (const key of names.keys()) {
    if (names.size <= CAPACITY) break;
    names.delete(key);
  }
  useGroupMemberNamesVersion.setState(({ version }) => ({ version: version + 1 }));
}

function askerOf(groupID: string): (userIDs: readonly string[]) => void {
  const known = askers.get(groupID);
  if (known) return known;
  const asker = createAsker({
    name: `GroupMemberNames ${groupID}`,
    batchWindowMs: BATCH_WINDOW_MS,
    maxAttempts: MAX_ATTEMPTS,
    log: (line) => diagLog(line, 'warn'),
    fetch: async (userIDList) =>
      keep(groupID, userIDList, (await IMSDK.getSpecifiedGroupMembersInfo({ groupID, userIDList })).data ?? []),
    onGiveUp: () => leftAlone.set(groupID, Date.now() + LEFT_ALONE_MS),
  });
  askers.set(groupID, asker);
  return asker;
}

export function getGroupMemberName(groupID: string, userID: string): GroupMemberName | undefined {
  const key = keyOf(groupID, userID);
  const held = names.get(key);
  if (!held || (!held.name && !held.face && Date.now() - held.at >= NO_NAME_HOLDS_MS)) return undefined;
  names.delete(key);
  names.set(key, held);
  return held;
}

export function ensureGroupMemberName(groupID: string, userID: string): void {
  if (!groupID || !userID || getGroupMemberName(groupID, userID)) return;
  if ((leftAlone.get(groupID) ?? 0) <= Date.now()) askerOf(groupID)([userID]);
}

/** Asks for the names anew of which no changes were heard: those in this group, or all. */
export function refreshGroupMemberNames(missedIn?: string): void {
  for (const key of names.keys()) {
    const [groupID = '', userID = ''] = key.split(' ');
    if (missedIn === undefined || groupID === missedIn) askerOf(groupID)([userID]);
  }
}

onSynced(() => {
  leftAlone.clear();
  refreshGroupMemberNames();
});

/** Takes over a member's record that came by itself, for a name that screens already show. */
export function updateGroupMemberName(member: ImGroupMember): void {
  if (names.has(keyOf(member.groupID, member.userID))) keep(member.groupID, [member.userID], [member]);
}
