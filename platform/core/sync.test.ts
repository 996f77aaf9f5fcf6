import type { SyncPart, WelcomeFrame } from '@platform/wire';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createLane } from '@/base/lane';
import { createSync } from './sync';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a part that is answered after another one has failed leaves the next connection alone', async () => {
  const drop = vi.fn();
  const asked: SyncPart[] = [];
  const nothing = () => {};
  const parts = { friends: nothing, blacks: nothing, friendRequests: nothing };
  const sync = createSync({
    env: {
      after(ms: number, run: () => void) {
        const timer = setTimeout(run, ms);
        return () => clearTimeout(timer);
      },
      logError: nothing,
    },
    lane: createLane(),
    emit: nothing,
    connection: {
      drop,
      async request(_: 'sync', { part }: { part: SyncPart }, { apply }: { apply(answer: object): Promise<boolean> }) {
        const more = !asked.includes(part);
        asked.push(part);
        if (part === 'friends') throw new Error('not stored');
        await new Promise((resolve) => setTimeout(resolve, 100));
        return apply({ items: [], gone: [], more });
      },
    },
    conversations: { announceChanged: nothing, announceUnread: nothing },
    incoming: { holdMessages: () => nothing, missedSignals: nothing, conversationStates: nothing },
    friends: { sync: parts },
    groups: { sync: { groups: nothing, groupRequests: nothing, adminRequests: nothing } },
  } as unknown as Parameters<typeof createSync>[0]);

  await sync.begin({ full: false, ver: 1, epoch: '' } as WelcomeFrame);
  await vi.advanceTimersByTimeAsync(50);
  expect(drop).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(drop).toHaveBeenCalledTimes(1);
  expect(new Set(asked).size).toBe(asked.length);
});
