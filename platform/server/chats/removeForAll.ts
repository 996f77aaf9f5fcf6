import { markMessagesGone } from '@platform/server/aiops/activityMarks';
import type { Platform } from '@platform/server/platform';
import { CUSTOM_MESSAGE_TYPE } from '@/messages/customTypes';
import { readersOf } from './conversationPeers';
import { dropPins } from './pins';

/** Takes messages away from everybody, and their pins with them; `userID` is one of those who take part. */
export function removeForAll({ db, im }: Platform, conversationID: string, seqs: number[], userID: string): void {
  db.transact(() => {
    im.remove(conversationID, seqs, 'all');
    markMessagesGone(db, conversationID, seqs);
    if (dropPins(db, conversationID, seqs) === 0) return;
    im.signal(readersOf(im, conversationID, userID), { customType: CUSTOM_MESSAGE_TYPE.PinUpdate, conversationID });
  });
}
