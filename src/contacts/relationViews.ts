/*
 * Turns the contact stores into what the views show: what a user is to the signed-in one, the
 * friend requests and the block list. The hooks subscribe to single fields of the stores and
 * derive their rows from them; loading is started in effects, whose results come back through the
 * same stores. Nothing is requested here before the first sync has settled. A list whose load
 * state is then an error is asked for again without the user's doing.
 */
import { useEffect, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { isDeletedUser, OFFICIAL_ACCOUNT_ID } from '@/format/names';
import type { ImFriendApplication } from '@/im/types';
import { friendApplicationKey, markApplicationsRead } from '@/store/applicationReads';
import {
  canRequestFriendFromGroup,
  loadPhaseOf,
  mergeApplicationsByTime,
  type RelationKind,
  relationKind,
  useIsBlocked,
} from '@/store/contactViews';
import { displayNameOf, knownNameOf, useKnowing, useNamesVersion } from '@/store/displayNames';
import { useGroupView, useUserView } from '@/store/entityViews';
import { useBlockedFriendsStore } from '@/store/useBlockedFriendsStore';
import { useConnectionStore } from '@/store/useConnectionStore';
import { type LoadState, useContactStore } from '@/store/useContactStore';
import { usePeopleStore } from '@/store/usePeopleStore';
import { useSelfUserID } from '@/store/useUserStore';
import { reloadFriendApplicationsSilently } from './relationOps';

const useFirstSyncSettled = () => useConnectionStore(({ firstSyncSettled }) => firstSyncSettled);

/** Reads the block list anew for every view that needs it; true once it is known. */
export function useBlackListReady(): boolean {
  // Until this turns true the effect below does nothing; the change to true is what starts the
  // request.
  const settled = useFirstSyncSettled();
  const loadState = useContactStore((state) => state.blackListLoadState);
  useEffect(() => {
    if (settled) void useContactStore.getState().getBlackListByReq();
  }, [settled]);
  // A 'ready' state alone is not enough: before the first sync has settled the answer stays false.
  return settled && loadState === 'ready';
}

/**
 * The answer of useRelation, put together from the user's view, the block list and the store of
 * blocked friends.
 */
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
  // May be undefined; the user then passes for a non-friend and not deleted, and `known` tells
  // whether that can be relied on.
  const view = useUserView(userID);
  const group = useGroupView(groupID);
  const selfID = useSelfUserID();
  const blocked = useIsBlocked(userID);
  // Called for its effect, which has the block list read; the result is not needed here.
  useBlackListReady();
  const baseKind = relationKind({
    selfID,
    userID,
    officialID: OFFICIAL_ACCOUNT_ID,
    isFriend: view?.isFriend ?? false,
  });
  // Blocking takes a friend out of the friend list, so a blocked friend can look like a stranger.
  // Just this case needs the second source.
  const isOutOfList = blocked && baseKind === 'stranger';
  // Gives undefined in the other cases, so that changes of that store don't render this view
  // again.
  const blockedFriend = useBlockedFriendsStore((friends) => (isOutOfList ? friends[userID] : undefined));
  // An entry wins over the base kind: a blocked user who looks like a stranger but has an entry is
  // shown as 'friend'.
  const kind = blockedFriend ? 'friend' : baseKind;
  // For a blocked user who looks like a stranger, `known` waits for the entry: undefined means not
  // found out yet, while null would count as an answer. For others a kind except 'stranger' is
  // enough, and a stranger needs a loaded view.
  return {
    kind,
    blocked,
    remark: blockedFriend?.remark || undefined,
    deleted: view?.deleted ?? false,
    canAddFriend: canRequestFriendFromGroup({
      kind,
      allowAddFriend: view?.allowAddFriend,
      groupApplyMemberFriend: group?.applyMemberFriend,
    }),
    known: isOutOfList ? blockedFriend !== undefined : baseKind !== 'stranger' || view !== undefined,
  };
}

/**
 * What a list page needs: how far loading has come, the rows, and a way to load again.
 */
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
  // A boolean keeps this from looping: as long as the state stays 'error' the flag doesn't change,
  // and the effect doesn't run again.
  const mustReload = settled && loadState === 'error';
  useEffect(() => {
    if (mustReload) reloadFriendApplicationsSilently().catch(() => {}); // the page shows the load state
  }, [mustReload]);
  // Merged again only when one of the two lists is replaced, so the rows keep their identity
  // between renders.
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

/**
 * Reads the store at the moment of the call, so it can be used outside of rendering. Sent requests
 * are left out.
 */
export const markFriendApplicationsRead = (): void =>
  markApplicationsRead('friend', useContactStore.getState().recvFriendApplicationList.map(friendApplicationKey));

/**
 * A row ready to be shown, with the name and picture already chosen.
 */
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
  // Starts the first read once the sync has settled; the effect below covers a read that failed.
  useBlackListReady();
  const mustReload = settled && loadState === 'error';
  useEffect(() => {
    if (mustReload) void useContactStore.getState().getBlackListByReq();
  }, [mustReload]);
  const people = usePeopleStore((state) => state.people);
  // Not read inside the memo but listed in its dependencies: a new version makes the names be
  // worked out again, as does another language.
  const names = useNamesVersion();
  useKnowing(blackList);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the names of some accounts are words of the language
  const items = useMemo(
    () =>
      blackList.map((user) => {
        const { userID } = user;
        // Undefined and null differ here: null marks the account as deleted below, undefined says
        // nothing about it.
        const person = people[userID];
        // displayNameOf steps in when knownNameOf gives null or undefined; an empty string would
        // be kept.
        const name = knownNameOf(user) ?? displayNameOf(user);
        // The picture follows another rule than the name: an empty one of the person also gives
        // way to that of the block list.
        return {
          userID,
          faceURL: person?.faceURL || user.faceURL,
          name,
          deleted: person === null || isDeletedUser(user),
        };
      }),
    [blackList, people, names, i18n.language],
  );
  return {
    phase: loadPhaseOf({ loadState, count: items.length, settled }),
    items,
    reload: useContactStore.getState().fetchBlackList,
  };
}
