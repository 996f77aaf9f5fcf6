/*
 * Checks the batching, expiry, refresh and giving up of the member-name cache against a mocked IM
 * core, with time moved by hand. The cache keeps its state at module level and nothing here resets
 * it, so the tests use different group IDs.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

const fetchMembers = vi.hoisted(() => vi.fn());
vi.mock('@/im/imsdk', () => ({ IMSDK: { getSpecifiedGroupMembersInfo: fetchMembers } }));

import type { ImGroupMember } from '@/im/types';
import {
  ensureGroupMemberName,
  getGroupMemberName,
  refreshGroupMemberNames,
  updateGroupMemberName,
} from './groupMemberNames';

beforeEach(() => {
  vi.useFakeTimers();
  // Calls are counted at exact times, so any chance in the waits has to be fixed.
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
  // 'plain' is left out of the answer, which the cache stores as an empty name.
  fetchMembers.mockImplementation(async ({ userIDList }: { userIDList: string[] }) => ({
    data: userIDList.filter((userID) => userID !== 'plain').map((userID) => ({ userID, nickname: `${userID} here` })),
  }));
});
afterEach(() => {
  vi.useRealTimers();
  vi.resetAllMocks();
});

test('names of a group come in one call; who has none is asked for again after five minutes', async () => {
  for (const userID of ['a', 'b', 'plain', 'a']) ensureGroupMemberName('g', userID);
  await vi.advanceTimersByTimeAsync(200);
  expect(fetchMembers.mock.calls).toEqual([[{ groupID: 'g', userIDList: ['a', 'b', 'plain'] }]]);
  expect([getGroupMemberName('g', 'a')?.name, getGroupMemberName('g', 'plain')?.name]).toEqual(['a here', '']);
  updateGroupMemberName({ groupID: 'g', userID: 'a', nickname: 'New', faceURL: '' } as ImGroupMember);
  expect(getGroupMemberName('g', 'a')?.name).toBe('New');
  // Exactly the time for which an empty name holds; 'New' has no such limit, so only 'plain' is
  // asked for.
  await vi.advanceTimersByTimeAsync(300_000);
  for (const userID of ['a', 'plain']) ensureGroupMemberName('g', userID);
  await vi.advanceTimersByTimeAsync(200);
  expect(fetchMembers.mock.lastCall).toEqual([{ groupID: 'g', userIDList: ['plain'] }]);
  refreshGroupMemberNames('another group');
  refreshGroupMemberNames('g');
  await vi.advanceTimersByTimeAsync(200);
  // The order is least recently used first: 'a' was read after 'b', and 'plain' was stored last.
  expect(fetchMembers.mock.calls.slice(2)).toEqual([[{ groupID: 'g', userIDList: ['b', 'a', 'plain'] }]]);
});

test('a group that never answers is left alone for ten minutes, and holds up no other', async () => {
  fetchMembers.mockRejectedValue({ errCode: 1201 });
  ensureGroupMemberName('silent', 'a');
  const calls: number[] = [];
  for (const wait of [200, 1000, 2000, 4000, 8000, 60_000]) {
    await vi.advanceTimersByTimeAsync(wait);
    calls.push(fetchMembers.mock.calls.length);
  }
  // The batch window of 200 ms leads to the first call, the next four waits to one retry each, and
  // after five attempts even a minute brings no more.
  expect(calls).toEqual([1, 2, 3, 4, 5, 5]);
  ensureGroupMemberName('silent', 'a');
  ensureGroupMemberName('other', 'a');
  await vi.advanceTimersByTimeAsync(200);
  expect(fetchMembers.mock.calls.slice(5)).toEqual([[{ groupID: 'other', userIDList: ['a'] }]]);
});
