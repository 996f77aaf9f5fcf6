/*
 * Works out whether the chat list shows rows, a skeleton, the empty text or a failure. The hook
 * gathers facts from the two stores, a pure function turns them into a phase, and a debouncer kept
 * for the life of the component may hold the earlier phase a little longer.
 */
import { useState } from 'react';
import { serverNow } from '@/base/serverClock';
import { type ConnectionPhase, useConnectionStore } from '@/store/useConnectionStore';
import { useConversationStore } from '@/store/useConversationStore';
import type { AsyncStatus } from '@/ui/AsyncView';
import { useRedrawAt } from '@/ui/useRedrawAt';

type ListPhase = 'list' | 'skeleton' | 'empty' | 'failed';

export const LIST_PHASE_STATES: Record<ListPhase, AsyncStatus> = {
  list: 'data',
  skeleton: 'loading',
  empty: 'empty',
  failed: 'error',
};

interface ListFacts {
  count: number;
  loadFailed: boolean;
  loaded: boolean;
  connection: ConnectionPhase;
  /** the first sync has ended */
  settled: boolean;
}

const isOnline = (connection: ConnectionPhase) => connection !== 'disconnected' && connection !== 'sessionInvalid';

export function conversationListPhaseOf({ count, loadFailed, loaded, connection, settled }: ListFacts): ListPhase {
  // Chats that are there win over everything else, even a failed load or a lost connection.
  if (count > 0) return 'list';
  // Without a connection since the sign-in, nobody knows yet whether there are chats.
  if (loadFailed || (connection === 'disconnected' && !settled)) return 'failed';
  // "No chats" is believed while online only when connected, loaded and settled all hold. Offline
  // nothing more can come, so a settled, empty list is `empty` at once.
  const mayStillFill = isOnline(connection) && !(connection === 'connected' && loaded && settled);
  return mayStillFill ? 'skeleton' : 'empty';
}

const LIST_PHASE_HOLD_MS = 800;

/**
 * Lets a change to "loading" or "no chats" through only when it lasts: both come and go while a sync starts, and
 * with every attempt to connect.
 */
export class ListPhaseDebouncer {
  /**
   * Unset until the first update, which therefore passes without a hold.
   */
  private shown?: ListPhase;
  private candidate?: { phase: ListPhase; since: number };

  constructor(private readonly hold = LIST_PHASE_HOLD_MS) {}

  update(phase: ListPhase, now: number): { phase: ListPhase; recheckIn?: number } {
    const isPassing = phase === 'skeleton' || phase === 'empty';
    // Leaving `list` is not held: rows that are gone cannot be kept on show. `list` and `failed`
    // pass at once from any phase.
    if (isPassing && this.shown && this.shown !== 'list' && this.shown !== phase) {
      // The clock starts with the first sight of a phase and runs on while it repeats; a different
      // passing phase starts it anew.
      if (this.candidate?.phase !== phase) this.candidate = { phase, since: now };
      const held = now - this.candidate.since;
      if (held < this.hold) return { phase: this.shown, recheckIn: this.hold - held };
    }
    // Reached also when the phase equals the shown one, which drops a waiting candidate.
    this.shown = phase;
    this.candidate = undefined;
    return { phase };
  }
}

export function useConversationListPhase(): ListPhase {
  const count = useConversationStore(({ conversationList }) => conversationList.length);
  const loadFailed = useConversationStore(({ conversationLoadFailed }) => conversationLoadFailed);
  const loaded = useConversationStore(({ conversationListLoaded }) => conversationListLoaded);
  const connection = useConnectionStore(({ state }) => state);
  const settled = useConnectionStore(({ firstSyncSettled }) => firstSyncSettled);
  // One debouncer must outlive the renders, since it remembers what was shown.
  const [debouncer] = useState(() => new ListPhaseDebouncer());

  const facts = { count, loadFailed, loaded, connection, settled };
  const now = serverNow();
  const { phase, recheckIn } = debouncer.update(conversationListPhaseOf(facts), now);
  // If no store changes during the hold, nothing else would cause the render that lets the held
  // phase through.
  useRedrawAt(recheckIn && now + recheckIn);
  return phase;
}
