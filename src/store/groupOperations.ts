import { businessApi } from '@/api/client';
import { readErrCode } from '@/api/errorText';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { IMSDK } from '@/im/imsdk';
import { type ImGroupApplication, ROLE_LEVEL } from '@/im/types';
import { reloadGroupApplicationsSilently } from './contactViews';
import { ALREADY_IN_GROUP, type GroupOperationError } from './groupErrors';
import { isVerificationRequired, refreshGroupInfo } from './groupSettings';
import { runGroupOperation } from './runGroupOperation';
import { probeSelfMembership } from './selfGroupRole';
import { useContactStore } from './useContactStore';
import { loadGroupMembers, reloadMembersIfLoaded } from './useGroupMembersStore';
import { isGroupEnd, useMembershipStore } from './useMembershipStore';
import { selfUserID } from './useUserStore';

const REQUEST_ALREADY_HANDLED = 1206;

const refuse = (errCode: number, errMsg: string): never => {
  throw { errCode, errMsg } satisfies GroupOperationError;
};

const distinct = (userIDs: readonly string[]) => [...new Set(userIDs.filter(Boolean))];

/** What others see of a change in membership follows by itself; the caller does not wait for it. */
function refreshMembership(groupID: string): void {
  void loadGroupMembers(groupID, { silent: true });
  void refreshGroupInfo(groupID);
}

/** Gives the new group's ID. */
export const createGroupWithMembers = ({
  name,
  faceURL = '',
  memberIDs,
}: {
  name: string;
  faceURL?: string;
  memberIDs: readonly string[];
}): Promise<string> =>
  runGroupOperation('createGroup', { name, faceURL, memberIDs }, async () => {
    const groupName = name.trim();
    if (!groupName) refuse(1001, 'groupName empty');
    const { data } = await IMSDK.createGroup({
      groupInfo: { groupName, faceURL, groupType: 2, applyMemberFriend: 1 },
      memberUserIDs: distinct(memberIDs).filter((userID) => userID !== selfUserID()),
    });
    void useContactStore.getState().getGroupListByReq();
    return data.groupID;
  });

/** No such group, not a member, dismissed: what was asked for is the case already, perhaps by a lost reply. */
const ALREADY_OUT = new Set([1201, 1203, 1204]);

async function untilOut(operation: Promise<unknown>): Promise<void> {
  try {
    await operation;
  } catch (error) {
    if (!ALREADY_OUT.has(readErrCode(error) ?? 0)) throw error;
  }
}

export const leaveGroup = (groupID: string): Promise<void> =>
  runGroupOperation(`leave:${groupID}`, undefined, () => untilOut(IMSDK.quitGroup(groupID)));

/** Both servers can end a group; the second is asked when the first one fails. */
export const disbandGroup = (groupID: string): Promise<void> =>
  runGroupOperation(`disband:${groupID}`, undefined, async () => {
    try {
      await businessApi.post('/group/dismiss_completely', { groupID }, { isRepeatable: true });
    } catch (error) {
      diagLog(`dismiss_completely 失败，降级普通解散: ${describeError(error)}`, 'warn');
      await untilOut(IMSDK.dismissGroup(groupID));
    }
  });

/** Nothing when it cannot be told. */
async function thoseOutside(groupID: string, userIDs: readonly string[]): Promise<string[] | undefined> {
  try {
    const userIDList = distinct(userIDs);
    const { data } = await IMSDK.getSpecifiedGroupMembersInfo({ groupID, userIDList });
    const memberIDs = new Set(data.map(({ userID }) => userID));
    return userIDList.filter((userID) => !memberIDs.has(userID));
  } catch (error) {
    diagLog(`who is outside the group cannot be told: ${describeError(error)}`, 'warn');
    return undefined;
  }
}

/** Those whom one cannot bring into a group: the server leaves them out of it without a word. */
export async function findOutOfReach(userIDs: readonly string[]): Promise<string[]> {
  try {
    const { data } = await businessApi.post<{ outOfReach: string[] }>(
      '/group/invite/check',
      { userIDs },
      { isRepeatable: true },
    );
    return data.outOfReach;
  } catch (error) {
    diagLog(`who is out of reach cannot be told: ${describeError(error)}`, 'warn');
    return [];
  }
}

