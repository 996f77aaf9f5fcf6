// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import type { ImGroupMember } from '@/im/types';
import { useConnectionStore } from './useConnectionStore';
import { loadGroupMembers, patchLoadedMember, useGroupMembersStore } from './useGroupMembersStore';
import { isInGroup, refreshSelfGroupRole, useMembershipStore } from './useMembershipStore';
import { useUserStore } from './useUserStore';

/**
 * The mock's factory is moved above the imports, so what it uses is hoisted too. Members are read
 * at each call: assigning a new list changes the next answer.
 */
const server = vi.hoisted(() => ({ members: [] as { groupID: string; userID: string; roleLevel: number }[] }));
vi.mock('@/im/imsdk', () => ({
  IMSDK: {
    // Reads with another filter get an empty list, so they add nobody.
    getGroupMemberList: async ({ filter }: { filter: number }) => ({ data: filter === 0 ? server.members : [] }),
    getSpecifiedGroupMembersInfo: async ({ userIDList }: { userIDList: string[] }) => ({
      data: server.members.filter(({ userID }) => userIDList.includes(userID)),
    }),
  },
}));

test('after a lost connection members are those of now, though no signal told of a change', async () => {
  // Whether 'me' is in the group is judged for the signed-in user, so the ID has to be set before
  // anything is loaded.
  useUserStore.setState(({ selfInfo }) => ({ selfInfo: { ...selfInfo, userID: 'me' } }));
  useMembershipStore.setState({ isListed: true });
  const member = (userID: string) => ({ groupID: 'g', userID, roleLevel: 20 }) as ImGroupMember;
  const shown = () => useGroupMembersStore.getState().byGroup.g?.items.map(({ userID }) => userID);
  const { onConnectFailed, onSyncFinish } = useConnectionStore.getState();
  server.members = [member('me'), member('ben')];
  onSyncFinish();
  await Promise.all([loadGroupMembers('g'), refreshSelfGroupRole('g')]);
  expect([shown(), isInGroup('g')]).toEqual([['me', 'ben'], true]);

  // Losing the connection and syncing again is all the stores are told. Nothing reports that ben
  // went and chen came, so only a new read can show it.
  onConnectFailed();
  server.members = [member('me'), member('chen')];
  onSyncFinish();
  await vi.waitFor(() => expect([shown(), isInGroup('g')]).toEqual([['me', 'chen'], true]));

  onConnectFailed();
  // Now 'me' is missing from the answer. The loaded list is dropped altogether, not replaced by
  // one that holds chen.
  server.members = [member('chen')];
  onSyncFinish();
  // whoever is no member any more is shown none
  await vi.waitFor(() => expect([shown(), isInGroup('g')]).toEqual([undefined, false]));
});

test('a new owner is listed although the pages have not come to him', async () => {
  const shown = () => useGroupMembersStore.getState().byGroup.g?.items.map(({ userID }) => userID);
  const member = (userID: string, roleLevel: 20 | 100) => ({ groupID: 'g', userID, roleLevel }) as ImGroupMember;
  server.members = [member('ben', 20)];
  await loadGroupMembers('g');
  // Someone who is not among the loaded members is not added by a patch at level 20.
  patchLoadedMember(member('dora', 20));
  expect(shown()).toEqual(['ben']);
  // At level 100 the same member is added without having been loaded, and stands before ben.
  patchLoadedMember(member('dora', 100));
  expect(shown()).toEqual(['dora', 'ben']);
});
