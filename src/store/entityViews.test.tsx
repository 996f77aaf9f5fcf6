// @vitest-environment jsdom
import { act, cleanup, renderHook, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

/**
 * vi.mock calls are moved above the imports, so the functions their factories hand out must be
 * hoisted as well. A plain const would not be initialised yet when a factory runs.
 */
const sdk = vi.hoisted(() => ({
  getSpecifiedGroupMembersInfo: vi.fn(),
  getSpecifiedGroupsInfo: vi.fn(),
  getGroupMemberList: vi.fn(),
}));
const findUsersFull = vi.hoisted(() => vi.fn());
const checkIsOperator = vi.hoisted(() => vi.fn());
vi.mock('@/im/imsdk', () => ({ IMSDK: sdk, sdkRuntime: 'worker' }));
vi.mock('@/api/userApi', () => ({ findUsersFull }));
vi.mock('./aiOverview', () => ({ checkIsOperator }));
// Texts come out as their keys, which is why a test can expect 'placeholder.unknownUser'.
vi.mock('@/i18n/i18n', () => ({ t: (key: string) => key }));

import type { ImFriend, ImGroup, ImGroupApplication, ImGroupMember } from '@/im/types';
import { useReceivedGroupApplications } from './contactViews';
import { useDisplayName, useDisplayNames } from './displayNames';
import { useGroupView, useUserView } from './entityViews';
import { useAddMemberLockedIds, useGroupProfile } from './groupViews';
import { useCanViewMemberInfo, useCapabilities } from './useCapabilities';
import { useConnectionStore } from './useConnectionStore';
import { useContactStore } from './useContactStore';
import { useMembershipStore } from './useMembershipStore';
import { usePeopleStore } from './usePeopleStore';
import { useUserStore } from './useUserStore';

/**
 * The defaults describe an ordinary member of group 'g'. Because of the cast, the type checker
 * does not notice fields that are left out.
 */
const member = (userID: string, fields: Partial<ImGroupMember> = {}) =>
  ({ groupID: 'g', userID, nickname: '', faceURL: '', roleLevel: 20, joinTime: 1, ...fields }) as ImGroupMember;

beforeEach(() => {
  // The role is cleared by name because afterEach does not reset the user store, and the operator
  // test leaves 'admin' in it.
  useUserStore.getState().updateSelfInfo({ userID: 'me', nickname: 'Me', role: undefined });
  useConnectionStore.getState().onSyncFinish();
  sdk.getSpecifiedGroupMembersInfo.mockImplementation(async ({ userIDList }: { userIDList: string[] }) => ({
    data: userIDList.map((userID) => member(userID, { nickname: `${userID} here` })),
  }));
  sdk.getSpecifiedGroupsInfo.mockImplementation(async (ids: string[]) => ({
    data: ids.map((groupID) => ({ groupID, groupName: 'Team', lookMemberInfo: 1 })),
  }));
  // The manager comes second on purpose, so that the profile test can tell sorting by role from
  // the order of the answer.
  sdk.getGroupMemberList.mockResolvedValue({ data: [member('a'), member('boss', { roleLevel: 100 })] });
  findUsersFull.mockImplementation(async (ids: string[]) => ({
    data: {
      users: ids.map((userID) => ({
        userID,
        nickname: `Name ${userID}`,
        signature: 'Hi',
        allowAddFriend: 1,
        status: 4,
      })),
    },
  }));
});
afterEach(() => {
  // Unmounting comes first, so that no hook is still mounted to react while the stores below are
  // emptied.
  cleanup();
  act(() => {
    useContactStore.setState(useContactStore.getInitialState());
    usePeopleStore.setState({ people: {} });
    useConnectionStore.getState().reset();
  });
  // This takes away the implementations along with the recorded calls, so beforeEach has to
  // install them again for each test.
  vi.resetAllMocks();
});

test('a stranger is looked up with the business record, and becomes a friend with a remark', async () => {
  const { result } = renderHook(() => useUserView('ann'));
  // Neither a friend entry nor a looked-up person exists on the first render, so the view is
  // undefined rather than half filled.
  expect(result.current).toBeUndefined();
  await waitFor(() =>
    expect(result.current).toMatchObject({ nickname: 'Name ann', signature: 'Hi', status: 4, isFriend: false }),
  );
  // No second lookup is needed here: the friend entry alone brings the remark and turns isFriend,
  // and the open hook has to follow the store at once.
  act(() => useContactStore.getState().pushNewFriend({ userID: 'ann', remark: 'Annie', nickname: 'Ann' } as ImFriend));
  expect(result.current).toMatchObject({ remark: 'Annie', isFriend: true, isSelf: false });
});

test('an open profile that could not be read at first is filled without being opened again', async () => {
  // Only the first call fails; later ones fall back to the implementation from beforeEach. The
  // hook is never rendered again by the test, so the name can only come from a retry that happens
  // by itself.
  findUsersFull.mockRejectedValueOnce(new Error('Network Error'));
  const { result } = renderHook(() => useUserView('eve'));
  await waitFor(() => expect(result.current).toMatchObject({ nickname: 'Name eve', allowAddFriend: 1 }));
});

test('rows that appear together cost one request, and show the name in the group', async () => {
  useMembershipStore.getState().setMember(member('me'));
  // Four rows mount in one render. The name of 'r1' is wanted inside group 'g', 'r2' is wanted
  // twice, and 'me' is the signed-in user.
  const { result } = renderHook(() => [
    useDisplayName('r1', { groupID: 'g' }),
    useDisplayName('r2'),
    useDisplayName('me'),
    useDisplayNames(['r2', 'me']).join(),
  ]);
  // Before any answer has come, a row shows the placeholder and not the raw ID.
  expect(result.current[0]).toBe('placeholder.unknownUser');
  await waitFor(() => expect(result.current).toEqual(['r1 here', 'Name r2', 'Me', 'Name r2,Me']));
  // One request carries both strangers: the repeated 'r2' is asked for once, and 'me' not at all,
  // since the own name is already known. 'r1' is in it too, although its row ends up with the name
  // from the group.
  expect(findUsersFull).toHaveBeenCalledExactlyOnceWith(['r1', 'r2']);
});

test('a contact card has the app ask for one person, whatever its sender has written as the ID', async () => {
  // One single string of 500 comma-joined pieces, 'made up 0,made up 1,…', passed as if it were
  // one user ID.
  const made = Array.from({ length: 500 }, (_, id) => `made up ${id}`).join();
  const { result } = renderHook(() => [useDisplayName(made), useDisplayName('r3')]);
  // Once the name of 'r3' is there, the request has been made, so the check below is not merely
  // too early to see the made-up ID.
  await waitFor(() => expect(result.current[1]).toBe('Name r3'));
  expect(findUsersFull).toHaveBeenCalledExactlyOnceWith(['r3']);
});

test("an unknown group's profile that failed loads again when the connection is back", async () => {
  sdk.getSpecifiedGroupsInfo.mockRejectedValueOnce({ errCode: 90004 });
  // The connection is down before the hook mounts, so the later onSyncFinish is a real change from
  // failed to synced.
  useConnectionStore.getState().onConnectFailed();
  const { result } = renderHook(() => useGroupProfile('g'));
  await waitFor(() => expect(result.current.phase).toBe('error'));
  // Nothing else touches the hook between the error and the ready phase, so the finished sync is
  // what has to start the reload.
  act(() => useConnectionStore.getState().onSyncFinish());
  await waitFor(() =>
    expect(result.current).toMatchObject({ phase: 'ready', joined: true, group: { groupName: 'Team' } }),
  );
  // The mocked list has 'a' before 'boss'; the profile puts role level 100 ahead of 20.
  expect(result.current.members?.map(({ userID }) => userID)).toEqual(['boss', 'a']);
});

test('members that are not loaded yet cannot be picked either', async () => {
  // The group counts three members while the caller knows only 'a', so the hook has to load the
  // rest before it can lock them.
  useContactStore.getState().pushNewGroup({ groupID: 'big', memberCount: 3 } as ImGroup);
  sdk.getGroupMemberList.mockResolvedValue({ data: ['a', 'b', 'c'].map((userID) => member(userID)) });
  const { result, rerender } = renderHook(({ known }) => useAddMemberLockedIds('big', known), {
    initialProps: { known: ['a'] },
  });
  expect(result.current.status).toBe('loading');
  await waitFor(() => expect(result.current).toMatchObject({ status: 'ready', complete: true }));
  expect([...result.current.ids]).toEqual(['a', 'b', 'c']);
  // Every further call fails, not just the next one, so a retry cannot turn the status back to
  // ready.
  sdk.getGroupMemberList.mockRejectedValue({ errCode: 90004 });
  // A changed list of known members makes the hook load again, this time into the failure.
  rerender({ known: ['a', 'b'] });
  await waitFor(() => expect(result.current.status).toBe('degraded'));
});

test('operators get their tools at once, the AI ones when the server agrees', async () => {
  let answer = (_: boolean) => {};
  // The promise executor runs at once and hands its resolve to answer. The server's reply thus
  // stays open until the test gives it, and the state in between can be checked.
  checkIsOperator.mockReturnValue(new Promise((resolve) => (answer = resolve)));
  const { result } = renderHook(useCapabilities);
  expect(result.current).toMatchObject({ canWallet: true, privileged: false });
  act(() => useUserStore.getState().updateSelfInfo({ role: 'admin' }));
  // The role alone decides privileged, while canAiOps still waits for the server. The same change
  // takes away binding a phone by oneself.
  expect(result.current).toMatchObject({ privileged: true, canAiOps: false, canSelfBindPhone: false });
  act(() => answer(true));
  await waitFor(() => expect(result.current.canAiOps).toBe(true));
});

test('a group may hide its members from each other', async () => {
  // Group 'closed' is not in the contact store, so useGroupView has to fetch it; the mock answers
  // with lookMemberInfo 1, which denies the view.
  const { result } = renderHook(() => ({ group: useGroupView('closed'), canView: useCanViewMemberInfo('closed') }));
  await waitFor(() => expect(result.current).toMatchObject({ group: { lookMemberInfo: 1 }, canView: false }));
});

test('open requests are for those who manage the group, also after it was given away', () => {
  const request = (groupID: string, handleResult: 0 | 1) => ({ groupID, userID: 'a', handleResult, reqTime: 1 });
  // One open request and one handled request for 'g', and one open request for a group without a
  // member record.
  const received = [request('g', 0), request('g', 1), request('unknown', 0)] as ImGroupApplication[];
  useContactStore.setState({ recvGroupApplicationList: received });
  useMembershipStore.getState().setMember(member('me', { roleLevel: 100 }));
  const { result } = renderHook(useReceivedGroupApplications);
  expect(result.current).toEqual(received);
  act(() => useMembershipStore.getState().setMember(member('me', { roleLevel: 20 })));
  // Only the first entry goes when the role drops from 100 to 20. The handled request stays, and
  // so does the one for the group whose role is not known.
  expect(result.current).toEqual(received.slice(1));
});
