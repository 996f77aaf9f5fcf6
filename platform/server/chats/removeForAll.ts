import { markMessagesGone } from '@platform/server/aiops/activityMarks';
import type { Platform } from '@platform/server/platform';
import { receiverIn } from './conversationPeers';
import { dropPins } from './pins';

/** Takes messages away from everybody, and their pins with them; `userID` is one of those who take part. */
export function removeForAll({ db, im }: Platform, conversationID: string, seqs: number[], userID: string): void {
  db.transact(() => {
    im.remove(conversationID, seqs, 'all');
    markMessagesGone(db, conversationID, seqs);
    if (dropPins(db, conversationID, seqs) === 0) return;
    const to = receiverIn(conversationID, userID);
    const readers = 'groupID' in to ? im.membersOf(to.groupID) : [...new Set([userID, to.recvID])];
    im.signal(readers, { customType: 'pin_update', conversationID });
  });
}
