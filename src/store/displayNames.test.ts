/*
 * Checks which of several possible names a person is shown under, and when missing names are
 * fetched. The stores are real and filled by each test, while the server calls and the translation
 * are mocked. Fake timers drive the batching and the time limit, so no test waits in real time.
 */
import { afterEach, expect, test, vi } from 'vitest';

/**
 * Mock factories run before the imports, so the functions they use must be hoisted as well.
 */
const findUsersFull = vi.hoisted(() => vi.fn());
const getSpecifiedGroupMembersInfo = vi.hoisted(() => vi.fn());
vi.mock('@/im/imsdk', () => ({ IMSDK: { getSpecifiedGroupMembersInfo } }));
vi.mock('@/api/userApi', () => ({ findUsersFull }));
vi.mock('@/i18n/i18n', () => ({ t: (key: string) => key }));

import type { ImFriend, ImGroupMember } from '@/im/types';
import { displayNameOf, knownNameOf, resolveDisplayNames } from './displayNames';
import { useContactStore } from './useContactStore';
import { useMembershipStore } from './useMembershipStore';
import { usePeopleStore } from './usePeopleStore';

/**
 * The mocked translation returns its key, so these keys are the labels to expect.
 */
const OFFICIAL = 'placeholder.officialAccountName';
const DELETED = 'chatGone.deletedAccountName';
const UNKNOWN = 'placeholder.unknownUser';

const user = (userID: string) => ({ userID, nickname: `Name ${userID}`, faceURL: '' });

// The stores outlive a single test, and so do queued mock answers and call counts; all are put
// back here.
afterEach(() => {
  useContactStore.setState({ friendList: [] });
  usePeopleStore.setState({ people: {} });
  useMembershipStore.setState({ memberships: {} });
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

// The null entry beats the remark 'Pal', and 'b' has neither an entry nor a copy, so its name is
// undefined.
test('an account that the server does not have is shown as deleted, also to its friends', async () => {
  useContactStore.setState({ friendList: [{ userID: 'gone', remark: 'Pal', nickname: 'P' } as ImFriend] });
  usePeopleStore.setState({ people: { gone: null, a: user('a') } });
  expect(['a', 'gone', 'b'].map((userID) => knownNameOf({ userID }))).toEqual(['Name a', DELETED, undefined]);
});

// In the last case the copy 'Boss' is dropped because the user is not in that group, and the
// account name takes its place.
test.each([
  ['a remark', { userID: 'plumber', nickname: 'Ben Castor' }, 'Plumber'],
  ['the name of the account now, before the copy', { userID: 'a', nickname: 'Old' }, 'Name a'],
  ['the copy, of somebody not met yet', { userID: 'new', nickname: 'New' }, 'New'],
  ['no copy of whoever is gone', { userID: 'gone', nickname: 'Gone Girl' }, DELETED],
  ['no name of a foreign group', { userID: 'a', nickname: 'Boss', groupID: 'foreign' }, 'Name a'],
])('people are named by %s', (_, person, expected) => {
  useContactStore.setState({ friendList: [{ userID: 'plumber', remark: 'Plumber', nickname: 'Ben' } as ImFriend] });
  usePeopleStore.setState({ people: { gone: null, a: user('a') } });
  expect(knownNameOf(person)).toBe(expected);
});

test('a copy that may be old is compared with the member, but only in own groups', async () => {
  vi.useFakeTimers();
  useMembershipStore.setState({ memberships: { own: { groupID: 'own', userID: 'me' } as ImGroupMember } });
  usePeopleStore.setState({ people: { a: user('a') } });
  getSpecifiedGroupMembersInfo.mockResolvedValue({ data: [{ userID: 'a', nickname: 'Boss' }] });
  // The copy differs from the account name 'Name a', so it is shown for now and the member's
  // record is requested.
  const inOwn = () => knownNameOf({ userID: 'a', nickname: 'Former boss', groupID: 'own' });
  expect(inOwn()).toBe('Former boss');
  // a peer can write any number of these into a message
  for (let id = 0; id < 120; id += 1) knownNameOf({ userID: 'a', groupID: `made up ${id}` });
  await vi.advanceTimersByTimeAsync(200);
  expect(inOwn()).toBe('Boss');
  // Exactly one call also proves that the 120 made-up groups caused no request.
  expect(getSpecifiedGroupMembersInfo).toHaveBeenCalledExactlyOnceWith({ groupID: 'own', userIDList: ['a'] });
});

test('names of many users come together, and in time', async () => {
  vi.useFakeTimers();
  useContactStore.setState({ friendList: [{ userID: 'friend', remark: 'Pal', nickname: 'P' } as ImFriend] });
  // The first request is answered, and each later one stays open for good, as with a server that
  // hangs.
  findUsersFull.mockResolvedValueOnce({ data: { users: [user('a')] } }).mockReturnValue(new Promise(() => {}));
  // The promise is kept and awaited only after the clock has moved; awaiting it here would block,
  // as fake time does not run by itself.
  const first = resolveDisplayNames(['friend', 'a']);
  await vi.advanceTimersByTimeAsync(50);
  expect([...(await first).values()]).toEqual(['Pal', 'Name a']);
  const second = resolveDisplayNames(['a', 'slow']);
  // This is the default limit: 'a' is known from the first round, while 'slow' has no answer and
  // ends as null.
  await vi.advanceTimersByTimeAsync(4000);
  expect([...(await second).values()]).toEqual(['Name a', null]);
});