async function needsVerification(groupID: string): Promise<boolean> {
  const listed = useContactStore.getState().groupList.find((group) => group.groupID === groupID);
  const group = listed ?? (await IMSDK.getSpecifiedGroupsInfo([groupID])).data[0];
  return isVerificationRequired(group?.needVerification);
}

/** "pending": the managers have to approve first. `leftOut`: those who could not be added. */
export const inviteToGroup = (
  groupID: string,
  userIDs: readonly string[],
): Promise<{ outcome: 'joined' | 'pending'; leftOut: string[] }> =>
  runGroupOperation(`members:${groupID}`, { add: userIDs }, async () => {
    const wanted = distinct(userIDs);
    if (wanted.length === 0) refuse(1001, 'no members');
    const role = await probeSelfMembership(groupID);
    if (role === 'left') refuse(1203, 'not in group');
    const userIDList = (await thoseOutside(groupID, wanted)) ?? wanted;
    if (userIDList.length === 0) refuse(ALREADY_IN_GROUP, 'already in group');
    if (role === 'unknown') refuse(1001, 'identity unknown');
    const outcome = role === 'member' && (await needsVerification(groupID)) ? 'pending' : 'joined';
    const leftOut = await findOutOfReach(userIDList);
    await IMSDK.inviteUserToGroup({ groupID, reason: '', userIDList });
    refreshMembership(groupID);
    return { outcome, leftOut };
  });

export const kickGroupMembers = (groupID: string, userIDs: readonly string[]): Promise<void> =>
  runGroupOperation(`members:${groupID}`, { remove: userIDs }, async () => {
    const userIDList = distinct(userIDs);
    if (userIDList.length === 0) refuse(1001, 'no members');
    await IMSDK.kickGroupMember({ groupID, reason: '', userIDList });
    refreshMembership(groupID);
  });

export const transferGroupOwnership = (groupID: string, newOwnerUserID: string): Promise<void> =>
  runGroupOperation(`transfer:${groupID}`, newOwnerUserID, async () => {
    await IMSDK.transferGroupOwner({ groupID, newOwnerUserID });
    const { memberships, setMember } = useMembershipStore.getState();
    const own = memberships[groupID];
    if (own && !isGroupEnd(own)) setMember({ ...own, roleLevel: ROLE_LEVEL.member });
    refreshMembership(groupID);
  });

export const setMyGroupNickname = (groupID: string, nickname: string): Promise<void> =>
  runGroupOperation(`myNick:${groupID}`, nickname, async () => {
    await IMSDK.setGroupMemberInfo({ groupID, userID: selfUserID(), nickname: nickname.trim() });
  });

const handleApplication = (application: ImGroupApplication, isApproved: boolean): Promise<void> => {
  const { groupID, userID: fromUserID } = application;
  return runGroupOperation(`groupApp:${groupID}:${fromUserID}`, isApproved, async () => {
    const answer = { groupID, fromUserID, handleMsg: '' };
    try {
      await (isApproved ? IMSDK.acceptGroupApplication(answer) : IMSDK.refuseGroupApplication(answer));
    } catch (error) {
      // Another manager was faster: the list shows what they decided.
      if (readErrCode(error) === REQUEST_ALREADY_HANDLED) await reloadGroupApplicationsSilently().catch(() => {});
      throw error;
    }
    const { recvGroupApplicationList, updateRecvGroupApplication } = useContactStore.getState();
    const listed = recvGroupApplicationList.find((item) => item.groupID === groupID && item.userID === fromUserID);
    if (listed) updateRecvGroupApplication({ ...listed, handleResult: isApproved ? 1 : -1 });
    if (isApproved) void reloadMembersIfLoaded(groupID);
  });
};

export const approveGroupApplication = (application: ImGroupApplication) => handleApplication(application, true);

export const declineGroupApplication = (application: ImGroupApplication) => handleApplication(application, false);

export const applyToJoinGroup = (groupID: string, reqMsg: string, joinSource: number): Promise<void> =>
  runGroupOperation(`joinGroup:${groupID}`, reqMsg, async () => {
    await IMSDK.joinGroup({ groupID, reqMsg, joinSource });
    useContactStore
      .getState()
      .getSendGroupApplicationListByReq()
      .catch((error) => diagLog(`refresh send group applications failed: ${describeError(error)}`, 'warn'));
  });
