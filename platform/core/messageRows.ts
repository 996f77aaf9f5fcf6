/*
 * Translates between messages as the app knows them and the flat rows of a message table. On the
 * way in, the one element that fits the content type becomes JSON text and missing fields get
 * defaults; on the way out, it is unpacked under the same name. Both directions therefore depend
 * on the same choice of element name.
 */
import { MESSAGE_ELEMENTS } from '@platform/wire';
import type { ImMessage, MessageStatus, SessionType } from '@/im/types';
import { shortHistory } from '@/messages/forwardedHistory';

/** A row of a conversation's message table. `content` is the JSON text of the message's one element. */
export interface MessageRow {
  clientMsgID: string;
  serverMsgID: string;
  sendID: string;
  /** the group's ID in groups */
  recvID: string;
  senderPlatformID: number;
  senderNickname: string;
  senderFaceURL: string;
  sessionType: SessionType;
  msgFrom: number;
  contentType: number;
  content: string;
  isRead: boolean;
  status: MessageStatus;
  /**
   * 0 while the message has no seq, which is why readers ask for `seq > 0` before they compare.
   */
  seq: number;
  sendTime: number;
  createTime: number;
  attachedInfo: string;
  ex: string;
  localEx: string;
  isReact: boolean;
  isExternalExtensions: boolean;
  msgFirstModifyTime: number;
}

export interface StoredRow extends MessageRow {
  /** For rows without a seq: the greatest seq that was stored before them. */
  vqAnchor: number | null;
}

/**
 * All types from 1000 on share one element; smaller ones are looked up, and one without an entry
 * is stored with no content.
 */
const elementNameOf = (contentType: number) =>
  contentType >= 1000 ? 'notificationElem' : MESSAGE_ELEMENTS[contentType];

function contentOf(message: ImMessage): string {
  const name = elementNameOf(message.contentType);
  const element = name && message[name];
  return element ? JSON.stringify(element) : '';
}

/**
 * Group and recipient share the column `recvID`. The group is chosen with `||`, because toMessage
 * gives pair chats an empty groupID, which `??` would take and so lose the recipient.
 */
export function toRow(message: ImMessage): MessageRow {
  return {
    clientMsgID: message.clientMsgID,
    serverMsgID: message.serverMsgID ?? '',
    sendID: message.sendID ?? '',
    recvID: message.groupID || message.recvID || '',
    senderPlatformID: message.senderPlatformID ?? 0,
    senderNickname: message.senderNickname ?? '',
    senderFaceURL: message.senderFaceUrl ?? '',
    sessionType: message.sessionType,
    msgFrom: 100,
    contentType: message.contentType,
    content: contentOf(message),
    isRead: message.isRead ?? false,
    status: message.status,
    seq: message.seq ?? 0,
    sendTime: message.sendTime,
    createTime: message.createTime,
    attachedInfo: message.attachedInfoElem ? JSON.stringify(message.attachedInfoElem) : '',
    ex: message.ex ?? '',
    localEx: message.localEx ?? '',
    isReact: false,
    isExternalExtensions: false,
    msgFirstModifyTime: 0,
  };
}

export function toMessage(conversationID: string, row: MessageRow): ImMessage {
  // The session type tells what `recvID` means: with 3, a value of `g1` becomes the groupID and
  // the message's recvID stays empty; otherwise it is the recipient.
  const inGroup = row.sessionType === 3;
  const name = elementNameOf(row.contentType);
  // Rows without content, such as deleted ones, give a message without an element instead of
  // failing in the parser.
  const element = name && row.content ? { [name]: JSON.parse(row.content) } : {};
  // what is not sent yet goes out as it is
  if (element.mergeElem && row.seq > 0) element.mergeElem = shortHistory(element.mergeElem, row.content.length);
  // The conversation's ID is no column of the row, so the caller has to name the table it read
  // from.
  return {
    clientMsgID: row.clientMsgID,
    serverMsgID: row.serverMsgID,
    seq: row.seq,
    sendID: row.sendID,
    recvID: inGroup ? '' : row.recvID,
    groupID: inGroup ? row.recvID : '',
    sessionType: row.sessionType,
    contentType: row.contentType,
    status: row.status,
    isRead: row.isRead,
    sendTime: row.sendTime,
    createTime: row.createTime,
    senderNickname: row.senderNickname,
    senderFaceUrl: row.senderFaceURL,
    senderPlatformID: row.senderPlatformID,
    ex: row.ex ?? '',
    localEx: row.localEx ?? '',
    conversationID,
    ...(row.attachedInfo ? { attachedInfoElem: JSON.parse(row.attachedInfo) } : {}),
    ...element,
  };
}
