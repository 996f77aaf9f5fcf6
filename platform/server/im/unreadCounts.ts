import type { Im } from './im';

/**
 * Unread messages of a user in the seqs after `after` up to `upTo`. What was counted once is kept, so that a busy
 * conversation costs only its new messages; only stored states are kept.
 */
export function countUnread(im: Im, userID: string, conversationID: string, after: number, upTo: number): number {
  if (upTo <= after) return 0;
  const known = im.unread.get(conversationID)?.get(userID);
  const start = known?.after === after && known.upTo <= upTo ? known : { upTo: after, count: 0 };
  let { count } = start;
  if (start.upTo < upTo) {
    count +=
      im.db.get<{ n: number }>(
        `select count(*) as n from im_messages m where conversationID = ?1 and seq > ?2 and seq <= ?3 and sendID <> ?4
         and status < 4 and quiet = 0 and (contentType < 1000 or contentType = 1400) and not exists
         (select 1 from im_deleted d where d.userID = ?4 and d.conversationID = ?1 and d.seq = m.seq)`,
        conversationID,
        start.upTo,
        upTo,
        userID,
      )?.n ?? 0;
    im.db.afterCommit(() => {
      const ofConversation = im.unread.get(conversationID) ?? new Map();
      im.unread.set(conversationID, ofConversation.set(userID, { after, upTo, count }));
    });
  }
  return count;
}

/** To be called when messages that may have been counted change or go. */
export function recountUnread(im: Im, conversationID: string): void {
  im.unread.delete(conversationID);
  im.db.afterCommit(() => im.unread.delete(conversationID));
}
