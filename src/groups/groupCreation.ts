import { isUnanswered } from '@/api/errorText';
import type { ImGroup } from '@/im/types';
import { createGroupWithMembers } from '@/store/groupOperations';
import { useContactStore } from '@/store/useContactStore';
import { useUserStore } from '@/store/useUserStore';

type NewGroup = Parameters<typeof createGroupWithMembers>[0];

const ownGroups = (): ImGroup[] => {
  const { userID } = useUserStore.getState().selfInfo;
  return useContactStore.getState().groupList.filter(({ ownerUserID }) => ownerUserID === userID);
};

/** Makes one group, however often it is called: the group of a lost reply is found again instead of made twice. */
export function createGroupCreation(): (group: NewGroup) => Promise<string> {
  let ownedBefore: ReadonlySet<string> | undefined;
  /** the names of those groups whose reply never came */
  const unanswered = new Set<string>();

  const findMade = async (): Promise<string | undefined> => {
    await useContactStore.getState().getGroupListByReq();
    return ownGroups().find(({ groupID, groupName }) => unanswered.has(groupName) && !ownedBefore?.has(groupID))
      ?.groupID;
  };

  return async (group) => {
    ownedBefore ??= new Set(ownGroups().map(({ groupID }) => groupID));
    const madeBefore = unanswered.size > 0 && (await findMade());
    if (madeBefore) return madeBefore;
    try {
      return await createGroupWithMembers(group);
    } catch (error) {
      if (!isUnanswered(error)) throw error;
      unanswered.add(group.name.trim());
      const made = await findMade();
      if (made) return made;
      throw error;
    }
  };
}
