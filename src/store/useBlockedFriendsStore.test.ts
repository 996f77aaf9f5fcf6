/*
 * Follows the name of a blocked friend through its stages: the record held before the block, the
 * SDK's answer, and the end of the friendship.
 */
import { afterEach, expect, test, vi } from 'vitest';

const getSpecifiedFriendsInfo = vi.hoisted(() => vi.fn());
vi.mock('@/im/imsdk', () => ({ IMSDK: { getSpecifiedFriendsInfo } }));
vi.mock('@/api/userApi', () => ({}));

import type { ImBlockedUser, ImFriend } from '@/im/types';
import { knownNameOf, publicNameOf } from './displayNames';
import { noteBlockedFriend } from './useBlockedFriendsStore';
import { useContactStore } from './useContactStore';

const ben = { userID: 'ben', nickname: 'Ben Castor', remark: 'Plumber' } as ImFriend;
const block = (userID: string) => useContactStore.getState().pushNewBlack({ userID } as ImBlockedUser);
const nameOf = (userID: string) => knownNameOf({ userID, nickname: 'a copy' });

// Emptying the black list also empties the blocked friends' store, which subscribes to it.
afterEach(() => useContactStore.setState(useContactStore.getInitialState()));

test('a friend who is blocked keeps the remark', async () => {
  let answer = (_: unknown) => {};
  // Each block starts a read and rebinds `answer`, so it settles the newest read, the only one
  // whose result is still accepted.
  getSpecifiedFriendsInfo.mockImplementation(() => new Promise((resolve) => (answer = resolve)));
  useContactStore.setState({ friendList: [ben] });
  block('ben');
  block('stranger');
  expect([nameOf('ben'), nameOf('stranger')]).toEqual(['Plumber', 'a copy']);
  answer({ data: [{ ...ben, remark: 'The plumber' }] });
  await vi.waitFor(() => expect(nameOf('ben')).toBe('The plumber'));
  expect(publicNameOf({ userID: 'ben' })).toBe('Ben Castor');
  // With null the remark is gone, and the nickname passed in counts again.
  noteBlockedFriend('ben', null);
  expect(nameOf('ben')).toBe('a copy');
});
