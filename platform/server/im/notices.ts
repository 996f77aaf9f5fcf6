import { type ConversationRow, openGroupConversation, openPair } from './conversations';
import type { Im } from './im';
import type { MessageRow } from './messageRecords';
import { storeMessage } from './messages';
import { named } from './users';

export const NOTICE = {
  friendAdded: 1201,
  groupCreated: 1501,
  groupInfoChanged: 1502,
  memberLeft: 1504,
  newOwner: 1507,
  membersRemoved: 1508,
  membersInvited: 1509,
  memberJoined: 1510,
  groupDismissed: 1511,
  memberMuted: 1512,
  memberUnmuted: 1513,
  allMuted: 1514,
  allUnmuted: 1515,
  announcement: 1519,
  groupRenamed: 1520,
} as const;

type Notice = (typeof NOTICE)[keyof typeof NOTICE];

function post(im: Im, conversation: ConversationRow, sendID: string, contentType: Notice, detail: object): MessageRow {
  return storeMessage(im, conversation, {
    sendID,
    contentType,
    content: JSON.stringify({ detail: JSON.stringify(detail) }),
  });
}

/** Sent in the acting user's name, so that one's own action neither notifies nor counts. */
export function postGroupNotice(
  im: Im,
  groupID: string,
  byUserID: string,
  type: Notice,
  detail: object = {},
): MessageRow {
  return post(im, openGroupConversation(im, groupID), byUserID, type, { opUser: named(im, byUserID), ...detail });
}

export const postFriendNotice = (im: Im, byUserID: string, friendID: string) =>
  post(im, openPair(im, byUserID, friendID), byUserID, NOTICE.friendAdded, {});
