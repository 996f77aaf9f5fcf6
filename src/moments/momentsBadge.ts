import { create } from 'zustand';
import { fetchMomentList, type Moment } from '@/api/momentsApi';
import { readLocal, writeLocal } from '@/base/storage';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { OFFICIAL_ACCOUNT_ID } from '@/format/names';
import { selfUserID, useUserStore } from '@/store/useUserStore';

const REFRESH_EVERY_MS = 5 * 60_000;

const seenAtKey = (userID: string) => `VREL_MOMENTS_SEEN_AT_${userID}` as const;

const readSeenAt = (userID: string): number => Number(readLocal(seenAtKey(userID))) || 0;

/** Several tabs write it: it only grows. */
function writeSeenAt(userID: string, time: number): void {
  if (time > readSeenAt(userID)) writeLocal(seenAtKey(userID), `${time}`);
}

/** Time of the newest post by somebody else; 0 when there is none. */
export const latestOtherMomentAt = (moments: readonly Moment[], selfUserID: string): number =>
  Math.max(0, ...moments.filter(({ author }) => author.userID !== selfUserID).map(({ createdAt }) => createdAt));

interface BadgeDeps {
  selfUserID(): string;
  /** newest posts of friends, or of one author */
  fetchMoments(authorID?: string): Promise<readonly Moment[]>;
  onChange(hasNew: boolean): void;
}

/** Tells whether others have posted since the user last opened Moments. */
export function createMomentsBadge({ selfUserID, fetchMoments, onChange }: BadgeDeps) {
  /** of the last look that succeeded */
  let latest: { userID: string; at: number } | undefined;
  let isRunning = false;

  return {
    async refresh(): Promise<void> {
      const userID = selfUserID();
      if (isRunning || !userID) return;
      isRunning = true;
      try {
        const lists = await Promise.all([fetchMoments(), fetchMoments(OFFICIAL_ACCOUNT_ID)]);
        if (selfUserID() !== userID) return;
        latest = { userID, at: latestOtherMomentAt(lists.flat(), userID) };
        onChange(latest.at > readSeenAt(userID));
      } catch (error) {
        diagLog(`moments badge refresh failed, keeping previous value: ${describeError(error)}`, 'warn');
      } finally {
        isRunning = false;
      }
    },
    /** The user has the posts up to this time before their eyes. */
    markShown(at: number): void {
      const userID = selfUserID();
      writeSeenAt(userID, at);
      if (latest?.userID === userID) onChange(latest.at > readSeenAt(userID));
    },
    markSeen(): void {
      const userID = selfUserID();
      // what nobody has looked at yet may still be new
      if (latest?.userID === userID) writeSeenAt(userID, latest.at || Date.now());
      onChange(false);
    },
  };
}

const useBadgeStore = create(() => ({ hasNew: false }));

const badge = createMomentsBadge({
  selfUserID,
  fetchMoments: async (authorID) => (await fetchMomentList(0, '', authorID)).data?.moments ?? [],
  onChange: (hasNew) => useBadgeStore.setState({ hasNew }),
});

export const useMomentsHasNew = () => useBadgeStore(({ hasNew }) => hasNew);

/** Called when the user opens Moments. */
export const markMomentsSeen = () => badge.markSeen();

/** Called whenever the open feed has something newer: the last look for new posts may have been before it. */
export const markMomentsShown = badge.markShown;

/** Looks now, whenever the app comes to the front, and now and then while it is there. Gives the function that stops. */
export function startMomentsBadge(): () => void {
  const refresh = () => {
    if (document.visibilityState === 'visible') void badge.refresh();
  };
  refresh();
  const timer = setInterval(refresh, REFRESH_EVERY_MS);
  document.addEventListener('visibilitychange', refresh);
  // the app starts before it knows who is signed in
  const stopWatching = useUserStore.subscribe(({ selfInfo }, before) => {
    if (selfInfo.userID !== before.selfInfo.userID) refresh();
  });
  return () => {
    clearInterval(timer);
    document.removeEventListener('visibilitychange', refresh);
    stopWatching();
  };
}
