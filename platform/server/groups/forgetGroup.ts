import { dropPins } from '@platform/server/chats/pins';
import type { Platform } from '@platform/server/platform';
import { refundGroupPackets } from '@platform/server/wallet/packets';
import { groupConversationID } from '@/im/conversationIds';

/** The group was dismissed, whichever way: its link, settings and pins go, and what is left in its packets goes back. */
export function forgetGroup(platform: Platform, groupID: string): void {
  const { db } = platform;
  db.run('delete from groupExtras where groupID = ?', groupID);
  db.run('delete from groupPumps where groupID = ?', groupID);
  dropPins(db, groupConversationID(groupID));
  refundGroupPackets(platform, groupID);
}
