import { afterEach, beforeEach, expect, test, vi } from 'vitest';

vi.mock('@/im/imsdk', () => ({ IMSDK: {} }));

import type { ImGroupMember } from '@/im/types';
import { GroupMemberNames } from './groupMemberNames';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function setUp() {
  const fetchMembers = vi.fn(async (_groupID: string, userIDs: string[]) =>
    userIDs.filter((userID) => userID !== 'plain').map((userID) => ({ userID, nickname: `${userID} here` })),
  );
  return { fetchMembers, names: new GroupMemberNames({ fetchMembers, onChange: () => {}, log: () => {} }) };
}

test('names of a group come in one call; who has none is asked for again after five minutes', async () => {
  const { names, fetchMembers } = setUp();
  for (const userID of ['a', 'b', 'plain', 'a']) names.ensure('g', userID);
  await vi.advanceTimersByTimeAsync(200);
  expect(fetchMembers.mock.calls).toEqual([['g', ['a', 'b', 'plain']]]);
  expect([names.get('g', 'a')?.name, names.get('g', 'plain')?.name]).toEqual(['a here', '']);
  await vi.advanceTimersByTimeAsync(300_000);
  for (const userID of ['a', 'plain']) names.ensure('g', userID);
  await vi.advanceTimersByTimeAsync(200);
  expect(fetchMembers.mock.lastCall).toEqual(['g', ['plain']]);
});

test('a group that never answers is left alone for ten minutes', async () => {
  const { names, fetchMembers } = setUp();
  fetchMembers.mockRejectedValue({ errCode: 1201 });
  names.ensure('g', 'a');
  const calls: number[] = [];
  for (const wait of [200, 1000, 2000, 4000, 8000, 60_000]) {
    await vi.advanceTimersByTimeAsync(wait);
    calls.push(fetchMembers.mock.calls.length);
  }
  expect(calls).toEqual([1, 2, 3, 4, 5, 5]);
  names.ensure('g', 'a');
  await vi.advanceTimersByTimeAsync(1000);
  expect(fetchMembers).toHaveBeenCalledTimes(5);
});

test('a changed name replaces the held one, and nothing outlives a change of the user', async () => {
  const { names } = setUp();
  names.ensure('g', 'a');
  await vi.advanceTimersByTimeAsync(200);
  names.update({ groupID: 'g', userID: 'a', nickname: 'New', faceURL: '' } as ImGroupMember);
  expect(names.get('g', 'a')?.name).toBe('New');
  names.ensure('g', 'late');
  vi.advanceTimersByTime(200);
  names.clear();
  await vi.advanceTimersByTimeAsync(0);
  expect(names.size).toBe(0);
});
