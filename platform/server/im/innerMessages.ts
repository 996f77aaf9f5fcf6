import { MESSAGE_ELEMENTS, type OutgoingMessage } from '@platform/wire';
import type { ImMessage } from '@/im/types';
import type { Im } from './im';
import { parseObject } from './ownMedia';

/**
 * Leaves out fields of messages inside a message, however deep. To whom one was sent is nobody else's business; and
 * the app trusts what somebody sent to himself.
 */
export function withoutFields<T>(message: T, names: string[]): T {
  const text = JSON.stringify(message, (field, value) => {
    if (names.includes(field)) return undefined;
    const record = field === 'data' && typeof value === 'string' ? parseObject(value) : null;
    return record ? JSON.stringify(withoutFields(record, names)) : value;
  });
  return JSON.parse(text);
}

/** What a quote shows of a message. */
function wordsOf(message: Partial<ImMessage>): unknown {
  const { textElem, atTextElem, quoteElem, fileElem, cardElem, locationElem, customElem } = message;
  return (
    textElem?.content ??
    atTextElem?.text ??
    quoteElem?.text ??
    fileElem?.fileName ??
    cardElem?.nickname ??
    locationElem?.description ??
    customElem?.data
  );
}

/** Did this person send this message? */
function isGenuine(im: Im, { clientMsgID, sendID, ...message }: OutgoingMessage): boolean {
  // all but its ID and type may be anything
  if (typeof sendID !== 'string') return false;
  const stored = im.db.get<{ contentType: number; content: string }>(
    'select contentType, content from im_messages where clientMsgID = ? and sendID = ? and status < 4',
    clientMsgID,
    sendID,
  );
  if (stored?.contentType !== message.contentType) return false;
  const element = MESSAGE_ELEMENTS[stored.contentType] ?? 'notificationElem';
  return wordsOf(message) === wordsOf({ [element]: JSON.parse(stored.content) });
}

/**
 * A quoted message as others see it: one level, since replies to replies would grow until none can be sent, and
 * without a name when nobody of that name has said so.
 */
export function quoted(im: Im, message: OutgoingMessage, toSelf: boolean): OutgoingMessage {
  const quote = withoutFields(message, toSelf ? ['quoteMessage'] : ['quoteMessage', 'recvID']);
  return toSelf || isGenuine(im, message) ? quote : { ...quote, sendID: '', senderNickname: '' };
}
