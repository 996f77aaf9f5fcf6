import { namesService } from '@platform/server/names';
import { MESSAGE_ELEMENTS, type OutgoingMessage } from '@platform/wire';
import { z } from 'zod';
import { fieldsOf, type JsonRecord, parseRecord } from '@/base/records';
import { type ImMessage, MERGED_MESSAGES_MAX } from '@/im/types';
import { withoutImageGroup } from '@/messages/messageMedia';
import { partiesOf } from './conversationIds';
import type { Im } from './im';
import { type MessageRow, messageWriter } from './messageRecords';
import { withOwnMedia } from './ownMedia';
import { userRow } from './users';

/** A message inside another one: all but its ID and type may be anything. */
export const innerMessage = z.looseObject({ clientMsgID: z.string(), contentType: z.number() });

export const historyElement = z.object({
  title: z.string().default(''),
  abstractList: z.array(z.string()).max(MERGED_MESSAGES_MAX).default([]),
  multiMessage: z.array(innerMessage).max(MERGED_MESSAGES_MAX),
});

/** Whose message holds the others. */
export interface Forwarder {
  im: Im;
  senderID: string;
  /** Nobody else reads it: everything stays as it is. */
  toSelf: boolean;
}

/**
 * Leaves out fields of messages inside a message, however deep. To whom one was sent is nobody else's business; and
 * the app trusts what somebody sent to himself.
 */
export function withoutFields<T>(message: T, names: readonly string[]): T {
  const text = JSON.stringify(message, (field, value) => {
    if (names.includes(field)) return undefined;
    const record = field === 'data' && typeof value === 'string' ? parseRecord(value) : null;
    return record ? JSON.stringify(withoutFields(record, names)) : value;
  });
  return JSON.parse(text);
}

/** Messages in a message are looked at by themselves. */
const INNER = ['multiMessage', 'quoteMessage'];
/** What else would tell the app a name. */
const NAMING = ['nickname', 'faceURL', 'groupID'];

const elementOf = (contentType: number) => MESSAGE_ELEMENTS[contentType] ?? 'notificationElem';

/** All that a message says, since a list of what apps show of it would miss something. */
function wordsOf({ contentType, ex = '', ...message }: OutgoingMessage): string {
  const element = JSON.stringify(Reflect.get(message, elementOf(contentType)), (field, value) =>
    // is another one for everybody
    field === 'isAtSelf' || INNER.includes(field) ? undefined : value,
  );
  return JSON.stringify([contentType, element, ex]);
}

type Speaker = Pick<OutgoingMessage, 'sendID' | 'senderNickname' | 'groupID' | 'sendTime'>;

const sealOf = (im: Im, { sendID, senderNickname, groupID, sendTime, ...message }: OutgoingMessage) =>
  im.seal(JSON.stringify([sendID, senderNickname, groupID, sendTime, wordsOf(message)]));

function writtenOut(im: Im, row: MessageRow, isWhole: boolean): ImMessage {
  const parties = partiesOf(row.conversationID);
  const groupID = parties && 'groupID' in parties ? parties.groupID : '';
  return messageWriter(im, row.conversationID, groupID, { isWhole })(row, {
    userID: '',
    hasReadSeq: 0,
    peerReadSeq: 0,
  });
}

/** Who sent this message with these words, and when; undefined when nobody of that name has. */
function speakerOf(message: OutgoingMessage & { seal?: unknown }, { im, senderID }: Forwarder): Speaker | undefined {
  const { clientMsgID, sendID, contentType } = message;
  if (typeof sendID !== 'string' || !sendID) return undefined;
  // forwarded before: the original may have been changed or deleted since
  if (message.seal === sealOf(im, message)) return { sendID };
  const row = im.db.get<MessageRow>(
    'select * from im_messages where clientMsgID = ? and sendID = ? and contentType = ? and status < 4',
    clientMsgID,
    sendID,
    contentType,
  );
  const original = row && writtenOut(im, row, !message.mergeElem?.count);
  // of an album, one picture may have been saved alone
  if (original && [original, withoutImageGroup(original)].some((said) => wordsOf(said) === wordsOf(message))) {
    const { senderNickname, groupID, sendTime } = original;
    return { sendID, senderNickname, groupID, sendTime };
  }
  if (sendID !== senderID) return undefined;
  return { sendID, senderNickname: userRow(im, sendID)?.nickname ?? '', groupID: '' };
}

/**
 * A message inside another one, under the name of whoever has said so or without any. `kept`: what stays of its element,
 * where that is not all.
 */
function named(message: OutgoingMessage, forwarder: Forwarder, kept: JsonRecord = {}): OutgoingMessage {
  const speaker = speakerOf(message, forwarder);
  if (!speaker && forwarder.toSelf) return message;
  const { clientMsgID, contentType } = message;
  const own = Object.entries(message).filter(([field]) => !field.endsWith('Elem') || field === elementOf(contentType));
  const shown = { ...Object.fromEntries(own), clientMsgID, contentType };
  if (!speaker) return { ...withoutFields(shown, NAMING), sendID: '', senderNickname: '' };
  const said = { ...shown, ...kept, ...speaker };
  // as it is stored: the address of a file that is gone is left out
  const stored = withOwnMedia(forwarder.im, withoutFields(said, INNER));
  return Object.assign(said, { seal: sealOf(forwarder.im, stored) });
}

/**
 * A quoted message as others see it: one level, since replies to replies would grow until none can be sent, and of a
 * history nothing but that it is one.
 */
export const quoted = (message: OutgoingMessage, forwarder: Forwarder): OutgoingMessage =>
  named(withoutFields(message, [...INNER, ...(forwarder.toSelf ? [] : ['recvID'])]), forwarder);

/** A forwarded message as others see it, with those inside it. */
export function forwarded(message: OutgoingMessage, forwarder: Forwarder): JsonRecord {
  const isHistory = elementOf(message.contentType) === 'mergeElem';
  const given = isHistory ? historyElement.safeParse(message.mergeElem).data : undefined;
  const history = given && { mergeElem: historyOf(given, forwarder) };
  const { mergeElem: _, quoteElem, ...shown } = named(message, forwarder, history);
  const quote = quoteElem && innerMessage.safeParse(fieldsOf(message.quoteElem).quoteMessage).data;
  return {
    ...shown,
    ...history,
    ...(quote && { quoteElem: { ...quoteElem, quoteMessage: quoted(quote, forwarder) } }),
  };
}

/**
 * What somebody wrote down of forwarded messages stays only when each of them has its speaker. Of the service they speak
 * by themselves.
 */
export function historyOf({ title, abstractList, multiMessage }: z.infer<typeof historyElement>, forwarder: Forwarder) {
  const messages = multiMessage.map((message) => forwarded(message, forwarder));
  const isNamed = messages.length > 0 && messages.every(({ sendID }) => sendID);
  const isTrue = forwarder.toSelf || (isNamed && !namesService(title));
  return {
    title: isTrue ? title : '',
    abstractList: isTrue ? abstractList : [],
    multiMessage: messages,
  };
}
