import type { Lane } from '@/base/lane';
import type { Connection } from './connection';
import type { Conversations } from './conversations';
import { isNoConnection } from './coreError';
import type { CoreEnvironment } from './environment';
import type { LocalDatabase } from './localDatabase';

const UNTOLD = 'reads';

interface ReadMarkParts {
  selfID: string;
  env: CoreEnvironment;
  db: LocalDatabase;
  lane: Lane;
  conversations: Conversations;
  request: Connection['request'];
}

/** Chats are read at once on this device; the server hears of it as soon as it can. */
export function createReadMarks({ selfID, env, db, lane, conversations, request }: ReadMarkParts) {
  const untold = new Set<string>();

  const saveUntold = () =>
    db.run('setVersionSync', {
      tableName: UNTOLD,
      entityID: selfID,
      versionID: '',
      version: 0,
      createTime: 0,
      uidList: [...untold],
    });

  async function tell(conversationID: string) {
    const seq = conversations.get(conversationID)?.hasReadSeq ?? 0;
    try {
      await request('markConversationMessageAsRead', { conversationID, seq });
    } catch (error) {
      if (!isNoConnection(error)) env.logError('im: a chat was not marked as read', error);
      if (!isNoConnection(error) || untold.has(conversationID)) return;
      untold.add(conversationID);
      await saveUntold();
      return;
    }
    if (untold.delete(conversationID)) await saveUntold();
  }

  return {
    async load() {
      const stored = await db.record<{ uidList: string[] }>('getVersionSync', UNTOLD, selfID);
      for (const conversationID of stored?.uidList ?? []) untold.add(conversationID);
    },
    async markConversationMessageAsRead(conversationID: string) {
      const isNews = await lane(async () => {
        const conversation = conversations.get(conversationID);
        if (!conversation) return false;
        const { maxSeq, hasReadSeq, unreadCount, groupAtType } = conversation;
        if (hasReadSeq >= maxSeq && unreadCount === 0 && groupAtType === 0) return false;
        await db.runOnMessages('markConversationAllMessageAsRead', conversationID, JSON.stringify(selfID));
        const read = { unreadCount: 0, groupAtType: 0 as const, hasReadSeq: Math.max(hasReadSeq, maxSeq) };
        await conversations.store([{ ...conversation, ...read }]);
        conversations.announceUnread();
        return true;
      });
      if (isNews) tell(conversationID).catch((error) => env.logError('im: a read mark was not kept', error));
    },
    async tellAll() {
      for (const conversationID of untold) await tell(conversationID);
    },
  };
}
