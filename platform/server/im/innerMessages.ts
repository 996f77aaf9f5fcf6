import { MESSAGE_ELEMENTS, type OutgoingMessage } from '@platform/wire';
import { fieldsOf, type JsonRecord, parseRecord } from '@/base/records';
import { partiesOf } from './conversationIds';
import type { Im } from './im';
import { type MessageRow, messageWriter } from './messageRecords';

/**
 * Leaves out fields of messages inside a message, however deep. To whom one was sent is nobody else's business; and
 * the app trusts what somebody sent to himself.
 */
export function withoutFields<T>(message: T, names: string[]): T {
  const text = JSON.stringify(message, (field, value) => {
    if (names.includes(field)) return undefined;
    const record = field === 'data' && typeof value === 'string' ? parseRecord(value) : null;
    return record ? JSON.stringify(withoutFields(record, names)) : value;
  });
  return JSON.parse(text);
}

/** What a quote shows of a message, which is in the element of its type. */
function wordsOf(contentType: number, message: object): unknown {
  const element: JsonRecord = fieldsOf(Reflect.get(message, MESSAGE_ELEMENTS[contentType] ?? 'notificationElem'));
  const { content, text, fileName, nickname, description, data, detail } = element;
  return content ?? text ?? fileName ?? nickname ?? data ?? description ?? detail;
}

/** What this person is called there, if he sent this message with these words. */
function senderOf(im: Im, { clientMsgID, sendID, contentType, ...message }: OutgoingMessage) {
  // all but its ID and type may be anything
  if (typeof sendID !== 'string') return undefined;
  const row = im.db.get<MessageRow>(
    'select * from im_messages where clientMsgID = ? and sendID = ? and contentType = ? and status < 4',
    clientMsgID,
    sendID,
    contentType,
  );
  if (!row) return undefined;
  const parties = partiesOf(row.conversationID);
  const write = messageWriter(im, row.conversationID, parties && 'groupID' in parties ? parties.groupID : '');
  const original = write(row, { userID: '', hasReadSeq: 0, peerReadSeq: 0 });
  if (wordsOf(contentType, message) !== wordsOf(contentType, original)) return undefined;
  return { sendID, senderNickname: original.senderNickname };
}

/**
 * A quoted message as others see it: one level, since replies to replies would grow until none can be sent, of a
 * history its title, and without a name when nobody of that name has said so.
 */
export function quoted(im: Im, message: OutgoingMessage, toSelf: boolean): OutgoingMessage {
  const quote = withoutFields(message, ['quoteMessage', 'multiMessage', ...(toSelf ? [] : ['recvID'])]);
  return toSelf ? quote : { ...quote, ...(senderOf(im, message) ?? { sendID: '', senderNickname: '' }) };
}
