import { afterEach, beforeEach, expect, test, vi } from 'vitest';

const sdk = vi.hoisted(() => ({ getUsersInfo: vi.fn() }));
const findImUsers = vi.hoisted(() => vi.fn());
vi.mock('@/im/imsdk', () => ({ IMSDK: sdk }));
vi.mock('@/api/userApi', () => ({ findImUsers, findUsersFull: vi.fn() }));
vi.mock('@/i18n/i18n', () => ({ t: (key: string) => key }));

import type { ImFriend } from '@/im/types';
import { displayNameFromCache, displayNameOf, resolveDisplayNames } from './displayNames';
import { useConnectionStore } from './useConnectionStore';
import { useContactStore } from './useContactStore';
import { fetchPublicUsers, isUserNotFound, useEntityStore } from './useEntityStore';

const OFFICIAL = 'placeholder.officialAccountName';
const DELETED = 'chatGone.deletedAccountName';
const UNKNOWN = 'placeholder.unknownUser';

const user = (userID: string) => ({ userID, nickname: `Name ${userID}`, faceURL: '', ex: '' });

beforeEach(() => {
  useConnectionStore.getState().onSyncFinish();
  useEntityStore.setState({ publicUsers: {} });
});
afterEach(() => {
  useConnectionStore.getState().reset();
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

test('one missing user among several does not hide the others', async () => {
  sdk.getUsersInfo.mockImplementation(async (ids: string[]) => {
    if (ids.includes('gone')) throw { errCode: 500, errMsg: 'rpc: code 10100 user' };
    return { data: ids.map(user) };
  });
  await fetchPublicUsers(['a', 'gone', 'b']);
  expect(['a', 'gone', 'b'].map(displayNameFromCache)).toEqual(['Name a', DELETED, 'Name b']);
  expect(isUserNotFound({ errMsg: 'trace 2101003' })).toBe(false);
});

test('while the core is syncing the server is asked, and a failure marks nobody as deleted', async () => {
  useConnectionStore.getState().reset();
  findImUsers.mockResolvedValueOnce([user('a')]).mockRejectedValueOnce(new Error('Failed to fetch'));
  await fetchPublicUsers(['a', 'gone']);
  await fetchPublicUsers(['b']).catch(() => {});
  expect(['a', 'gone', 'b'].map(displayNameFromCache)).toEqual(['Name a', DELETED, undefined]);
  expect(sdk.getUsersInfo).not.toHaveBeenCalled();
});

test('names of many users come together, in time, with one request for each user', async () => {
  vi.useFakeTimers();
  useContactStore.setState({ friendList: [{ userID: 'friend', remark: 'Pal', nickname: 'P' } as ImFriend] });
  sdk.getUsersInfo.mockImplementation(async (ids: string[]) => ({ data: ids.filter((id) => id !== 'slow').map(user) }));
  const first = resolveDisplayNames(['friend', 'a', 'slow', 'a']);
  const second = resolveDisplayNames(['a']);
  expect((await second).get('a')).toBe('Name a');
  await vi.advanceTimersByTimeAsync(4000);
  expect(await first).toEqual(
    new Map([
      ['friend', 'Pal'],
      ['a', 'Name a'],
      ['slow', null],
    ]),
  );
  expect(sdk.getUsersInfo.mock.calls.flat(2).filter((id) => id === 'a')).toHaveLength(1);
});
