import { useEffect, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { isDeletedUser, OFFICIAL_ACCOUNT_ID } from '@/format/names';
import { IMSDK } from '@/im/imsdk';
import type { ImFriendApplication } from '@/im/types';
import { usePageContext } from '@/mobile/shell/frame/pageContext';
import { friendApplicationKey, markApplicationsRead } from '@/store/applicationReads';
import {
  canRequestFriendFromGroup,
  loadPhaseOf,
  mergeApplicationsByTime,
  type RelationKind,
  relationKind,
  toContactEntries,
  useIsBlocked,
} from '@/store/contactViews';
import { displayNameOf, useKnowing } from '@/store/displayNames';
import { useGroupView, useUserView } from '@/store/entityViews';
import { useConnectionStore } from '@/store/useConnectionStore';
import { type LoadState, useContactStore } from '@/store/useContactStore';
import { usePeopleStore } from '@/store/usePeopleStore';
import { useSelfUserID } from '@/store/useUserStore';
import { reloadFriendApplicationsSilently } from './relationOps';

const useFirstSyncSettled = () => useConnectionStore(({ firstSyncSettled }) => firstSyncSettled);

/** Reads the block list anew for every view that needs it; true once it is known. */
export function useBlackListReady(): boolean {
  const settled = useFirstSyncSettled();
  const loadState = useContactStore((state) => state.blackListLoadState);
  useEffect(() => {
    if (settled) void useContactStore.getState().getBlackListByReq();
  }, [settled]);
  return settled && loadState === 'ready';
}

interface FormerFriend {
  userID: string;
  /** null for a blocked stranger */
  remark: string | null;
}

interface FormerFriendQuery {
  userID: string;
  /** while the user is a friend, '' for none */
  friendRemark: string | undefined;
  isBlockedStranger: boolean;
}

/** The friend list leaves out the blocked: whether one of them is a friend is asked for apart. */
function useFormerFriend({ userID, friendRemark, isBlockedStranger }: FormerFriendQuery): FormerFriend | undefined {
  const { active } = usePageContext();
  const [found, setFound] = useState<FormerFriend>();
  useEffect(() => {
    // Known from before the block, until the answer comes.
    if (!isBlockedStranger) setFound(friendRemark === undefined ? undefined : { userID, remark: friendRemark });
    // Asked again whenever the page comes back: the remark may have been changed meanwhile.
    if (!isBlockedStranger || !active) return;
    let isCurrent = true;
    const remember = (remark: string | null) => isCurrent && setFound({ userID, remark });
    IMSDK.getSpecifiedFriendsInfo({ friendUserIDList: [userID], filterBlack: false }).then(
      ({ data }) => remember(data[0] ? data[0].remark || '' : null),
      (error: unknown) => {
        diagLog(`blocked friend lookup failed: ${describeError(error)}`, 'warn');
        remember(null);
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [userID, friendRemark, isBlockedStranger, active]);
  return isBlockedStranger && found?.userID === userID ? found : undefined;
}

interface Relation {
  kind: RelationKind;
  blocked: boolean;
  /** of a blocked friend; that of any other friend comes with the user's view */
  remark?: string;
  deleted: boolean;
  /** a friend request may be sent from here */
  canAddFriend: boolean;
  /** false while it is still being found out what the user is */
  known: boolean;
}

/** What the user is to the signed-in one, in a group when its ID is given. */
export function useRelation(userID: string, { groupID }: { groupID?: string } = {}): Relation {
  const view = useUserView(userID);
  const group = useGroupView(groupID);
  const selfID = useSelfUserID();
  const blocked = useIsBlocked(userID);
  useBlackListReady();
  const baseKind = relationKind({
    selfID,
    userID,
    officialID: OFFICIAL_ACCOUNT_ID,
    isFriend: view?.isFriend ?? false,
  });
  const isBlockedStranger = blocked && baseKind === 'stranger';
  const friendRemark = view?.isFriend ? (view.remark ?? '') : undefined;
  const former = useFormerFriend({ userID, friendRemark, isBlockedStranger });
  const kind = typeof former?.remark === 'string' ? 'friend' : baseKind;
  return {
    kind,
    blocked,
    remark: former?.remark || undefined,
    deleted: view?.deleted ?? false,
    canAddFriend: canRequestFriendFromGroup({
      kind,
      allowAddFriend: view?.allowAddFriend,
      groupApplyMemberFriend: group?.applyMemberFriend,
    }),
    known: isBlockedStranger ? former !== undefined : baseKind !== 'stranger' || view !== undefined,
  };
}

interface ListView<T> {
  phase: LoadState;
  items: T[];
  reload(): Promise<void>;
}

/** Received and sent requests together, the newest first. */
export function useFriendApplications(): ListView<ImFriendApplication> & { selfID: string } {
  const received = useContactStore((state) => state.recvFriendApplicationList);
  const sent = useContactStore((state) => state.sendFriendApplicationList);
  const loadState = useContactStore((state) => state.friendApplicationLoadState);
  const settled = useFirstSyncSettled();
  const selfID = useSelfUserID();
  const mustReload = settled && loadState === 'error';
  useEffect(() => {
    if (mustReload) reloadFriendApplicationsSilently().catch(() => {}); // the page shows the load state
  }, [mustReload]);
  const items = useMemo(
    () => mergeApplicationsByTime(received, sent, ({ createTime }) => createTime),
    [received, sent],
  );
  return {
    phase: loadPhaseOf({ loadState, count: items.length, settled }),
    items,
    selfID,
    reload: reloadFriendApplicationsSilently,
  };
}

export const markFriendApplicationsRead = (): void =>
  markApplicationsRead('friend', useContactStore.getState().recvFriendApplicationList.map(friendApplicationKey));

const NO_REMARKS: ReadonlyMap<string, string> = new Map();

/** The remarks of those blocked users who are friends. */
function useBlackListRemarks(userIDs: string): ReadonlyMap<string, string> {
  const [remarks, setRemarks] = useState(NO_REMARKS);
  useEffect(() => {
    if (!userIDs) {
      setRemarks(NO_REMARKS);
      return;
    }
    let isCurrent = true;
    IMSDK.getSpecifiedFriendsInfo({ friendUserIDList: userIDs.split(','), filterBlack: false }).then(
      ({ data }) => {
        if (isCurrent) setRemarks(new Map(data.map(({ userID, remark }) => [userID, (remark || '').trim()])));
      },
      (error: unknown) => {
        diagLog(`blacklist remarks fetch failed: ${describeError(error)}`, 'warn');
        if (isCurrent) setRemarks(NO_REMARKS);
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [userIDs]);
  return remarks;
}

interface BlockedRow {
  userID: string;
  faceURL: string;
  name: string;
  deleted: boolean;
}

export function useBlackList(): ListView<BlockedRow> {
  const { i18n } = useTranslation();
  const blackList = useContactStore((state) => state.blackList);
  const loadState = useContactStore((state) => state.blackListLoadState);
  const settled = useFirstSyncSettled();
  useBlackListReady();
  const remarks = useBlackListRemarks(blackList.map(({ userID }) => userID).join(','));
  const mustReload = settled && loadState === 'error';
  useEffect(() => {
    if (mustReload) void useContactStore.getState().getBlackListByReq();
  }, [mustReload]);
  const people = usePeopleStore((state) => state.people);
  useKnowing(blackList);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the names of some accounts are words of the language
  const items = useMemo(
    () =>
      toContactEntries(blackList, remarks).map((entry) => {
        const person = people[entry.userID];
        const user = { ...entry, nickname: person?.nickname || entry.nickname, deleted: person === null };
        const faceURL = person?.faceURL || entry.faceURL;
        return { userID: user.userID, faceURL, name: displayNameOf(user), deleted: isDeletedUser(user) };
      }),
    [blackList, remarks, people, i18n.language],
  );
  return {
    phase: loadPhaseOf({ loadState, count: items.length, settled }),
    items,
    reload: useContactStore.getState().fetchBlackList,
  };
}
