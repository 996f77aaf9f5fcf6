import { create } from 'zustand';
import { fetchMomentNotifySummary, type MomentAuthor, readMomentNotifications } from '@/api/momentsApi';
import { createFreshReads } from '@/base/singleFlight';
import { onSynced } from './useConnectionStore';

interface MomentNotifyFacts {
  unreadCount: number;
  countCapped: boolean;
  /** who was heard from last */
  actors: MomentAuthor[];
  /** counts the signals of new notifications */
  newSignalSeq: number;
}

interface MomentNotifyState extends MomentNotifyFacts {
  refresh(): Promise<void>;
  applyNewNotifySignal(count?: number): void;
  markAllRead(before?: number): Promise<void>;
}

const EMPTY: MomentNotifyFacts = { unreadCount: 0, countCapped: false, actors: [], newSignalSeq: 0 };

let isRefreshing = false;
const { read, noteChange } = createFreshReads();

export const useMomentNotifyStore = create<MomentNotifyState>()((set, get) => ({
  ...EMPTY,
  refresh: async () => {
    if (isRefreshing) return;
    isRefreshing = true;
    const { newSignalSeq } = get();
    try {
      const { unreadCount = 0, countCapped, actors = [] } = (await read(fetchMomentNotifySummary)).data ?? {};
      set((state) => ({
        // A signal that came meanwhile knows better.
        unreadCount: state.newSignalSeq === newSignalSeq ? unreadCount : state.unreadCount,
        countCapped: countCapped === true,
        actors,
      }));
    } catch (error) {
      console.error('[moments] notify summary failed', error);
    } finally {
      isRefreshing = false;
    }
  },
  applyNewNotifySignal: (count) => {
    set(({ newSignalSeq, unreadCount }) => ({ newSignalSeq: newSignalSeq + 1, unreadCount: count ?? unreadCount }));
    void get().refresh();
  },
  markAllRead: async (before) => {
    try {
      const { unreadCount = 0 } = (await readMomentNotifications(before)).data ?? {};
      noteChange();
      set({ unreadCount, countCapped: false, actors: [] });
    } catch (error) {
      console.error('[moments] notify read-all failed', error);
    }
  },
}));

onSynced(() => void useMomentNotifyStore.getState().refresh());
