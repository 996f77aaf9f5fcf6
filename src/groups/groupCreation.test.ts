import { expect, test, vi } from 'vitest';
import type { ImGroup } from '@/im/types';

const createGroupWithMembers = vi.hoisted(() => vi.fn());
vi.mock('@/store/groupOperations', () => ({ createGroupWithMembers }));
vi.mock('@/im/imsdk', () => ({ IMSDK: {} }));

import { useContactStore } from '@/store/useContactStore';
import { useUserStore } from '@/store/useUserStore';
import { createGroupCreation, groupNameOfMembers } from './groupCreation';

const group = (groupID: string, groupName: string, ownerUserID = 'me') =>
  ({ groupID, groupName, ownerUserID }) as ImGroup;
const wish = { name: 'Walks', memberIDs: ['ann'] };
const NO_ANSWER = { errCode: 90004 };

/** The groups that the server has: the device learns of them by a reload only. */
function startWith(...groups: ImGroup[]): ImGroup[] {
  const onServer = [...groups];
  useUserStore.getState().updateSelfInfo({ userID: 'me' });
  useContactStore.setState({
    groupList: groups,
    getGroupListByReq: async () => useContactStore.setState({ groupList: [...onServer] }),
  });
  return onServer;
}

test('a group whose reply got lost is found again, by this tap or the next one', async () => {
  const onServer = startWith(group('old', 'Walks'), group('theirs', 'Walks', 'ann'));
  const create = createGroupCreation();
  createGroupWithMembers.mockRejectedValue(NO_ANSWER);
  await expect(create(wish)).rejects.toBe(NO_ANSWER);
  onServer.push(group('new', 'Walks'));
  await expect(create(wish)).resolves.toBe('new');
  expect(createGroupWithMembers).toHaveBeenCalledTimes(1);
  await expect(createGroupCreation()({ ...wish, name: 'Other' })).rejects.toBe(NO_ANSWER);
});

test('a refused group is asked for anew', async () => {
  startWith();
  const create = createGroupCreation();
  createGroupWithMembers.mockReset().mockRejectedValueOnce({ errCode: 1303 }).mockResolvedValueOnce('new');
  await expect(create(wish)).rejects.toEqual({ errCode: 1303 });
  await expect(create(wish)).resolves.toBe('new');
});

test.each([
  ['all that are listed', ['Ann', 'Ben', 'Chen', 'Dora'], 'Ann, Ben, Chen'],
  ['no part of a name that does not fit', ['W'.repeat(30), 'Ben Castillo', 'Chen'], 'W'.repeat(30)],
  ['the beginning of a first name that is too long itself', ['W'.repeat(50), 'Ben'], 'W'.repeat(40)],
])('a group without a name is called after its members: %s', (_, names, expected) => {
  expect(groupNameOfMembers(names, 'en')).toBe(expected);
});
