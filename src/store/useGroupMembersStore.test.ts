import { expect, test, vi } from 'vitest';

const sdk = vi.hoisted(() => ({ getGroupMemberList: vi.fn() }));
vi.mock('@/im/imsdk', () => ({ IMSDK: sdk }));

import type { ImGroupMember } from '@/im/types';
import { loadGroupMembers, useGroupMembersStore } from './useGroupMembersStore';
import { useMembershipStore } from './useMembershipStore';
import { useUserStore } from './useUserStore';

test('whoever has left a group is not shown among its members', async () => {
  const me = { groupID: 'g', userID: 'me', roleLevel: 20 } as ImGroupMember;
  useUserStore.getState().updateSelfInfo({ userID: 'me' });
  useMembershipStore.getState().setMember(me);
  sdk.getGroupMemberList.mockResolvedValue({ data: [me] });
  await loadGroupMembers('g');
  expect(useGroupMembersStore.getState().byGroup.g?.items).toEqual([me]);

  const late = loadGroupMembers('g');
  useMembershipStore.getState().endMembership('g', 'left');
  await late;
  expect(useGroupMembersStore.getState().byGroup).toEqual({});
});
