import { useEffect, useMemo } from 'react';
import { usePublicUser } from './displayNames';
import { useConnectionStore } from './useConnectionStore';
import { findFriend, useContactStore } from './useContactStore';
import {
  type GroupView,
  isFreshEntity,
  scheduleBusinessInfo,
  scheduleGroupInfo,
  toGroupView,
  useEntityStore,
} from './useEntityStore';
import { useLightStatusStore } from './useLightStatusStore';
import { type SelfInfo, useUserStore } from './useUserStore';

export type { GroupView };

/** One person as screens show them, whatever they are to the signed-in user. */
interface UserView {
  userID: string;
  nickname: string;
  faceURL: string;
  /** only friends have one, and not '' */
  remark?: string;
  signature?: string;
  status: number;
  isFriend: boolean;
  isSelf: boolean;
  ex?: string;
  /** 1 = takes friend requests */
  allowAddFriend?: number;
}

export const useSelfInfo = (): SelfInfo => useUserStore((state) => state.selfInfo);

/** Nothing while the user is unknown. With `detail` the signature and the rest of the business record come too. */
export function useUserView(userID: string | undefined, { detail = false } = {}): UserView | undefined {
  const id = userID ?? '';
  const self = useUserStore(({ selfInfo }) => (id && selfInfo.userID === id ? selfInfo : undefined));
  const friend = useContactStore(({ friendList }) => findFriend(friendList, id));
  const publicUser = usePublicUser(id, !self && !friend);
  const business = useEntityStore((state) => state.business[id]);
  const status = useLightStatusStore((state) => state.statusOf(id));
  const isSettled = useConnectionStore((state) => state.firstSyncSettled);
  const isSelf = self !== undefined;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the end of the first sync is a reason to look again
  useEffect(() => {
    if (detail && id && !isSelf && !isFreshEntity(useEntityStore.getState().business[id])) scheduleBusinessInfo(id);
  }, [id, detail, isSelf, isSettled]);

  return useMemo(() => {
    if (self) {
      const { nickname = '', faceURL = '', signature = '' } = self;
      return {
        userID: id,
        nickname,
        faceURL,
        signature,
        status: self.status ?? status,
        isFriend: false,
        isSelf: true,
      };
    }
    const person = friend ?? publicUser;
    if (!person) return undefined;
    const { nickname, faceURL, ex } = person;
    return {
      userID: id,
      nickname,
      faceURL,
      remark: friend?.remark || undefined,
      signature: business?.signature,
      allowAddFriend: business?.allowAddFriend,
      status,
      isFriend: friend !== undefined,
      isSelf: false,
      ex,
    };
  }, [id, self, friend, publicUser, business, status]);
}

export function useGroupView(groupID: string | undefined): GroupView | undefined {
  const id = groupID ?? '';
  const joined = useContactStore(({ groupList }) => groupList.find((group) => group.groupID === id));
  const cached = useEntityStore((state) => state.groups[id]);
  const isJoined = joined !== undefined;
  useEffect(() => {
    if (id && !isJoined && !isFreshEntity(useEntityStore.getState().groups[id])) scheduleGroupInfo(id);
  }, [id, isJoined]);
  return useMemo(() => (joined ? toGroupView(joined, true) : cached), [joined, cached]);
}
