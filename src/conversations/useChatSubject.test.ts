// @vitest-environment jsdom
import { act, renderHook, waitFor } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { ImBlockedUser, ImConversation, ImGroup } from '@/im/types';
import { useConnectionStore } from '@/store/useConnectionStore';
import { useContactStore } from '@/store/useContactStore';
import { useConversationStore } from '@/store/useConversationStore';
import { useMembershipStore } from '@/store/useMembershipStore';
import { usePeopleStore } from '@/store/usePeopleStore';
import { useUserStore } from '@/store/useUserStore';
import { useChatSubject } from './useChatSubject';

const JOINED = 'team';
const KNOWN = 'ann';

vi.mock('@/im/imsdk', () => ({
  sdkRuntime: 'worker',
  IMSDK: {
    getSpecifiedGroupsInfo: async () => ({ data: [] }),
    getSpecifiedGroupMembersInfo: async ({ groupID }: { groupID: string }) => ({
      data: groupID === JOINED ? [{ groupID, userID: 'me', roleLevel: 20 }] : [],
    }),
    subscribeUsersStatus: async () => ({ data: [] }),
    unsubscribeUsersStatus: async () => ({ data: [] }),
  },
}));
vi.mock('@/api/userApi', () => ({
  findUsersFull: async (ids: string[]) => ({ data: { users: ids.filter((id) => id === KNOWN).map(userOf) } }),
}));

const userOf = (userID: string) => ({ userID, nickname: userID, faceURL: '', ex: '' });

beforeEach(() => {
  useUserStore.getState().updateSelfInfo({ userID: 'me', nickname: 'Me' });
  useConnectionStore.getState().onSyncFinish();
  useContactStore.setState({ groupList: [{ groupID: JOINED } as ImGroup] });
  useMembershipStore.setState({ isListed: true });
});

test.each([
  [`sg_${JOINED}`, 'normal', false],
  ['sg_unknown', 'removed', true],
  [`si_${KNOWN}_me`, 'normal', false],
  ['si_me_nobody', 'deletedPeer', true],
  ['si_one_another', 'normal', true],
])('the address %s alone tells whether one can write there', async (conversationID, mode, composeBlocked) => {
  vi.useFakeTimers();
  const { result } = renderHook(() => useChatSubject(conversationID));
  await act(() => vi.advanceTimersByTimeAsync(1000));
  vi.useRealTimers();
  expect(result.current).toMatchObject({ composeMode: { mode }, composeBlocked });
});

test('a friend who is blocked keeps the name that the user gave them', async () => {
  const conversationID = `si_${KNOWN}_me`;
  const chat = { conversationID, conversationType: 1, userID: KNOWN, showName: 'Annie', groupID: '', latestMsg: '' };
  useConversationStore.setState({ conversationList: [chat as ImConversation] });
  useContactStore.setState({ blackList: [userOf(KNOWN) as ImBlockedUser] });
  const { result } = renderHook(() => useChatSubject(conversationID));
  await waitFor(() => expect(usePeopleStore.getState().people[KNOWN]).toBeDefined());
  expect(result.current.title).toBe('Annie');
});
