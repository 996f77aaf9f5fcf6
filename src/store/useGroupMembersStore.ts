import { create } from 'zustand';
import { createSingleFlight } from '@/base/singleFlight';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { containsWords } from '@/format/searchFold';
import { IMSDK } from '@/im/imsdk';
import { type ImGroupMember, ROLE_LEVEL } from '@/im/types';
import { updateGroupMemberName } from './groupMemberNames';
import { keepUnchanged } from './keepUnchanged';
import { onSynced } from './useConnectionStore';
import { type LoadState, useContactStore } from './useContactStore';
import { useMembershipStore } from './useMembershipStore';

export interface GroupMemberList {
  /** owner, admins, then the others, each by the time they joined */
  items: ImGroupMember[];
  loadState: LoadState;
  hasMore: boolean;
  /** how many members the pages have given so far */
  rawOffset: number;
}

const ALL_MEMBERS = 0;
const OWNER_AND_ADMINS = 5;
const MEMBER_PAGE = 100;
/** of managers, IDs and what a search finds: all at once in most groups */
const LONG_PAGE = 1000;

export const useGroupMembersStore = create<{ byGroup: Record<string, GroupMemberList> }>()(() => ({ byGroup: {} }));

const readOnce = createSingleFlight();
const loads = new Map<string, number>();

const sortMembers = (members: readonly ImGroupMember[]): ImGroupMember[] =>
  [...members].sort((a, b) => b.roleLevel - a.roleLevel || (a.joinTime ?? 0) - (b.joinTime ?? 0));

const mergeMembers = (list: readonly ImGroupMember[], more: readonly ImGroupMember[]): ImGroupMember[] => [
  ...new Map([...list, ...more].map((member) => [member.userID, member])).values(),
];

const entryOf = (groupID: string): GroupMemberList | undefined => useGroupMembersStore.getState().byGroup[groupID];

const putEntry = (groupID: string, entry: GroupMemberList) =>
  useGroupMembersStore.setState(({ byGroup }) => ({ byGroup: { ...byGroup, [groupID]: entry } }));

const readMembers = async (groupID: string, filter: number, offset: number, count: number) =>
  (await IMSDK.getGroupMemberList({ groupID, filter, offset, count })).data;

export async function loadGroupMembers(groupID: string, { silent = false } = {}): Promise<void> {
  if (!groupID) return;
  const load = (loads.get(groupID) ?? 0) + 1;
  loads.set(groupID, load);
  if (!entryOf(groupID)) putEntry(groupID, { items: [], loadState: 'loading', hasMore: false, rawOffset: 0 });
  // whoever has scrolled further keeps all that they have seen
  const count = Math.max(MEMBER_PAGE, entryOf(groupID)?.rawOffset ?? 0);
  try {
    const [managers, page] = await Promise.all([
      readMembers(groupID, OWNER_AND_ADMINS, 0, LONG_PAGE),
      readMembers(groupID, ALL_MEMBERS, 0, count),
    ]);
    if (loads.get(groupID) !== load) return;
    putEntry(groupID, {
      items: keepUnchanged(
        entryOf(groupID)?.items ?? [],
        sortMembers(mergeMembers(managers, page)),
        ({ userID }) => userID,
      ),
      loadState: 'ready',
      hasMore: page.length >= count,
      rawOffset: page.length,
    });
  } catch (error) {
    diagLog(`group members load failed: ${describeError(error)}`, 'warn');
    if (loads.get(groupID) !== load || (entryOf(groupID)?.items.length ?? 0) > 0) return;
    putEntry(groupID, { items: [], loadState: 'error', hasMore: false, rawOffset: 0 });
    if (!silent) throw error;
  }
}

export const loadMoreGroupMembers = (groupID: string): Promise<void> =>
  readOnce(groupID, async () => {
    const entry = entryOf(groupID);
    if (!entry?.hasMore) return;
    const load = loads.get(groupID);
    const page = await readMembers(groupID, ALL_MEMBERS, entry.rawOffset, MEMBER_PAGE);
    if (loads.get(groupID) !== load) return;
    putEntry(groupID, {
      items: sortMembers(mergeMembers(entryOf(groupID)?.items ?? [], page)),
      loadState: 'ready',
      hasMore: page.length >= MEMBER_PAGE,
      rawOffset: entry.rawOffset + page.length,
    });
  });

export async function reloadMembersIfLoaded(groupID: string): Promise<void> {
  if (entryOf(groupID)) await loadGroupMembers(groupID, { silent: true });
}

onSynced(() => {
  for (const groupID of Object.keys(useGroupMembersStore.getState().byGroup)) void reloadMembersIfLoaded(groupID);
});

/** What a member has seen of the list is not what is shown to whoever has left. */
useMembershipStore.subscribe(({ memberships }, before) => {
  for (const groupID of Object.keys(useGroupMembersStore.getState().byGroup)) {
    if (memberships[groupID] !== 'left' || typeof before.memberships[groupID] !== 'object') continue;
    loads.set(groupID, (loads.get(groupID) ?? 0) + 1);
    useGroupMembersStore.setState(({ byGroup: { [groupID]: _, ...byGroup } }) => ({ byGroup }));
  }
});

/** A member's name, picture or role has changed. */
export function patchLoadedMember(member: ImGroupMember): void {
  updateGroupMemberName(member);
  const entry = entryOf(member.groupID);
  if (!entry) return;
  // Owner and admins are listed however few pages have been read: also whoever has just become one.
  const isListed = member.roleLevel > ROLE_LEVEL.member || entry.items.some(({ userID }) => userID === member.userID);
  if (!isListed) return;
  putEntry(member.groupID, { ...entry, items: sortMembers(mergeMembers(entry.items, [member])) });
}

/** The members whom the user calls like this; only this device knows. */
async function membersByRemark(groupID: string, keyword: string): Promise<ImGroupMember[]> {
  const userIDList = useContactStore
    .getState()
    .friendList.filter(({ remark }) => remark && containsWords(remark, keyword))
    .map(({ userID }) => userID);
  if (userIDList.length === 0) return [];
  return (await IMSDK.getSpecifiedGroupMembersInfo({ groupID, userIDList })).data;
}

export async function searchGroupMembersByKeyword(groupID: string, keyword: string): Promise<ImGroupMember[]> {
  const trimmed = keyword.trim();
  if (!trimmed) return [];
  const found: ImGroupMember[] = [];
  for (let hasMore = true; hasMore; ) {
    const { data } = await IMSDK.searchGroupMembers({
      groupID,
      keywordList: [trimmed],
      isSearchUserID: true,
      isSearchMemberNickname: true,
      offset: found.length,
      count: LONG_PAGE,
    });
    found.push(...data);
    hasMore = data.length >= LONG_PAGE;
  }
  return sortMembers(mergeMembers(found, await membersByRemark(groupID, trimmed)));
}

export async function fetchAllGroupMembers(groupID: string): Promise<ImGroupMember[]> {
  const members: ImGroupMember[] = [];
  for (;;) {
    const page = await readMembers(groupID, ALL_MEMBERS, members.length, LONG_PAGE);
    members.push(...page);
    if (page.length < LONG_PAGE) return members;
  }
}
