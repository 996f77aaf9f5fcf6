import { afterEach, expect, test, vi } from 'vitest';

const findUsersFull = vi.hoisted(() => vi.fn());
vi.mock('@/im/imsdk', () => ({ IMSDK: {} }));
vi.mock('@/api/userApi', () => ({ findUsersFull }));
vi.mock('@/i18n/i18n', () => ({ t: (key: string) => key }));

import type { ImFriend } from '@/im/types';
import { displayNameFromCache, displayNameOf, resolveDisplayNames } from './displayNames';
import { useContactStore } from './useContactStore';
import { usePeopleStore } from './usePeopleStore';

const OFFICIAL = 'placeholder.officialAccountName';
const DELETED = 'chatGone.deletedAccountName';
const UNKNOWN = 'placeholder.unknownUser';

const user = (userID: string) => ({ userID, nickname: `Name ${userID}`, faceURL: '' });

afterEach(() => {
  useContactStore.setState({ friendList: [] });
  usePeopleStore.setState({ people: {} });
  vi.useRealTimers();
  vi.resetAllMocks();
});

test.each([
  ['a remark wins', { remark: ' Mum ', groupNickname: 'Boss', nickname: 'Ann' }, 'Mum'],
  ['then the name in the group', { remark: '', groupNickname: 'Boss', nickname: 'Ann' }, 'Boss'],
  ['a name that nobody can see is none', { nickname: '\u200b\u2060' }, UNKNOWN],
  ['the official account keeps its label', { userID: '10000', nickname: 'Fake' }, OFFICIAL],
  ['a deleted account too', { nickname: 'Ann', ex: '{"vrelDeleted":true}' }, DELETED],
])('%s', (_, named, expected) => {
  expect(displayNameOf(named)).toBe(expected);
});

test('an account that the server does not have is shown as deleted, also to its friends', async () => {
  useContactStore.setState({ friendList: [{ userID: 'gone', remark: 'Pal', nickname: 'P' } as ImFriend] });
  usePeopleStore.setState({ people: { gone: null, a: user('a') } });
  expect(['a', 'gone', 'b'].map(displayNameFromCache)).toEqual(['Name a', DELETED, undefined]);
});

test('names of many users come together, and in time', async () => {
  vi.useFakeTimers();
  useContactStore.setState({ friendList: [{ userID: 'friend', remark: 'Pal', nickname: 'P' } as ImFriend] });
  findUsersFull.mockResolvedValueOnce({ data: { users: [user('a')] } }).mockReturnValue(new Promise(() => {}));
  const first = resolveDisplayNames(['friend', 'a']);
  await vi.advanceTimersByTimeAsync(50);
  expect([...(await first).values()]).toEqual(['Pal', 'Name a']);
  const second = resolveDisplayNames(['a', 'slow']);
  await vi.advanceTimersByTimeAsync(4000);
  expect([...(await second).values()]).toEqual(['Name a', null]);
});
