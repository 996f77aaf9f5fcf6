/*
 * Turns the stores and the IM SDK into picker items, with one hook for each origin: friends,
 * groups, conversations, the chat with oneself and group members. The first four read stores and
 * follow their changes. Members are fetched page by page, so that hook has its own status, retry
 * and guard against late answers. The lists are memoised, which lets the code that filters and
 * groups them rest until something they depend on changes.
 */
import { useCallback, useEffect, useMemo, useState } from 'react';
import { conversationKind, conversationTitle } from '@/conversations/conversationTexts';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { OFFICIAL_ACCOUNT_ID } from '@/format/names';
import { isBlankName } from '@/format/text';
import { IMSDK } from '@/im/imsdk';
import type { ImGroupMember } from '@/im/types';
import { isGroupAdminLevel, memberFilterBelowRole } from '@/store/capabilities';
import { isConversationReachable, isUserReachable } from '@/store/chatGone';
import { loadPhaseOf } from '@/store/contactViews';
import { displayNameOf, knownNameOf, memberNameOf, useNamesVersion } from '@/store/displayNames';
import { useConnectionStore } from '@/store/useConnectionStore';
import { useContactStore } from '@/store/useContactStore';
import { useConversationStore } from '@/store/useConversationStore';
import { readOwnMember, useMembershipStore } from '@/store/useMembershipStore';
import { usePeopleStore } from '@/store/usePeopleStore';
import { useSelfUserID } from '@/store/useUserStore';
import { useTexts } from '@/ui/useTexts';
import type { PickerItem } from './pickerRegistry';
import type { SourceStatus } from './pickerRules';

/**
 * How many members one call asks for; a shorter page is taken as the last.
 */
const MEMBER_PAGE = 500;
/**
 * One shared array as the default: a new one on each render would make the friend list be built
 * anew every time.
 */
const NOBODY: readonly string[] = [];

interface PickerSource {
  items: PickerItem[];
  status: SourceStatus;
  retry: () => void;
}

const reloadFriends = () => void useContactStore.getState().getFriendListByReq();

/** The friends who can still be reached, but for the excluded ones. */
export function useFriendPickerSource(excludeIDs = NOBODY): PickerSource {
  const t = useTexts();
  const friendList = useContactStore((state) => state.friendList);
  const loadState = useContactStore((state) => state.friendListLoadState);
  const settled = useConnectionStore((state) => state.firstSyncSettled);
  // Not read in the memo below, but its change has to run it again.
  const people = usePeopleStore((state) => state.people);
  // biome-ignore lint/correctness/useExhaustiveDependencies: names follow the language, reachability the people
  const items = useMemo(
    () =>
      friendList
        .filter((friend) => friend.userID !== OFFICIAL_ACCOUNT_ID && !excludeIDs.includes(friend.userID))
        .filter(isUserReachable)
        .map(
          (friend): PickerItem => ({
            id: friend.userID,
            kind: 'user',
            name: displayNameOf({ userID: friend.userID, remark: friend.remark, nickname: friend.nickname }),
            faceURL: friend.faceURL,
            match: [friend.remark, friend.nickname, friend.userID].map((text) => text ?? ''),
          }),
        ),
    [friendList, excludeIDs, people, t],
  );
  // The count is that of the whole friend list, before excluded and unreachable friends are taken
  // out. 'ready' becomes 'data'; the other phases keep their names.
  const phase = loadPhaseOf({ loadState, count: friendList.length, settled });
  return { items, status: phase === 'ready' ? 'data' : phase, retry: reloadFriends };
}

export function useGroupPickerSource(): PickerItem[] {
  const t = useTexts();
  const groupList = useContactStore((state) => state.groupList);
  return useMemo(
    () =>
      groupList.map(({ groupID, groupName, faceURL }) => {
        // The placeholder also goes into `match`, so a group without a name is found by the text
        // that its row shows.
        const name = isBlankName(groupName) ? t('placeholder.groupChat') : groupName;
        return { id: groupID, kind: 'group', name, faceURL, match: [name, groupID] };
      }),
    [groupList, t],
  );
}

