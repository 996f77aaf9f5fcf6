/*
 * Writes notices into conversations as stored messages. Both exports open the conversation first,
 * of a group or of a pair, and pass it with the acting user as sender to one helper, which wraps
 * the detail and stores the row.
 */
import { NOTICE_TYPE, type NoticeType } from '@/im/types';
import { type ConversationRow, openGroupConversation, openPair } from './conversations';
import type { Im } from './im';
import type { MessageRow } from './messageRecords';
import { storeMessage } from './messages';
import { named } from './users';

function post(
  im: Im,
  conversation: ConversationRow,
  sendID: string,
  contentType: NoticeType,
  detail: object,
): MessageRow {
  // JSON within JSON: a reader parses the content, then parses its `detail` string once more.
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
  type: NoticeType,
  detail: object = {},
): MessageRow {
  // The spread comes last, so an `opUser` in the detail would replace the acting user.
  return post(im, openGroupConversation(im, groupID), byUserID, type, { opUser: named(im, byUserID), ...detail });
}

export const postFriendNotice = (im: Im, byUserID: string, friendID: string) =>
  post(im, openPair(im, byUserID, friendID), byUserID, NOTICE_TYPE.friendAdded, {});
