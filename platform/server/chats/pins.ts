/*
 * Keeps the pins of conversations, each with a full JSON copy of its message, so a list can be
 * shown without fetching the messages. The owner column separates shared pins from personal ones,
 * and the reading query joins both for one person. Since the copies do not follow the messages by
 * themselves, whoever edits or removes a message must also call `renewPins` or `dropPins`.
 */
import type { Db } from '@platform/server/database';
import type { ImMessage } from '@/im/types';

/**
 * The key allows a message once per owner: it can be pinned for everybody and for one person at
 * the same time, as two rows.
 */
export const pinTables = `
  create table if not exists pins (
    conversationID text not null,
    ownerID text not null,
    seq integer not null,
    messageID text not null,
    message text not null,
    operatorID text not null,
    pinnedAt integer not null,
    primary key (conversationID, ownerID, messageID)
  ) strict;
`;

/** '' owns what everybody in the conversation sees. */
export const EVERYBODY = '';

interface PinRow {
  conversationID: string;
  ownerID: string;
  seq: number;
  messageID: string;
  /** JSON text of the server's own copy */
  message: string;
  operatorID: string;
}

/** The length of each, in bytes. */
export const pinLengths = (db: Db, conversationID: string, ownerID: string) =>
  db
    .all<{ bytes: number }>(
      'select octet_length(message) as bytes from pins where conversationID = ? and ownerID = ?',
      conversationID,
      ownerID,
    )
    .map(({ bytes }) => bytes);

export const isPinned = (db: Db, conversationID: string, ownerID: string, messageID: string) =>
  db.get(
    'select 1 from pins where conversationID = ? and ownerID = ? and messageID = ?',
    conversationID,
    ownerID,
    messageID,
  ) !== undefined;

/**
 * A pin that exists already is replaced as a whole, so it gets the new operator and time and moves
 * to the top of the list.
 */
export function addPin(db: Db, conversationID: string, ownerID: string, message: ImMessage, operatorID: string) {
  db.run(
    `insert or replace into pins (conversationID, ownerID, seq, messageID, message, operatorID, pinnedAt)
     values (?, ?, ?, ?, ?, ?, ?)`,
    conversationID,
    ownerID,
    message.seq,
    message.clientMsgID,
    JSON.stringify(message),
    operatorID,
    Date.now(),
  );
}

/** Everybody's pins and the reader's own, the latest first. */
export function pinsFor(db: Db, conversationID: string, userID: string) {
  // `seq` decides the order of pins made in the same millisecond.
  const rows = db.all<PinRow>(
    `select * from pins where conversationID = ? and ownerID in ('', ?) order by pinnedAt desc, seq desc`,
    conversationID,
    userID,
  );
  // The copy is parsed for single fields and also handed out as the stored text. A message pinned
  // in both ways appears twice, with `pinType` 1 and 0.
  return rows.map((row) => {
    const message = JSON.parse(row.message) as ImMessage;
    return {
      messageID: row.messageID,
      messageContent: row.message,
      messageType: message.contentType,
      messageSeq: row.seq,
      messageSendTime: message.sendTime,
      sessionType: message.sessionType,
      pinType: row.ownerID === EVERYBODY ? 1 : 0,
      operatorID: row.operatorID,
      senderID: message.sendID,
      senderName: message.senderNickname,
    };
  });
}

/** Leaves what was pinned for both to one of them alone; without `messageID` all of it. */
export const leavePins = (db: Db, conversationID: string, userID: string, messageID?: string) =>
  db.run(
    `update or replace pins set ownerID = ? where conversationID = ? and ownerID = '' and (?3 is null or messageID = ?3)`,
    userID,
    conversationID,
    messageID ?? null,
  ).changes;

/** Without `seqs` all pins of the conversation. */
export function dropPins(db: Db, conversationID: string, seqs?: number[]) {
  // Only a missing list means all. An empty one goes on to the query below and deletes nothing.
  if (!seqs) return db.run('delete from pins where conversationID = ?', conversationID).changes;
  // The list travels as one JSON text, such as [3,7], so the statement stays the same for any
  // number of messages.
  return db.run(
    'delete from pins where conversationID = ? and seq in (select value from json_each(?))',
    conversationID,
    JSON.stringify(seqs),
  ).changes;
}

/**
 * Changes the copy for every owner who pinned the message. Time and operator stay, so the order of
 * the list does too.
 */
export const renewPins = (db: Db, conversationID: string, message: ImMessage) =>
  db.run(
    'update pins set message = ? where conversationID = ? and seq = ?',
    JSON.stringify(message),
    conversationID,
    message.seq,
  ).changes;
