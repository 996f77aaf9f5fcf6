/*
 * Runs the contact store against a mocked IM core and business server, while the membership,
 * people and user stores are the real ones, so that effects across them show. Several tests hold
 * an answer back, change the store meanwhile and then let the answer come, which fixes the order
 * of events that a load has to survive. Contacts, people and mocks are reset after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ImBlockedUser, ImFriend, ImGroup } from '@/im/types';

/**
 * `vi.mock` is moved above the imports, so what its factories use has to be hoisted too.
 */
const sdk = vi.hoisted(() => ({
  getFriendListPage: vi.fn(),
  getBlackList: vi.fn(),
  getJoinedGroupListPage: vi.fn(),
  getSpecifiedGroupMembersInfo: vi.fn(),
}));
const findUsersFull = vi.hoisted(() => vi.fn());
vi.mock('@/im/imsdk', () => ({ IMSDK: sdk }));
vi.mock('@/api/userApi', () => ({ findUsersFull }));

import { markRecentlyJoinedGroup } from './groupJoinMarks';
import { useContactStore } from './useContactStore';
import { useMembershipStore } from './useMembershipStore';
import { usePeopleStore } from './usePeopleStore';
import { useUserStore } from './useUserStore';

const friend = (userID: string, fields: Partial<ImFriend> = {}) =>
  ({ userID, nickname: userID, faceURL: '', remark: '', ...fields }) as ImFriend;
const blocked = (userID: string) => ({ userID, nickname: userID }) as ImBlockedUser;
const group = (groupID: string, status = 0) => ({ groupID, status }) as ImGroup;

const store = () => useContactStore.getState();
const friendIDs = () => store().friendList.map(({ userID }) => userID);

/**
 * A request that is answered by hand, so that a test decides what happens before the answer. The
 * promise runs its callback at once: `answer` is the real one by the time it is returned.
 */
function heldAnswer<T>() {
  let answer: (data: T) => void = () => {};
  const promise = new Promise<{ data: T }>((resolve) => {
    answer = (data) => resolve({ data });
  });
  return { promise, answer };
}

beforeEach(() => {
  useUserStore.getState().updateSelfInfo({ userID: 'me' });
  // Needed before each test, as `resetAllMocks` takes the answers away again.
  findUsersFull.mockResolvedValue({ data: { users: [] } });
});

afterEach(() => {
  usePeopleStore.setState({ people: {} });
  useContactStore.setState(useContactStore.getInitialState());
  vi.resetAllMocks();
});

test('reads all pages of friends, takes their present names and leaves out whom the user has blocked', async () => {
  // Exactly a full first page, so the store cannot know that it has everything and must ask again.
  // Of the 10,001 friends read, the blocked f3 falls out and 10,000 remain.
  const first = Array.from({ length: 10_000 }, (_, index) => friend(`f${index}`));
  sdk.getFriendListPage.mockResolvedValueOnce({ data: first }).mockResolvedValueOnce({ data: [friend('last')] });
  findUsersFull.mockResolvedValue({ data: { users: [{ userID: 'last', nickname: 'New name', faceURL: '' }] } });
  store().pushNewBlack(blocked('f3'));
  await store().getFriendListByReq();
  expect(sdk.getFriendListPage.mock.calls[1]).toEqual([{ offset: 10_000, count: 1000, filterBlack: true }]);
  expect(store().friendList).toHaveLength(10_000);
  expect(friendIDs()).not.toContain('f3');
  // The load does not wait for the names, so the new one may arrive after it has resolved.
  await vi.waitFor(() => expect(store().friendList.at(-1)?.nickname).toBe('New name'));
  // the core may be behind the business server
  store().updateFriend(friend('last'));
  expect(store().friendList.at(-1)?.nickname).toBe('New name');
});

test('the list shows before the business server has answered, and keeps it when it never does', async () => {
  sdk.getFriendListPage.mockResolvedValue({ data: [friend('ann')] });
  // Never answered: a load that waited for names would leave the list empty.
  const names = heldAnswer<never>();
  findUsersFull.mockReturnValue(names.promise);
  void store().getFriendListByReq();
  await vi.waitFor(() =>
    expect(store()).toMatchObject({ friendListLoadState: 'ready', friendList: [{ userID: 'ann' }] }),
  );
});

test('changes that come while the friends are read are not undone by the older answer', async () => {
  const page = heldAnswer<ImFriend[]>();
  sdk.getFriendListPage.mockReturnValue(page.promise);
  const load = store().getFriendListByReq();
  store().pushNewFriend(friend('new'));
  store().updateFriend(friend('removed'), true);
  store().pushNewBlack(blocked('blocked'));
  // This answer is older than the three changes: it still has 'removed' and 'blocked' and lacks
  // 'new'. Both go, and 'new' is put behind 'old'.
  page.answer([friend('removed'), friend('old'), friend('blocked')]);
  await load;
  expect(friendIDs()).toEqual(['old', 'new']);
});

test('an unblocked friend is listed once', () => {
  store().pushNewFriend(friend('ann'));
  store().pushNewFriend(friend('ann', { remark: 'Annie' }));
  expect(store().friendList).toEqual([friend('ann', { remark: 'Annie' })]);
});

test('the newest load wins', async () => {
  const [older, newer] = [heldAnswer<ImFriend[]>(), heldAnswer<ImFriend[]>()];
  sdk.getFriendListPage.mockReturnValueOnce(older.promise).mockReturnValueOnce(newer.promise);
  const loads = [store().getFriendListByReq(), store().getFriendListByReq()];
  newer.answer([friend('newer')]);
  // The first request is answered last, when its load is no longer the current one.
  older.answer([friend('older')]);
  await Promise.all(loads);
  expect(friendIDs()).toEqual(['newer']);
});

test('only groups that the user still belongs to stay, and the others are told apart', async () => {
  // 'left' is listed by the core but has no member entry; 'joined' has none either but is marked
  // as just joined. For 'unsure' the question fails, and 'disbanded' carries the status of a
  // dismissed group.
  const groups = [group('mine'), group('left'), group('joined'), group('unsure'), group('disbanded', 2)];
  sdk.getJoinedGroupListPage.mockResolvedValue({ data: groups });
  sdk.getSpecifiedGroupMembersInfo.mockImplementation(async ({ groupID }: { groupID: string }) => {
    if (groupID === 'unsure') throw { errCode: 90004 };
    return { data: ['mine', 'disbanded'].includes(groupID) ? [{ groupID, userID: 'me' }] : [] };
  });
  markRecentlyJoinedGroup('joined');
  // A wrong end for a group in use, to see that the load takes it back.
  useMembershipStore.getState().endMembership('mine', 'left');
  await store().getGroupListByReq();
  expect(store().groupList.map(({ groupID }) => groupID)).toEqual(['mine', 'joined', 'unsure', 'disbanded']);
  expect(useMembershipStore.getState()).toMatchObject({
    isListed: true,
    memberships: { mine: { userID: 'me' }, left: 'left', disbanded: 'dismissed' },
  });

  // A later failure must keep the four groups and the 'ready' state.
  sdk.getJoinedGroupListPage.mockRejectedValue({ errCode: 10001 });
  await store().getGroupListByReq();
  expect(store()).toMatchObject({ groupListLoadState: 'ready', groupList: { length: 4 } });
});
