/*
 * Checks that the count takes the larger of two sources, and that a source which hangs or fails
 * counts as zero instead of blocking the result.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { countUnsentMessages } from './unstoredTexts';

const getUnsentMessages = vi.hoisted(() => vi.fn());
vi.mock('@/im/imsdk', () => ({ IMSDK: { getUnsentMessages } }));
const countKeptMessages = vi.hoisted(() => vi.fn());
vi.mock('./unstoredMedia', () => ({ countKeptMessages }));

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test.each([
  ['in another tab', async () => ({ data: [] }), async () => 2, 2],
  ['while the core is busy', () => new Promise(() => {}), async () => 1, 1],
  ['where no files can be stored', async () => ({ data: [{}] }), () => Promise.reject(new Error()), 1],
])('a sign-out counts messages that failed %s', async (_, ofThisTab, kept, expected) => {
  getUnsentMessages.mockImplementation(ofThisTab);
  countKeptMessages.mockImplementation(kept);
  const counting = countUnsentMessages();
  // Lets the time limit run out for the core that never answers; its 0 then loses to the 1 kept
  // message.
  await vi.advanceTimersByTimeAsync(1000);
  expect(await counting).toBe(expected);
});
