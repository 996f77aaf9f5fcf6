// @vitest-environment jsdom
import { act, cleanup, renderHook, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

const sdk = vi.hoisted(() => ({ getSpecifiedGroupMembersInfo: vi.fn() }));
vi.mock('@/im/imsdk', () => ({ IMSDK: sdk }));

import type { ImGroupMember } from '@/im/types';
import { clearRecentlyJoinedGroup, markRecentlyJoinedGroup } from './groupJoinMarks';
import { useOwnMember, useSelfGroupRole } from './selfGroupRole';
import { useConnectionStore } from './useConnectionStore';
import { readOwnMember, useMembershipStore } from './useMembershipStore';
import { useUserStore } from './useUserStore';

const member = (groupID: string, fields: Partial<ImGroupMember> = {}) =>
  ({ groupID, userID: 'me', roleLevel: 20, muteEndTime: 0, ...fields }) as ImGroupMember;
const store = () => useMembershipStore.getState();
const settle = () => {
  useConnectionStore.getState().onSyncFinish();
  useMembershipStore.setState({ isListed: true });
};

beforeEach(() => {
  useUserStore.getState().updateSelfInfo({ userID: 'me' });
  sdk.getSpecifiedGroupMembersInfo.mockResolvedValue({ data: [] });
});
afterEach(() => {
  cleanup();
  useMembershipStore.setState(useMembershipStore.getInitialState());
  clearRecentlyJoinedGroup('g');
  useConnectionStore.getState().reset();
  localStorage.clear();
  vi.resetAllMocks();
});

test('without a member record one has left a group only once that can be known', async () => {
  const { result } = renderHook(() => useSelfGroupRole('g'));
  await waitFor(() => expect(sdk.getSpecifiedGroupMembersInfo).toHaveBeenCalledTimes(1));
  expect(result.current).toBe('unknown');
  act(settle);
  await waitFor(() => expect(result.current).toBe('left'));

  sdk.getSpecifiedGroupMembersInfo.mockResolvedValue({ data: [] });
  act(() => markRecentlyJoinedGroup('g'));
  await waitFor(() => expect(result.current).toBe('unknown'));
  act(() => store().setMember(member('g', { roleLevel: 60, muteEndTime: 7 })));
  expect(result.current).toBe('admin');
  expect(renderHook(() => useOwnMember('g')).result.current?.muteEndTime).toBe(7);
});

test('an answer that is older than an event does not undo it', async () => {
  settle();
  let answer = (_: unknown) => {};
  sdk.getSpecifiedGroupMembersInfo.mockReturnValue(new Promise((resolve) => (answer = resolve)));
  const reads = [readOwnMember('g'), readOwnMember('g')];
  store().endMembership('g', 'left');
  answer({ data: [member('g')] });
  await Promise.all(reads);
  expect(store().memberships).toEqual({ g: 'left' });
  expect(sdk.getSpecifiedGroupMembersInfo).toHaveBeenCalledTimes(1);
});

test('back in a group one is a member at once, whatever was asked before', async () => {
  settle();
  store().endMembership('g', 'left');
  let answer = (_: unknown) => {};
  sdk.getSpecifiedGroupMembersInfo.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  const reading = readOwnMember('g');
  sdk.getSpecifiedGroupMembersInfo.mockResolvedValue({ data: [member('g')] });
  markRecentlyJoinedGroup('g');
  answer({ data: [] });
  expect(await reading).toEqual(member('g'));
  expect(store().memberships).toEqual({ g: member('g') });
});

test('a disbanded group stays disbanded, and how groups ended is known at the next start', () => {
  store().endMembership('g', 'left');
  store().endMembership('g', 'dismissed');
  store().endMembership('g', 'left');
  store().setMember(member('g'));
  store().endMembership('h', 'left');
  store().setMember(member('in'));
  store().setMember({ ...member('other'), userID: 'ann' });
  expect(store().memberships).toEqual({ g: 'dismissed', h: 'left', in: member('in') });

  useMembershipStore.setState(useMembershipStore.getInitialState());
  useUserStore.getState().updateSelfInfo({ userID: '' });
  useUserStore.getState().updateSelfInfo({ userID: 'me' });
  expect(store().memberships).toEqual({ g: 'dismissed', h: 'left' });
});