/** The chats in the order of the chats list, but for those in which nobody reads. */
export function useConversationPickerSource(): PickerItem[] {
  const t = useTexts();
  const conversationList = useConversationStore((state) => state.conversationList);
  const friendList = useContactStore((state) => state.friendList);
  const memberships = useMembershipStore((state) => state.memberships);
  const people = usePeopleStore((state) => state.people);
  // biome-ignore lint/correctness/useExhaustiveDependencies: names and reachability are read from these stores
  return useMemo(
    () =>
      conversationList.flatMap((conversation): PickerItem[] => {
        const kind = conversationKind(conversation);
        // The saved messages are left out because `useSavedPickerEntry` supplies them; here they
        // would be a second entry for the same chat.
        if (kind === 'official' || kind === 'saved' || !isConversationReachable(conversation)) return [];
        const { userID, groupID, faceURL } = conversation;
        const isGroup = kind === 'group';
        // A person goes by the known name and falls back to the conversation title; a group takes
        // the title at once.
        const name = (!isGroup && knownNameOf({ userID })) || conversationTitle(conversation);
        // The ID is that of the person or group, not of the conversation. A friend with a chat
        // thus has the same ID in both lists, and one pick ticks both rows.
        return [{ id: isGroup ? groupID : userID, kind: isGroup ? 'group' : 'user', name, faceURL, match: [name] }];
      }),
    [conversationList, friendList, memberships, people, t],
  );
}

/** The chat with oneself. */
export function useSavedPickerEntry(): PickerItem {
  const t = useTexts();
  const id = useSelfUserID();
  return useMemo(() => {
    const name = t('uirSavedMessages');
    return { id, kind: 'saved', name, match: [name] };
  }, [id, t]);
}

async function readMembersBelowRole(groupID: string, selfID: string): Promise<ImGroupMember[]> {
  // The user's own role has to be read before the first page, because the filter is made from it.
  const filter = memberFilterBelowRole((await readOwnMember(groupID))?.roleLevel);
  const members: ImGroupMember[] = [];
  for (;;) {
    // The offset is the number of members received so far, which is why nothing may be taken out
    // of `members` inside the loop.
    const { data } = await IMSDK.getGroupMemberList({ groupID, filter, offset: members.length, count: MEMBER_PAGE });
    members.push(...data);
    // With 1200 members the pages bring 500, 500 and 200, and the third ends the loop. With
    // exactly 1000 a third, empty page does. The user is removed only here, so the offsets still
    // match what the SDK has returned.
    if (data.length < MEMBER_PAGE) return members.filter(({ userID }) => userID !== selfID);
  }
}

/** The members of a group whom the user may manage; none without a group. */
export function useMemberPickerSource(groupID: string | undefined): PickerSource {
  const t = useTexts();
  const selfID = useSelfUserID();
  const [members, setMembers] = useState<ImGroupMember[]>([]);
  // Without a group there is nothing to wait for, so the status is 'data' from the start and the
  // list stays empty.
  const [status, setStatus] = useState<SourceStatus>(groupID ? 'loading' : 'data');
  // Counting up is all that a retry does; as a dependency of the effect it starts a new read.
  const [attempt, setAttempt] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: every attempt reads anew
  useEffect(() => {
    if (!groupID) return;
    // Set to false when the group, user or attempt changes or the component goes away, so a late
    // answer cannot overwrite a newer one.
    let isCurrent = true;
    setStatus('loading');
    readMembersBelowRole(groupID, selfID).then(
      (found) => {
        if (!isCurrent) return;
        setMembers(found);
        setStatus('data');
      },
      (error) => {
        // Logged even for a read that no longer counts; the status changes only for the current
        // one.
        diagLog(`[picker] load members failed ${describeError(error)}`, 'warn');
        if (isCurrent) setStatus('error');
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [groupID, selfID, attempt]);

  // A change of this value builds the items again, since `memberNameOf` reads names that `members`
  // does not hold.
  const names = useNamesVersion();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the names are read from the stores
  const items = useMemo(
    () =>
      members.map((member): PickerItem => {
        const { userID, nickname, faceURL, roleLevel } = member;
        const name = memberNameOf(member);
        const badge = isGroupAdminLevel(roleLevel) ? t('groupAdmin') : undefined;
        return { id: userID, kind: 'user', name, faceURL, match: [name, nickname, userID], badge };
      }),
    [members, names, t],
  );
  const retry = useCallback(() => setAttempt((count) => count + 1), []);
  // `usePickerContent` has this whole object among the dependencies of its list, so a new object
  // on each render would filter and group everything again.
  return useMemo(() => ({ items, status, retry }), [items, status, retry]);
}
