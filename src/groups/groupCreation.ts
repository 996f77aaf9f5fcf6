import { isUnanswered } from '@/api/errorText';
import { countGraphemes, truncateGraphemes } from '@/format/graphemes';
import { joinFirstNames, MAX_LISTED_NAMES } from '@/format/names';
import type { ImGroup } from '@/im/types';
import { createGroupWithMembers } from '@/store/groupOperations';
import { useContactStore } from '@/store/useContactStore';
import { useUserStore } from '@/store/useUserStore';
import { GROUP_NAME_MAX } from './groupLimits';

type NewGroup = Parameters<typeof createGroupWithMembers>[0];

const ownGroups = (): ImGroup[] => {
  const { userID } = useUserStore.getState().selfInfo;
  return useContactStore.getState().groupList.filter(({ ownerUserID }) => ownerUserID === userID);
};

/** What a group is called when nobody has named it: its first members, as many as fit with their whole names. */
export function groupNameOfMembers(names: string[], language: string): string {
  for (let count = MAX_LISTED_NAMES; count > 1; count -= 1) {
    const name = joinFirstNames(names, language, count);
    if (countGraphemes(name) <= GROUP_NAME_MAX) return name;
  }
  return truncateGraphemes(joinFirstNames(names, language, 1), GROUP_NAME_MAX);
}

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
