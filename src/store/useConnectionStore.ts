import { create } from 'zustand';
import { createListeners } from '@/base/emitter';
import { noteReconnect } from '@/base/reconnects';

export type ConnectionPhase = 'connecting' | 'disconnected' | 'connected' | 'syncing' | 'sessionInvalid';

interface ConnectionFacts {
  state: ConnectionPhase;
  /** percent of the running sync */
  syncProgress: number;
  /** the running or last sync is a full one */
  reinstall: boolean;
  /** the first sync of this session has ended, or was not needed */
  firstSyncSettled: boolean;
  /** What arrives cannot be stored on this device. */
  isStorageFull: boolean;
}

interface ConnectionState extends ConnectionFacts {
  onConnecting(): void;
  onConnectFailed(): void;
  onConnectSuccess(): void;
  onSyncStart(reinstall: boolean): void;
  onSyncProgress(progress: number): void;
  onSyncFinish(): void;
  onSyncFailed(isStorageFull?: boolean): void;
  onSessionReused(): void;
  onSessionInvalid(): void;
  reset(): void;
}

const START: ConnectionFacts = {
  state: 'connecting',
  syncProgress: 0,
  reinstall: true,
  firstSyncSettled: false,
  isStorageFull: false,
};

const synced = createListeners();

/**
 * Runs after each sync. What was asked for once and is then kept right by signals is asked for again there: nobody
 * has heard the signals that came while the connection was lost. Every such fact has its line, beside its store.
 */
export const onSynced = synced.listen;

export const useConnectionStore = create<ConnectionState>()((set) => {
  /** Nothing but the next session leads out of an invalid one. */
  const move = (facts: Partial<ConnectionFacts>) =>
    set((current) => (current.state === 'sessionInvalid' ? current : facts));
  const settle = (facts: Partial<ConnectionFacts> = {}) =>
    move({ state: 'connected', syncProgress: 0, firstSyncSettled: true, ...facts });

  return {
    ...START,
    onConnecting: () => move({ state: 'connecting', syncProgress: 0 }),
    onConnectFailed: () => move({ state: 'disconnected', syncProgress: 0 }),
    onConnectSuccess: () => move({ state: 'connected', syncProgress: 0 }),
    onSyncStart: (reinstall) => move({ state: 'syncing', reinstall, syncProgress: 0 }),
    onSyncProgress: (syncProgress) => move({ state: 'syncing', syncProgress }),
    onSyncFinish: () => {
      settle({ isStorageFull: false });
      synced.tell();
      noteReconnect();
    },
    onSyncFailed: (isStorageFull = false) => {
      settle(isStorageFull ? { isStorageFull } : {});
      // any other failure may be that of the connection
      if (isStorageFull) noteReconnect();
    },
    onSessionReused: () => settle(),
    onSessionInvalid: () => set({ state: 'sessionInvalid', syncProgress: 0 }),
    reset: () => set(START),
  };
});

/** While it lasts, many reads of the IM core fail. */
export const isSyncBusy = (facts: ConnectionFacts = useConnectionStore.getState()): boolean =>
  !facts.firstSyncSettled || facts.state === 'syncing';

const isSettled = (facts: ConnectionFacts) => !isSyncBusy(facts) || facts.state === 'sessionInvalid';

/** Resolves once no sync is running or will run any more. */
export function whenSyncSettled(): Promise<void> {
  if (isSettled(useConnectionStore.getState())) return Promise.resolve();
  return new Promise((resolve) => {
    const stop = useConnectionStore.subscribe((facts) => {
      if (!isSettled(facts)) return;
      stop();
      resolve();
    });
  });
}
