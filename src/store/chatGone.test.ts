/*
 * Checks which records count as a gone chat and which preview text a left group gets. The stores
 * are real and filled by hand, so each status comes from a record together with stored facts about
 * groups and people.
 */
import { beforeEach, expect, test, vi } from 'vitest';

// Vitest lifts this above the imports, so the stores load with an empty SDK.
vi.mock('@/im/imsdk', () => ({ IMSDK: {} }));

import { chatGonePreviewKey, chatGoneStatusOf, groupLeaveKindOf } from './chatGone';
import { useMembershipStore } from './useMembershipStore';
import { usePeopleStore } from './usePeopleStore';
import { useUserStore } from './useUserStore';

/**
 * The detail is JSON inside JSON, so it has to be encoded twice.
 */
const notice = (contentType: number, detail: unknown) =>
  JSON.stringify({ contentType, notificationElem: { detail: JSON.stringify(detail) } });
const kicked = notice(1508, { kickedUserList: [{ userID: 'me' }] });

// A null person means the account does not exist; a missing entry, as for 'u', only means not
// known.
beforeEach(() => {
  useUserStore.getState().updateSelfInfo({ userID: 'me' });
  usePeopleStore.setState({ people: { gone: null } });
  useMembershipStore.setState({ memberships: { over: 'dismissed' } });
});

test.each([
  ['removed from a group', { groupID: 'g', latestMsg: kicked }, 'groupLeft'],
  ['somebody else was removed', { groupID: 'g', latestMsg: notice(1508, { kickedUserList: [{ userID: 'x' }] }) }, null],
  ['left a group', { groupID: 'g', latestMsg: notice(1504, { quitUser: { userID: 'me' } }) }, 'groupLeft'],
  ['disbanded group', { groupID: 'g', latestMsg: notice(1511, {}) }, 'groupDismissed'],
  ['a group known to be disbanded', { groupID: 'over', latestMsg: kicked }, 'groupDismissed'],
  ['deleted by name', { userID: 'u', showName: ' UserNotFound ' }, 'deletedAccount'],
  ['deleted by record', { userID: 'u', userEx: ' {"vrelDeleted":true}' }, 'deletedAccount'],
  ['an account that the server does not have', { userID: 'gone', showName: 'Ann' }, 'deletedAccount'],
  ['an ordinary chat', { userID: 'u', showName: 'Ann', latestMsg: '{broken' }, null],
])('%s', (_, record, status) => {
  expect(chatGoneStatusOf(record)).toBe(status);
});

// An empty message gives no proof of a removal, so the kind falls back to left.
test('the list says whether one was removed or has left', () => {
  expect(chatGonePreviewKey('groupLeft', groupLeaveKindOf(kicked, 'me'))).toBe('chatGone.groupRemovedPreview');
  expect(chatGonePreviewKey('groupLeft', groupLeaveKindOf('', 'me'))).toBe('chatGone.groupLeftPreview');
});
