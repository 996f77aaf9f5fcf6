/*
 * Runs the badge on a fake fetch and a switchable user, as one scenario whose steps build on the
 * times stored before.
 */
import { expect, test, vi } from 'vitest';
import type { Moment } from '@/api/momentsApi';
import { createMomentsBadge } from './momentsBadge';

const post = (userID: string, createdAt: number) =>
  ({ author: { userID, nickname: '', faceURL: '' }, createdAt }) as Moment;

test('the dot shows what others posted since Moments was opened, for each user apart', async () => {
  let self = 'alice';
  const onChange = vi.fn<(hasNew: boolean) => void>();
  // Both lists count, but alice's own 300 is skipped: the newest is ben's 200, which beats the
  // initial 0. After markSeen stores 200, only 201 or later lights the dot.
  const fetchMoments = vi.fn<(author?: string) => Promise<Moment[]>>(async (author) =>
    author ? [post('10000', 50)] : [post('alice', 300), post('ben', 200)],
  );
  const badge = createMomentsBadge({ selfUserID: () => self, fetchMoments, onChange });
  const refreshed = async () => {
    await badge.refresh();
    return onChange.mock.lastCall?.[0];
  };
  expect(await refreshed()).toBe(true);
  badge.markSeen();
  expect(await refreshed()).toBe(false);
  fetchMoments.mockImplementation(async () => [post('chen', 201)]);
  expect(await refreshed()).toBe(true);
  // the open feed has loaded a post that came after the last look
  badge.markSeen();
  badge.markShown(205);
  fetchMoments.mockImplementation(async () => [post('chen', 205)]);
  expect(await refreshed()).toBe(false);

  fetchMoments.mockRejectedValueOnce(new Error('offline'));
  const calls = onChange.mock.calls.length;
  await badge.refresh();
  expect(onChange.mock.calls.length).toBe(calls);

  // The last look was alice's, so markSeen stores nothing for ben, and 205 is still new to him.
  self = 'ben';
  badge.markSeen();
  expect(await refreshed()).toBe(true);
});
