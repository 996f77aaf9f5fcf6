/*
 * Keeps a short copy of the chats list in local storage and paints it at the next start. Hydration
 * reads and checks the copy, fills the stores where they are still empty, and then starts a writer
 * that follows both stores and saves after a pause. The unread total and the running writer are
 * module state, so there is one of each at a time. Stopping the writer also cancels a write that
 * is waiting.
 */
import { VqBoot } from '@/base/plugins';
import { readLocal, writeLocal } from '@/base/storage';
import type { ImConversation } from '@/im/types';
import { bootMark } from '@/mobile/perf/bootMark';
import { totalUnreadOf } from '@/notifications/badges';
import { useConversationStore } from '@/store/useConversationStore';
import { type SelfInfo, useUserStore } from '@/store/useUserStore';

/**
 * Part of the key and of the content. Raising it makes snapshots in an older shape go unread.
 */
const CONVERSATION_SNAPSHOT_VERSION = 2;
const SNAPSHOT_ROWS = 30;
const WRITE_DELAY_MS = 1000;

/** The chats list of the last session, so that the next start can paint it before the IM core has loaded. */
interface ConversationSnapshot {
  v: number;
  at: number;
  list: ImConversation[];
  self?: SelfInfo;
  unreadTotal: number;
}

let unreadTotal: number | null = null;
let stopWriter: (() => void) | null = null;

const keyOf = (userID: string) => `vq.convSnap.v${CONVERSATION_SNAPSHOT_VERSION}.${userID}` as const;

/** The unread total of the snapshot read at start, until the live list has loaded. */
export const getSnapshotUnreadTotal = () => unreadTotal;

function readConversationSnapshot(userID: string): Pick<ConversationSnapshot, 'list' | 'self'> | null {
  // Cleared first, so that no early return leaves the total of an earlier read.
  unreadTotal = null;
  const text = readLocal(keyOf(userID));
  if (!text) return null;
  try {
    const snapshot = JSON.parse(text) as Partial<ConversationSnapshot> | null;
    if (snapshot?.v !== CONVERSATION_SNAPSHOT_VERSION) return null;
    if (!Array.isArray(snapshot.list) || snapshot.list.length === 0) return null;
    unreadTotal = typeof snapshot.unreadTotal === 'number' ? snapshot.unreadTotal : null;
    // The profile is kept only if it belongs to the user asked for; the list is used either way.
    return { list: snapshot.list, self: snapshot.self?.userID === userID ? snapshot.self : undefined };
  } catch {
    return null;
  }
}

/** Paints the user's last chats list, then keeps the snapshot current. */
export function hydrateConversationSnapshot(userID: string): void {
  // With this flag nothing is read, and no writer starts either.
  if (VqBoot.hasFlag('snap=0')) return;
  const snapshot = readConversationSnapshot(userID);
  // A list that is already there is newer than the snapshot and must not be painted over.
  if (snapshot && useConversationStore.getState().conversationList.length === 0) {
    const { selfInfo, updateSelfInfo } = useUserStore.getState();
    if (snapshot.self && !selfInfo.userID) updateSelfInfo(snapshot.self);
    // conversationListLoaded stays untouched, so the writer does not take the painted rows for a
    // live list.
    useConversationStore.setState({ conversationList: snapshot.list });
    bootMark('web:snapshot-hydrated');
  }
  startSnapshotWriter(userID, totalUnreadOf);
}

function startSnapshotWriter(userID: string, totalOf: (list: ImConversation[]) => number): void {
  // Ends the writer of an earlier user, which would otherwise go on writing under that user's key.
  stopSnapshotWriter();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const write = () => {
    const { conversationList } = useConversationStore.getState();
    const { selfInfo } = useUserStore.getState();
    const snapshot: ConversationSnapshot = {
      v: CONVERSATION_SNAPSHOT_VERSION,
      at: Date.now(),
      list: conversationList.slice(0, SNAPSHOT_ROWS),
      ...(selfInfo.userID === userID && { self: selfInfo }),
      unreadTotal: totalOf(conversationList),
    };
    writeLocal(keyOf(userID), JSON.stringify(snapshot));
  };
  const writeSoon = () => {
    // Before the live list has loaded, the store may hold just the painted 30 rows, and a write
    // would replace the full unread total with theirs.
    if (!useConversationStore.getState().conversationListLoaded) return;
    // Each change restarts the delay, so a burst ends in one write of the latest state.
    clearTimeout(timer);
    timer = setTimeout(write, WRITE_DELAY_MS);
  };
  const stops = [
    useConversationStore.subscribe((now, before) => {
      // The second condition catches the moment of loading, when the flag may change while the
      // list stays the same object.
      if (now.conversationList !== before.conversationList || !before.conversationListLoaded) writeSoon();
    }),
    // the next start shows the own name and picture before it has asked for them
    useUserStore.subscribe((now, before) => {
      if (now.selfInfo !== before.selfInfo && now.selfInfo.userID === userID) writeSoon();
    }),
  ];
  stopWriter = () => {
    for (const stop of stops) stop();
    clearTimeout(timer);
  };
}

export function stopSnapshotWriter(): void {
  // Calling this without a running writer does nothing.
  stopWriter?.();
  stopWriter = null;
}
