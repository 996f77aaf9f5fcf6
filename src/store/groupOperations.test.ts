import { afterEach, beforeEach, expect, test, vi } from 'vitest';

const sdk = vi.hoisted(() => ({
  getSpecifiedGroupMembersInfo: vi.fn(),
  getSpecifiedGroupsInfo: vi.fn(),
  getGroupMemberList: vi.fn(),
  inviteUserToGroup: vi.fn(),
  kickGroupMember: vi.fn(),
  createGroup: vi.fn(),
  quitGroup: vi.fn(),
  dismissGroup: vi.fn(),
  getJoinedGroupListPage: vi.fn(),
  refuseGroupApplication: vi.fn(),
  getGroupApplicationListAsRecipient: vi.fn(),
  getGroupApplicationListAsApplicant: vi.fn(),
}));
const postToServer = vi.hoisted(() => vi.fn());
vi.mock('@/im/imsdk', () => ({ IMSDK: sdk }));
vi.mock('@/api/client', () => ({ businessApi: { post: postToServer } }));
vi.mock('@/api/userApi', () => ({}));

import type { ImGroup, ImGroupApplication } from '@/im/types';
import { groupErrorKey } from './groupErrors';
import {
  createGroupWithMembers,
  declineGroupApplication,
  disbandGroup,
  inviteToGroup,
  kickGroupMembers,
  leaveGroup,
} from './groupOperations';
import { useConnectionStore } from './useConnectionStore';
import { useContactStore } from './useContactStore';
import { useMembershipStore } from './useMembershipStore';
import { useUserStore } from './useUserStore';

/** Levels of the group's members, by user ID. */
let members: Record<string, number>;

beforeEach(() => {
  for (const operation of Object.values(sdk)) operation.mockResolvedValue({ data: [] });
  sdk.getSpecifiedGroupMembersInfo.mockImplementation(
    async ({ groupID, userIDList }: { groupID: string; userIDList: string[] }) => ({
      data: userIDList.flatMap((userID) => (members[userID] ? [{ groupID, userID, roleLevel: members[userID] }] : [])),
    }),
  );
  useUserStore.getState().updateSelfInfo({ userID: 'me' });
  useContactStore.setState({
    groupList: [{ groupID: 'g', needVerification: 1 } as ImGroup],
  });
  useMembershipStore.setState({ isListed: true });
  useConnectionStore.getState().onSyncFinish();
});
afterEach(() => {
  useContactStore.setState(useContactStore.getInitialState());
  useConnectionStore.getState().reset();
  vi.resetAllMocks();
});

test.each<[string, Record<string, number>, unknown]>([
  ['a manager adds at once', { me: 100 }, { outcome: 'joined' }],
  ['a member has to wait for the managers', { me: 20 }, { outcome: 'pending' }],
  ['an outsider may not', { ann: 20 }, { errCode: 1203 }],
  ['members are not invited again', { me: 20, ann: 20, ben: 20 }, { errCode: 90001 }],
])('inviting: %s', async (_, levels, expected) => {
  members = levels;
  const result = await inviteToGroup('g', ['ann', 'ben', 'ann']).catch((error) => error);
  expect(result).toMatchObject(expected as object);
  expect(sdk.inviteUserToGroup).toHaveBeenCalledTimes('outcome' in result ? 1 : 0);
});

test.each([
  ['joined', 100],
  ['pending', 20],
])('those who keep the inviter out are named: %s', async (outcome, me) => {
  members = { me };
  postToServer.mockResolvedValue({ data: { outOfReach: ['ben'] } });
  await expect(inviteToGroup('g', ['ann', 'ben'])).resolves.toEqual({ outcome, leftOut: ['ben'] });
});

test('inviting while it is unknown whether one belongs to the group sends nothing', async () => {
  members = {};
  useConnectionStore.getState().reset();
  await expect(inviteToGroup('g', ['ann'])).rejects.toMatchObject({ errMsg: 'identity unknown' });
  expect(sdk.inviteUserToGroup).not.toHaveBeenCalled();
});

test('two taps make one group', async () => {
  sdk.createGroup.mockResolvedValue({ data: { groupID: 'new' } });
  const wish = { name: ' Team ', memberIDs: ['me', 'ann', 'ann', ''] };
  expect(await Promise.all([createGroupWithMembers(wish), createGroupWithMembers(wish)])).toEqual(['new', 'new']);
  expect(sdk.createGroup).toHaveBeenCalledExactlyOnceWith({
    groupInfo: { groupName: 'Team', faceURL: '', groupType: 2, applyMemberFriend: 1 },
    memberUserIDs: ['ann'],
  });
  await expect(createGroupWithMembers({ name: ' ', memberIDs: [] })).rejects.toMatchObject({ errCode: 1001 });
});

test('who is removed while another removal is still under way goes too', async () => {
  let answerFirst = () => {};
  sdk.kickGroupMember.mockReturnValueOnce(new Promise<void>((resolve) => (answerFirst = resolve)));
  const removals = [['ann'], ['ben'], ['ben'], ['ann']].map((userIDs) => kickGroupMembers('g', userIDs));
  const removed = () => sdk.kickGroupMember.mock.calls.map(([{ userIDList }]) => userIDList.join());
  expect(removed()).toEqual(['ann']);
  answerFirst();
  await Promise.all(removals);
  expect(removed()).toEqual(['ann', 'ben', 'ann']);
});

test('a request that another manager has handled shows what was decided', async () => {
  const handled = { groupID: 'g', userID: 'ann', handleResult: 1 } as ImGroupApplication;
  sdk.refuseGroupApplication.mockRejectedValue({ errCode: 1206 });
  sdk.getGroupApplicationListAsRecipient.mockResolvedValue({ data: [handled] });
  const failure = await declineGroupApplication({ ...handled, handleResult: 0 }).catch((error) => error);
  expect(groupErrorKey(failure)).toBe('groupRequestHandled');
  expect(useContactStore.getState().recvGroupApplicationList).toEqual([handled]);
});

test.each<[unknown, string]>([
  [{ errCode: 503 }, 'errCodeServerBusy'],
  [{ errCode: 1500 }, 'inviteLinkInvalid'],
  [{ errCode: 1002 }, 'mayNotInvite'],
  [new Error('timeout of 25000ms exceeded'), 'networkNotStable'],
])('the text of %o', (error, key) => {
  expect(groupErrorKey(error, 'inviteLinkInvalid', { 1002: 'mayNotInvite' })).toBe(key);
});

test.each([
  ['the group is unknown by now', 1201, undefined],
  ['one has left before', 1203, undefined],
  ['it was disbanded before', 1204, undefined],
  ['one may not', 1002, 1002],
  ['there is no connection', 90004, 90004],
])('leaving or disbanding when %s', async (_, errCode, expected) => {
  postToServer.mockRejectedValue({ errCode: 20704 });
  sdk.quitGroup.mockRejectedValue({ errCode });
  sdk.dismissGroup.mockRejectedValue({ errCode });
  const codeOf = (operation: Promise<void>) =>
    operation.then(
      () => undefined,
      (error) => error.errCode,
    );
  expect([await codeOf(leaveGroup('g')), await codeOf(disbandGroup('g'))]).toEqual([expected, expected]);
});
