import { useCallback, useEffect, useMemo, useState } from 'react';
import { useRetryOnReconnect } from '@/base/useRetryOnReconnect';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { IMSDK } from '@/im/imsdk';
import type { ImGroupMember } from '@/im/types';
import { loadPhaseOf } from './contactViews';
import { type GroupView, useGroupView } from './entityViews';
import { useOwnMember, useSelfGroupRole } from './selfGroupRole';
import { useConnectionStore } from './useConnectionStore';
import { type LoadState, useContactStore } from './useContactStore';
import { cacheGroup } from './useEntityStore';
import {
  type GroupMemberList,
  loadGroupMembers,
  loadMoreGroupMembers,
  useGroupMembersStore,
} from './useGroupMembersStore';

const NO_MEMBERS: ImGroupMember[] = [];
const CARD_MEMBERS = 10;

export function useGroupMembers(groupID: string): {
  phase: LoadState;
  items: ImGroupMember[];
  hasMore: boolean;
  loadMore(): Promise<void>;
  reload(): Promise<void>;
} {
  const entry = useGroupMembersStore((state) => state.byGroup[groupID]);
  const settled = useConnectionStore((state) => state.firstSyncSettled);
  const mustLoad = !entry || (settled && entry.loadState === 'error');
  useEffect(() => {
    if (mustLoad) void loadGroupMembers(groupID, { silent: true });
  }, [groupID, mustLoad]);
  const { items = NO_MEMBERS, loadState = 'loading', hasMore = false } = entry ?? {};
  return {
    phase: loadPhaseOf({ loadState, count: items.length, settled }),
    items,
    hasMore,
    loadMore: useCallback(() => loadMoreGroupMembers(groupID), [groupID]),
    reload: useCallback(() => loadGroupMembers(groupID), [groupID]),
  };
}

interface GroupCard {
  group: GroupView | undefined;
  /** the first ones; null while there are none */
  members: ImGroupMember[] | null;
}

export function useGroupCard(groupID: string): GroupCard {
  const group = useGroupView(groupID);
  const entry = useGroupMembersStore((state) => state.byGroup[groupID]);
  const isMissing = entry === undefined;
  useEffect(() => {
    if (isMissing) void loadGroupMembers(groupID, { silent: true });
  }, [groupID, isMissing]);
  useRetryOnReconnect(entry?.loadState === 'error', () => loadGroupMembers(groupID, { silent: true }));
  const items = entry?.items ?? NO_MEMBERS;
  const members = useMemo(() => (items.length > 0 ? items.slice(0, CARD_MEMBERS) : null), [items]);
  return { group, members };
}

async function refreshGroupCard(groupID: string): Promise<void> {
  const [group] = (await IMSDK.getSpecifiedGroupsInfo([groupID])).data;
  if (!group) throw new Error(`group not found: ${groupID}`);
  useContactStore.getState().updateGroup(group);
  cacheGroup(group);
}

export function useGroupProfile(groupID: string): GroupCard & {
  phase: LoadState;
  /** undefined while it cannot be told */
  joined: boolean | undefined;
  retry(): void;
} {
  const card = useGroupCard(groupID);
  const role = useSelfGroupRole(groupID);
  const [attempt, setAttempt] = useState(0);
  const [fetched, setFetched] = useState<{ groupID: string; phase: LoadState }>({ groupID, phase: 'loading' });
  const retry = useCallback(() => setAttempt((count) => count + 1), []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: every attempt fetches anew
  useEffect(() => {
    let isCurrent = true;
    /** What was shown once is not taken away by a later failure. */
    const settle = (phase: LoadState) =>
      setFetched((last) => (last.groupID === groupID && last.phase === 'ready' ? last : { groupID, phase }));
    settle('loading');
    refreshGroupCard(groupID).then(
      () => isCurrent && settle('ready'),
      (error) => {
        diagLog(`group card fetch failed: ${describeError(error)}`, 'warn');
        if (isCurrent) settle('error');
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [groupID, attempt]);

  const phase = fetched.groupID === groupID ? fetched.phase : 'loading';
  useRetryOnReconnect(phase === 'error', retry);
  const isListed = card.group?.joined === true;
  const joined = isListed || (role === 'unknown' ? undefined : role !== 'left');
  return { ...card, phase, joined, retry };
}

interface LockedMemberIds {
  ids: ReadonlySet<string>;
  /** "degraded": some members may be missing */
  status: 'ready' | 'loading' | 'degraded';
  pages: number;
  complete: boolean;
}

const LOCKED_PAGE = 500;
const LOCKED_MAX = 2000;

/** How many members the group has, as far as it is known; undefined when nothing tells it. */
function expectedMemberCount(
  known: number,
  entry: GroupMemberList | undefined,
  memberCount: number | undefined,
): number | undefined {
  if (entry?.loadState !== 'ready' || known < entry.items.length) return memberCount;
  return entry.hasMore ? Math.max(memberCount ?? 0, known + 1) : known;
}

async function loadLockedIds(groupID: string, known: readonly string[], expected: number): Promise<LockedMemberIds> {
  const ids = new Set(known);
  let pages = 0;
  let offset = 0;
  try {
    while (ids.size < LOCKED_MAX) {
      const { data } = await IMSDK.getGroupMemberList({ groupID, filter: 0, offset, count: LOCKED_PAGE });
      pages += 1;
      offset += data.length;
      for (const { userID } of data) ids.add(userID);
      if (data.length < LOCKED_PAGE || (expected > 0 && ids.size >= expected)) {
        return { ids, status: 'ready', pages, complete: true };
      }
    }
  } catch (error) {
    diagLog(`add-member locked ids load failed: ${describeError(error)}`, 'warn');
  }
  return { ids, status: 'degraded', pages, complete: false };
}

/** Who cannot be picked when members are added, because they belong to the group already. */
export function useAddMemberLockedIds(groupID: string | undefined, memberIDs: readonly string[]): LockedMemberIds {
  const key = memberIDs.filter(Boolean).join(',');
  const known = useMemo(() => (key ? key.split(',') : []), [key]);
  const scope = `${groupID}|${key}`;
  const [loaded, setLoaded] = useState<{ scope: string; result: LockedMemberIds } | null>(null);

  useEffect(() => {
    if (!groupID) return;
    let isCurrent = true;
    const group = useContactStore.getState().groupList.find((item) => item.groupID === groupID);
    const entry = useGroupMembersStore.getState().byGroup[groupID];
    const expected = expectedMemberCount(known.length, entry, group?.memberCount) ?? 0;
    const finish = (result: LockedMemberIds) => {
      if (isCurrent) setLoaded({ scope, result });
    };
    if (expected > 0 && known.length >= expected) {
      finish({ ids: new Set(known), status: 'ready', pages: 0, complete: true });
    } else {
      void loadLockedIds(groupID, known, expected).then(finish);
    }
    return () => {
      isCurrent = false;
    };
  }, [groupID, known, scope]);

  return useMemo(() => {
    if (groupID && loaded?.scope === scope) return loaded.result;
    const isDone = !groupID;
    return { ids: new Set(known), status: isDone ? 'ready' : 'loading', pages: 0, complete: isDone };
  }, [groupID, known, scope, loaded]);
}

/** The name that the user has chosen in the group; not `ready` until it is known. */
export function useMyGroupNickname(groupID: string): { ready: boolean; nickname: string } {
  const member = useOwnMember(groupID);
  return { ready: member !== undefined, nickname: member?.nickname ?? '' };
}
