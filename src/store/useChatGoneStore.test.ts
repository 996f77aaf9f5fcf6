/*
 * Covers the ways in which a chat is found to be gone: its own record, the group states kept in
 * the store, and a lookup of users. Fake timers control when a failed lookup may be repeated.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

const findUsersFull = vi.hoisted(() => vi.fn());
vi.mock('@/im/imsdk', () => ({ IMSDK: {} }));
vi.mock('@/api/userApi', () => ({ findUsersFull }));

import { chatGonePreviewKey, chatGoneStatusOf, groupLeaveKindOf, useChatGoneStore } from './useChatGoneStore';
import { useUserStore } from './useUserStore';

const store = () => useChatGoneStore.getState();
/**
 * The detail is JSON text inside JSON, so it has to be parsed a second time.
 */
const notice = (contentType: number, detail: unknown) =>
  JSON.stringify({ contentType, notificationElem: { detail: JSON.stringify(detail) } });
const kicked = notice(1508, { kickedUserList: [{ userID: 'me' }] });

beforeEach(() => {
  vi.useFakeTimers();
  useUserStore.getState().updateSelfInfo({ userID: 'me' });
  // The lookup succeeds but leaves 'gone' out; that absence is what marks a deleted account.
  findUsersFull.mockImplementation(async (ids: string[]) => ({
    data: { users: ids.filter((id) => id !== 'gone').map((userID) => ({ userID })) },
  }));
});
afterEach(() => {
  store().reset();
  vi.useRealTimers();
  vi.resetAllMocks();
});

// A removal counts only if 'me' is in the list. Spaces around the name or the extra data do not
// matter, and a message that can't be parsed gives null instead of throwing.
test.each([
  ['removed from a group', { groupID: 'g', latestMsg: kicked }, 'groupLeft'],
  ['somebody else was removed', { groupID: 'g', latestMsg: notice(1508, { kickedUserList: [{ userID: 'x' }] }) }, null],
  ['left a group', { groupID: 'g', latestMsg: notice(1504, { quitUser: { userID: 'me' } }) }, 'groupLeft'],
  ['disbanded group', { groupID: 'g', latestMsg: notice(1511, {}) }, 'groupDismissed'],
  ['deleted by name', { userID: 'u', showName: ' UserNotFound ' }, 'deletedAccount'],
  ['deleted by record', { userID: 'u', userEx: ' {"vrelDeleted":true}' }, 'deletedAccount'],
  ['an ordinary chat', { userID: 'u', showName: 'Ann', latestMsg: '{broken' }, null],
])('%s', (_, record, status) => {
  expect(chatGoneStatusOf(record)).toBe(status);
});

test('the list says whether one was removed or has left', () => {
  expect(chatGonePreviewKey('groupLeft', groupLeaveKindOf(kicked, 'me'))).toBe('chatGone.groupRemovedPreview');
  // Without a message nothing proves a removal, so the text for leaving is used.
  expect(chatGonePreviewKey('groupLeft', groupLeaveKindOf('', 'me'))).toBe('chatGone.groupLeftPreview');
});

test('a disbanded group never turns into one that was merely left', () => {
  store().setGroupGone('g', 'dismissed');
  store().setGroupGone('g', 'left');
  store().syncGroupGone({ g: 'left', h: 'left' }, []);
  expect(store().groupGone).toEqual({ g: 'dismissed', h: 'left' });
  // The second argument names groups whose mark is taken away, even a 'dismissed' one.
  store().syncGroupGone({}, ['g']);
  expect(store().groupGone).toEqual({ h: 'left' });
});

test('only an answer of the server marks an account as deleted', async () => {
  findUsersFull.mockRejectedValueOnce(new Error('Network Error'));
  const ask = async () => {
    // The user's own ID and '10000' are not looked up, and the repeated 'gone' is asked for once.
    store().ensureUsersChecked(['me', '10000', 'ann', 'gone', 'gone'], 'me');
    await vi.advanceTimersByTimeAsync(0);
  };
  await ask();
  // Asking again right after the failure sends nothing, and nobody is marked.
  await ask();
  expect(findUsersFull.mock.calls).toEqual([[['ann', 'gone']]]);
  expect(store().deletedUsers).toEqual({});
  // After 2000 ms the lookup may run again. Once it has succeeded, the last ask() needs no further
  // request.
  await vi.advanceTimersByTimeAsync(2000);
  await ask();
  await ask();
  expect(findUsersFull).toHaveBeenCalledTimes(2);
  expect(store().deletedUsers).toEqual({ gone: true });
});
