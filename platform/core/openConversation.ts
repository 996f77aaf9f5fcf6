import type { Lane } from '@/base/lane';
import { groupConversationID, pairConversationID } from '@/im/conversationIds';
import type { ImConversation, ImFriend, ImGroup, ImUser } from '@/im/types';
import type { Connection } from './connection';
import type { Conversations } from './conversations';
import type { LocalDatabase } from './localDatabase';
import { conversationRecord } from './records';

interface Parts {
  self(): ImUser;
  db: LocalDatabase;
  lane: Lane;
  conversations: Conversations;
  request: Connection['request'];
}

/** Exactly one of the two is not empty. */
export interface Target {
  userID: string;
  groupID: string;
}

type Face = Pick<ImConversation, 'showName' | 'faceURL'>;

const NAMELESS: Face = { showName: '', faceURL: '' };

/** Without `named` the server is not asked for an unknown name, which then comes with the first message. */
export type OpenConversation = (target: Target, options?: { named: boolean }) => Promise<ImConversation>;

/** The conversation with a person or group; a missing one is made, hidden until it holds a message. */
export function createOpenConversation({ self, db, lane, conversations, request }: Parts): OpenConversation {
  async function faceOfUser(userID: string, named: boolean): Promise<Face> {
    const { userID: selfID, nickname, faceURL } = self();
    if (userID === selfID) return { showName: nickname, faceURL };
    const friend = await db.record<ImFriend>('getFriendInfoByFriendUserID', userID, selfID);
    if (friend) return { showName: friend.remark || friend.nickname, faceURL: friend.faceURL };
    const [user] = named ? await request('getUsersInfo', [userID]) : [];
    return user ? { showName: user.nickname, faceURL: user.faceURL } : NAMELESS;
  }

  async function faceOfGroup(groupID: string, named: boolean): Promise<Face> {
    const stored = await db.record<ImGroup>('getGroupInfoByGroupID', groupID);
    const [group] = stored || !named ? [stored] : await request('getSpecifiedGroupsInfo', [groupID]);
    return group ? { showName: group.groupName, faceURL: group.faceURL } : NAMELESS;
  }

  return async ({ userID, groupID }, { named } = { named: true }) => {
    const conversationID = groupID ? groupConversationID(groupID) : pairConversationID(self().userID, userID);
    const known = conversations.get(conversationID);
    if (known) return known;
    // Without an answer the chat is nameless until its first message.
    const face = await (groupID ? faceOfGroup(groupID, named) : faceOfUser(userID, named)).catch(() => NAMELESS);
    const created = conversationRecord({
      conversationID,
      conversationType: groupID ? 3 : 1,
      userID: groupID ? '' : userID,
      groupID,
      ...face,
    });
    return lane(async () => {
      if (!conversations.get(conversationID)) await conversations.store([created]);
      return conversations.get(conversationID) ?? created;
    });
  };
}
