import type { ImConversation } from '@/im/types';
import { isSameConversation } from './conversationState';
import type { CoreEnvironment } from './environment';
import type { LocalDatabase } from './localDatabase';
import { conversationRecord } from './records';

export interface Conversations {
  load(): Promise<void>;
  get(conversationID: string): ImConversation | undefined;
  all(): ImConversation[];
  /** Writes what differs and announces it, new ones apart from changed ones; with `held` only notes the IDs there. */
  store(next: ImConversation[], held?: Set<string>): Promise<void>;
  announceChanged(conversationIDs: Iterable<string>): void;
  /** After a database method that changes the row by itself. */
  reread(conversationID: string): Promise<void>;
  /** Forgets every conversation, here and in the database. */
  clear(): Promise<void>;
  /** Tells the unread total when it has changed since last told. */
  announceUnread(): void;
}

const isShown = (conversation: ImConversation | undefined) => !!conversation && conversation.latestMsgSendTime > 0;

/** All conversations of the user, in memory and written through. */
export function createConversations(db: LocalDatabase, emit: CoreEnvironment['emit']): Conversations {
  const known = new Map<string, ImConversation>();
  /** Shown as they are here, though the storage, full perhaps, has none or an older state of them. */
  const unwritten = new Map<string, 'added' | 'changed'>();
  let unreadTold = 0;

  const unreadTotal = () =>
    [...known.values()].reduce(
      (total, { recvMsgOpt, latestMsgSendTime, unreadCount }) =>
        recvMsgOpt < 2 && latestMsgSendTime > 0 ? total + unreadCount : total,
      0,
    );

  function remember(next: ImConversation[], held?: Set<string>) {
    const changed: ImConversation[] = [];
    const appeared: ImConversation[] = [];
    for (const after of next) {
      const before = known.get(after.conversationID);
      known.set(after.conversationID, after);
      if (isShown(after) && !isShown(before)) appeared.push(after);
      // Once it is hidden, it matters to the app only by its `ex`, which holds the mark of a deleted chat.
      else if (isShown(after) || isShown(before) || after.ex !== (before?.ex ?? '')) changed.push(after);
    }
    if (held) {
      for (const { conversationID } of [...changed, ...appeared]) held.add(conversationID);
      return;
    }
    if (changed.length > 0) emit('OnConversationChanged', changed);
    if (appeared.length > 0) emit('OnNewConversation', appeared);
  }

  return {
    async load() {
      for (const row of await db.list<ImConversation>('getAllConversationListToSync')) {
        known.set(row.conversationID, conversationRecord(row));
      }
      unreadTold = unreadTotal();
    },
    get: (conversationID) => known.get(conversationID),
    all: () => [...known.values()],
    async store(next, held) {
      const latest = new Map(next.map((conversation) => [conversation.conversationID, conversation]));
      const added: ImConversation[] = [];
      const changed: ImConversation[] = [];
      for (const conversation of latest.values()) {
        const before = known.get(conversation.conversationID);
        const missing = unwritten.get(conversation.conversationID);
        if (!before || missing === 'added') added.push(conversation);
        else if (missing || !isSameConversation(before, conversation)) changed.push(conversation);
      }
      const writes: Promise<void>[] = [];
      if (added.length > 0) writes.push(db.run('batchInsertConversationList', added));
      if (changed.length > 0) writes.push(db.run('batchUpdateConversationList', changed));
      remember([...changed, ...added], held);
      // The next sync writes it then.
      for (const { conversationID } of changed) unwritten.set(conversationID, 'changed');
      for (const { conversationID } of added) unwritten.set(conversationID, 'added');
      await Promise.all(writes);
      for (const { conversationID } of [...changed, ...added]) unwritten.delete(conversationID);
    },
    announceChanged(conversationIDs) {
      const changed = [...conversationIDs].flatMap((id) => known.get(id) ?? []);
      if (changed.length > 0) emit('OnConversationChanged', changed);
    },
    async reread(conversationID) {
      const row = await db.record<ImConversation>('getConversation', conversationID);
      if (!row) return;
      const after = conversationRecord(row);
      const before = known.get(conversationID);
      if (!before || !isSameConversation(before, after)) remember([after]);
    },
    async clear() {
      await db.run('deleteAllConversation');
      known.clear();
      unwritten.clear();
    },
    announceUnread() {
      const total = unreadTotal();
      if (total === unreadTold) return;
      unreadTold = total;
      emit('OnTotalUnreadMessageCountChanged', total);
    },
  };
}
