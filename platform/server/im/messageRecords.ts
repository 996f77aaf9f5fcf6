/*
 * Turns stored message rows into the records that clients get, each written for one viewer. A
 * writer is made for one conversation and then called per row; it adds the sender's name and face,
 * the read state and the parsed element. An empty groupID marks a chat between two people and
 * decides the receiver, session type and conversation ID.
 */
import { MESSAGE_ELEMENTS } from '@platform/wire';
import { groupConversationID } from '@/im/conversationIds';
import { CHAT_CONTENT_TYPES, type ImMessage, MESSAGE_STATUS, type MessageStatus, SESSION_TYPE } from '@/im/types';
import { shortHistory } from '@/messages/forwardedHistory';
import { peerOf } from './conversationIds';
import type { Im } from './im';
import { userRow } from './users';

export interface MessageRow {
  conversationID: string;
  seq: number;
  sendID: string;
  clientMsgID: string;
  serverMsgID: string;
  platformID: number;
  contentType: number;
  /** JSON text of the message's one element */
  content: string;
  ex: string;
  sendTime: number;
  createTime: number;
  status: MessageStatus;
  quiet: 0 | 1;
}

/** For whom a message is written out, and what has been read of the conversation. */
export interface Viewer {
  userID: string;
  hasReadSeq: number;
  peerReadSeq: number;
}

/**
 * Stands in atUserList among the user IDs and calls everybody.
 */
export const EVERYONE = 'AtAllTag';

function elementOf(row: MessageRow, viewerID: string, isWhole: boolean): Partial<ImMessage> {
  // Must come before the parsing: removeMessages leaves an empty content, on which JSON.parse
  // would throw. Rows that rowsFor marks as hidden still have their content, and it is held back
  // here.
  if (row.status === MESSAGE_STATUS.deleted) return {};
  const element = JSON.parse(row.content);
  if (row.contentType === CHAT_CONTENT_TYPES.atText) {
    const named: string[] = element.atUserList;
    // Worked out anew for each viewer, over the false that was stored. Senders are not called by
    // their own message, even when they name everybody.
    element.isAtSelf = row.sendID !== viewerID && (named.includes(viewerID) || named.includes(EVERYONE));
  }
  if (row.contentType === CHAT_CONTENT_TYPES.merge && !isWhole) {
    return { mergeElem: shortHistory(element, row.content.length) };
  }
  // Types without an element of their own are written as notices.
  return { [MESSAGE_ELEMENTS[row.contentType] ?? 'notificationElem']: element };
}

/**
 * Writes out messages of one conversation; names are looked up once for each sender. Forwarded histories are whole only
 * for those who open them.
 */
export function messageWriter(im: Im, conversationID: string, groupID: string, { isWhole = false } = {}) {
  // Lives as long as the writer, so a writer that is kept would go on showing old names.
  const senders = new Map<string, { senderNickname: string; senderFaceUrl: string }>();

  const senderOf = (userID: string) => {
    let sender = senders.get(userID);
    if (!sender) {
      const user = userRow(im, userID);
      // Rows of former members match too, so their messages keep the nickname they had in the
      // group.
      const inGroup = groupID
        ? im.db.get<{ nickname: string }>(
            'select nickname from im_group_members where groupID = ? and userID = ?',
            groupID,
            userID,
          )
        : undefined;
      // An empty group nickname falls back to the user's own; the face always comes from the user.
      sender = { senderNickname: inGroup?.nickname || user?.nickname || '', senderFaceUrl: user?.faceURL ?? '' };
      senders.set(userID, sender);
    }
    return sender;
  };

  return (row: MessageRow, viewer: Viewer): ImMessage => {
    // One's own message is read once the other side has got that far. With peerReadSeq 10 and
    // hasReadSeq 15, message 12 is unread if the viewer sent it and read if he received it.
    const own = row.sendID === viewer.userID;
    return {
      clientMsgID: row.clientMsgID,
      serverMsgID: row.serverMsgID,
      seq: row.seq,
      sendID: row.sendID,
      recvID: groupID ? '' : peerOf(conversationID, row.sendID),
      groupID,
      sessionType: groupID ? SESSION_TYPE.group : SESSION_TYPE.single,
      contentType: row.contentType,
      status: row.status,
      isRead: row.seq <= (own ? viewer.peerReadSeq : viewer.hasReadSeq),
      sendTime: row.sendTime,
      createTime: row.createTime,
      ...senderOf(row.sendID),
      senderPlatformID: row.platformID,
      ex: row.ex,
      localEx: '',
      conversationID: groupID ? groupConversationID(groupID) : conversationID,
      ...elementOf(row, viewer.userID, isWhole),
    };
  };
}
