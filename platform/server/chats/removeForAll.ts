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
    unpinForAll({ db, im }, conversationID, seqs, userID);
  });
}

function unpinForAll({ db, im }: Pick<Platform, 'db' | 'im'>, conversationID: string, seqs: number[], userID: string) {
  if (dropPins(db, conversationID, seqs) === 0) return;
  im.signal(readersOf(im, conversationID, userID), { customType: CUSTOM_MESSAGE_TYPE.PinUpdate, conversationID });
}

/** Before all messages of an account go: what it wrote stays pinned nowhere. */
export function unpinAllOf(platform: Platform, userID: string): void {
  const pinned = platform.db.all<{ conversationID: string; seqs: string }>(
    `select conversationID, json_group_array(seq) as seqs from pins where message ->> 'sendID' = ?
     group by conversationID`,
    userID,
  );
  for (const { conversationID, seqs } of pinned) unpinForAll(platform, conversationID, JSON.parse(seqs), userID);
}
