import { newMessageID } from '@platform/messageID';
import type { ConvState } from '@platform/wire';
import { CHAT_CONTENT_TYPES, FIRST_NOTICE_TYPE, type ImMessage, NOTICE_TYPE, RECEIVE_OPTION } from '@/im/types';
import { CODE } from './codes';
import {
  type ConversationRow,
  conversationRow,
  lastSeqOf,
  requireSide,
  type SideRow,
  sideRows,
  stateWriter,
  viewerOf,
} from './conversations';
import type { Device } from './devices';
import { requireMember } from './groups';
import { afterwards, type Im, tell } from './im';
import { ImError } from './imError';
import { EVERYONE, type MessageRow, messageWriter } from './messageRecords';
import { countUnread, recountUnread } from './unreadCounts';

interface NewMessage {
  sendID: string;
  contentType: number;
  /** JSON text of the element */
  content: string;
  clientMsgID?: string;
  platformID?: number;
  createTime?: number;
  ex?: string;
  /** unread for nobody, no web push */
  quiet?: boolean;
  /** an earlier time, for seed data */
  at?: number;
  /** the sending connection: it gets the message as its answer */
  from?: Device;
}

const HISTORY_LIMIT = 500;
/** `groupAtType` of a chat with an announcement that was not read; 1 to 3 say that one was named. */
const ANNOUNCED = 4;
/** A page that is longer stops the server while it is written, and the device while it is read. */
const HISTORY_BYTES = 2 * 1024 * 1024;
/** Forwarded histories are read, but only their first lines are written: they count for a quarter. */
const SHORTENED_DIVISOR = 4;
/** What the sender has filled, as long as it is in an answer: there `ex` is a text inside a text. */
const WRITTEN_BYTES = `octet_length(json_quote(ex))
  + octet_length(content) / iif(contentType = ${CHAT_CONTENT_TYPES.merge}, ${SHORTENED_DIVISOR}, 1)`;

/** Gives a message its place in the conversation, then tells everybody who takes part. */
export function storeMessage(im: Im, conversation: ConversationRow, message: NewMessage): MessageRow {
  const { conversationID, groupID } = conversation;
  const ver = im.clock.tick();
  // strictly rising: a message must never fall behind the moment at which somebody deleted the chat
  const sendTime = Math.max(message.at ?? im.now(), conversation.lastTime + 1);
  const row: MessageRow = {
    conversationID,
    seq: conversation.maxSeq + 1,
    sendID: message.sendID,
    clientMsgID: message.clientMsgID ?? newMessageID(sendTime),
    serverMsgID: newMessageID(sendTime),
    platformID: message.platformID ?? 0,
    contentType: message.contentType,
    content: message.content,
    ex: message.ex ?? '',
    sendTime,
    createTime: message.createTime ?? sendTime,
    status: 2,
    quiet: message.quiet ? 1 : 0,
  };
  im.db.run(
    `insert into im_messages (conversationID, seq, sendID, clientMsgID, serverMsgID, platformID, contentType, content,
     ex, sendTime, createTime, quiet) values (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    conversationID,
    row.seq,
    row.sendID,
    row.clientMsgID,
    row.serverMsgID,
    row.platformID,
    row.contentType,
    row.content,
    row.ex,
    sendTime,
    row.createTime,
    row.quiet,
  );
  im.db.run(
    'update im_conversations set maxSeq = ?, lastTime = ?, ver = ? where conversationID = ?',
    row.seq,
    sendTime,
    ver,
    conversationID,
  );
  im.host.holdFiles(row.serverMsgID, row.content);
  const stored = { ...conversation, maxSeq: row.seq, lastTime: sendTime };
  if (groupID && row.contentType === CHAT_CONTENT_TYPES.atText) markMentioned(im, row, ver);

  const write = messageWriter(im, conversationID, groupID);
  const stateOf = stateWriter(im, stored);
  const countsForOthers =
    !message.quiet && (row.contentType < FIRST_NOTICE_TYPE || row.contentType === NOTICE_TYPE.official);
  const plain = write(row, { userID: '', hasReadSeq: 0, peerReadSeq: 0 });
  for (const side of sideRows(im, conversationID)) {
    if (side.endSeq !== null) continue;
    const { userID } = side;
    if (im.devices.of(userID).size > 0) {
      const record = write(row, { userID, hasReadSeq: side.hasReadSeq, peerReadSeq: 0 });
      const { latestMsg: _, ...state } = stateOf(side, record);
      tell(im, [userID], 'message', { message: record, conversation: state }, { ver, except: message.from });
    }
    if (countsForOthers && userID !== row.sendID && side.recvMsgOpt === RECEIVE_OPTION.notify) {
      afterwards(im, 'web push', () => im.host.push(userID, plain, () => totalUnread(im, userID)));
    }
  }
  return row;
}

/** Whom the content of a message calls. */
const calledBy = (content: string): ReadonlySet<string> => new Set(JSON.parse(content).atUserList);

/** 1: by name, 2: with everybody, 3: both. */
const mentionOf = (called: ReadonlySet<string>, userID: string): number =>
  (called.has(userID) ? 1 : 0) | (called.has(EVERYONE) ? 2 : 0);

/** Remembers who is named; being named twice or by everybody adds up until the chat is read. */
function markMentioned(im: Im, row: MessageRow, ver: number): void {
  const called = calledBy(row.content);
  if (called.size === 0) return;
  for (const side of sideRows(im, row.conversationID)) {
    const mention = mentionOf(called, side.userID);
    if (side.userID === row.sendID || side.endSeq !== null || mention === 0) continue;
    const before = side.groupAtType === ANNOUNCED ? 0 : side.groupAtType;
    setAtType(im, side, before | mention, ver);
  }
}

/** The messages after `seq` that call somebody. */
const callsAfter = (im: Im, conversationID: string, seq: number) =>
  im.db
    .all<Pick<MessageRow, 'seq' | 'sendID' | 'content'>>(
      'select seq, sendID, content from im_messages where conversationID = ? and seq > ? and contentType = ? and status < 4',
      conversationID,
      seq,
      CHAT_CONTENT_TYPES.atText,
    )
    .map(({ content, ...row }) => ({ ...row, called: calledBy(content) }));

/** How those of them that this user has not read name him. */
const mentionIn = (calls: ReturnType<typeof callsAfter>, { userID, hasReadSeq }: SideRow): number =>
  calls
    .filter(({ seq, sendID }) => seq > hasReadSeq && sendID !== userID)
    .reduce((sum, { called }) => sum | mentionOf(called, userID), 0);

/** Whom only a message has named that is gone now, nobody calls any more. */
function recountMentions(im: Im, conversationID: string, ver: number): void {
  const sides = sideRows(im, conversationID).filter(
    ({ groupAtType }) => groupAtType !== 0 && groupAtType !== ANNOUNCED,
  );
  if (sides.length === 0) return;
  const calls = callsAfter(im, conversationID, Math.min(...sides.map(({ hasReadSeq }) => hasReadSeq)));
  for (const side of sides) {
    const mention = mentionIn(calls, side);
    if (mention !== side.groupAtType) setAtType(im, side, mention, ver);
  }
}

/** What is left of a side's `groupAtType`: a device that was away tells late how far its user had read. */
export function atTypeLeft(im: Im, side: SideRow): number {
  const { conversationID, groupAtType, hasReadSeq, endSeq } = side;
  // Whoever has left cannot read what came since.
  if (groupAtType === 0 || endSeq !== null) return 0;
  if (groupAtType !== ANNOUNCED) return mentionIn(callsAfter(im, conversationID, hasReadSeq), side);
  const announcement = im.db.get(
    'select 1 from im_messages where conversationID = ? and seq > ? and contentType = ? and status < 4',
    conversationID,
    hasReadSeq,
    NOTICE_TYPE.announcement,
  );
  return announcement ? ANNOUNCED : 0;
}

/** Members who have not been named since they last read see that there is a new announcement. */
export function markAnnounced(im: Im, conversationID: string, byUserID: string): void {
  for (const side of sideRows(im, conversationID)) {
    if (side.userID === byUserID || side.endSeq !== null || side.groupAtType !== 0) continue;
    setAtType(im, side, ANNOUNCED, im.clock.tick());
  }
}

function setAtType(im: Im, side: SideRow, groupAtType: number, ver: number): void {
  im.db.run(
    'update im_user_conversations set groupAtType = ?, ver = ? where userID = ? and conversationID = ?',
    groupAtType,
    ver,
    side.userID,
    side.conversationID,
  );
}

/** What the badge of the app shows: muted chats do not count. */
export function totalUnread(im: Im, userID: string): number {
  const chats = im.db.all<SideRow & { maxSeq: number }>(
    `select s.*, min(c.maxSeq, coalesce(s.endSeq, c.maxSeq)) as maxSeq from im_user_conversations s
     join im_conversations c on c.conversationID = s.conversationID
     where s.userID = ? and s.recvMsgOpt = 0 and c.maxSeq > s.hasReadSeq`,
    userID,
  );
  let total = 0;
  for (const { conversationID, hasReadSeq, minSeq, maxSeq } of chats) {
    total += countUnread(im, userID, conversationID, Math.max(hasReadSeq, minSeq - 1), maxSeq);
  }
  return total;
}

/** A stored message as its sender sees it, with the state of his conversation. */
export function sentMessage(im: Im, row: MessageRow): { message: ImMessage; conversation: ConvState } {
  const { conversation, side } = requireSide(im, row.sendID, row.conversationID);
  const write = messageWriter(im, conversation.conversationID, conversation.groupID);
  const message = write(row, viewerOf(im, conversation, side));
  const isNewest = row.status < 4 && row.seq === lastSeqOf(conversation, side);
  return { message, conversation: stateWriter(im, conversation)(side, isNewest ? message : undefined) };
}

/** Messages of a conversation by seq for one user; deleted ones come as stubs. */
export function rowsFor(
  im: Im,
  side: SideRow,
  conversation: ConversationRow,
  where: string,
  ...values: (string | number)[]
) {
  const rows = im.db.all<MessageRow & { hidden: 0 | 1 }>(
    `select m.*, exists (select 1 from im_deleted d where d.userID = ?1 and d.conversationID = m.conversationID
     and d.seq = m.seq) as hidden from im_messages m where conversationID = ?2 and seq >= ?3 and seq <= ?4 and ${where}`,
    side.userID,
    conversation.conversationID,
    side.minSeq,
    lastSeqOf(conversation, side),
    ...values,
  );
  const write = messageWriter(im, conversation.conversationID, conversation.groupID);
  const viewer = viewerOf(im, conversation, side);
  return rows.map(({ hidden, ...row }) => write(hidden ? { ...row, status: 4, ex: '' } : row, viewer));
}

export function history(
  im: Im,
  userID: string,
  argument: { conversationID: string; count: number; before?: number; after?: number },
): { messages: ImMessage[] } {
  const { conversation, side } = requireSide(im, userID, argument.conversationID);
  const { after, before = conversation.maxSeq + 1 } = argument;
  const low = Math.max(side.minSeq, after === undefined ? 1 : after + 1);
  const high = Math.min(lastSeqOf(conversation, side), after === undefined ? before - 1 : conversation.maxSeq);
  const sizes = im.db.all<{ seq: number; bytes: number }>(
    `select seq, ${WRITTEN_BYTES} as bytes from im_messages where conversationID = ? and seq between ? and ?
     order by seq ${after === undefined ? 'desc' : 'asc'} limit ?`,
    conversation.conversationID,
    low,
    high,
    Math.min(argument.count, HISTORY_LIMIT),
  );
  const seqs = withinBytes(sizes).map(({ seq }) => seq);
  if (seqs.length === 0) return { messages: [] };
  const where = 'seq between ?5 and ?6 order by seq';
  const read = rowsFor(im, side, conversation, where, Math.min(...seqs), Math.max(...seqs));
  // The first lines of a history may be nearly all of it: those are counted as they are written.
  const written = read.map((message) => ({
    message,
    bytes: message.mergeElem ? Buffer.byteLength(JSON.stringify(message.mergeElem)) : 0,
  }));
  const fitting = after === undefined ? withinBytes(written.reverse()).reverse() : withinBytes(written);
  return { messages: fitting.map(({ message }) => message) };
}

/** The first ones that fit into a page, at least one. */
function withinBytes<T extends { bytes: number }>(rows: T[]): T[] {
  let total = 0;
  const end = rows.findIndex(({ bytes }) => {
    total += bytes;
    return total > HISTORY_BYTES;
  });
  return end < 0 ? rows : rows.slice(0, Math.max(end, 1));
}

/** Deletes messages for everybody in the conversation, or for one user who takes or took part in it. */
export function removeMessages(im: Im, conversationID: string, seqs: number[], forUser: string | 'all'): void {
  const conversation =
    forUser === 'all' ? conversationRow(im, conversationID) : requireSide(im, forUser, conversationID).conversation;
  if (!conversation || seqs.length === 0) return;
  const ver = im.clock.tick();
  for (const seq of new Set(seqs)) {
    if (forUser === 'all') {
      const removed = im.db.get<{ serverMsgID: string }>(
        `update im_messages set status = 4, content = '', ex = '', changed = ?
         where conversationID = ? and seq = ? and status < 4 returning serverMsgID`,
        ver,
        conversationID,
        seq,
      );
      if (removed) im.host.holdFiles(removed.serverMsgID, '');
    } else if (seq > 0 && seq <= conversation.maxSeq) {
      im.db.run('insert or ignore into im_deleted values (?, ?, ?, ?)', forUser, conversationID, seq, ver);
    }
  }
  recountUnread(im, conversationID);
  if (forUser === 'all') recountMentions(im, conversationID, ver);
  touch(im, conversationID, forUser, ver);
  tellChanged(im, conversation, seqs, ver, forUser);
}

export function editText(im: Im, conversationID: string, seq: number, text: string): void {
  const conversation = conversationRow(im, conversationID);
  const ver = im.clock.tick();
  const { changes } = im.db.run(
    `update im_messages set content = ?, ex = '{"edited":true}', changed = ?
     where conversationID = ? and seq = ? and contentType = 101 and status < 4`,
    JSON.stringify({ content: text }),
    ver,
    conversationID,
    seq,
  );
  if (!conversation || changes === 0) throw new ImError(CODE.badArgument, 'no such text message');
  touch(im, conversationID, 'all', ver);
  tellChanged(im, conversation, [seq], ver, 'all');
}

/** Devices that are away read the conversation's new state with their next sync. */
function touch(im: Im, conversationID: string, forUser: string | 'all', ver: number): void {
  if (forUser === 'all') im.db.run('update im_conversations set ver = ? where conversationID = ?', ver, conversationID);
  else {
    im.db.run(
      'update im_user_conversations set ver = ? where userID = ? and conversationID = ?',
      ver,
      forUser,
      conversationID,
    );
  }
}

function tellChanged(im: Im, conversation: ConversationRow, seqs: number[], ver: number, forUser: string | 'all') {
  const { conversationID } = conversation;
  const stateOf = stateWriter(im, conversation);
  for (const side of sideRows(im, conversationID)) {
    if ((forUser !== 'all' && side.userID !== forUser) || im.devices.of(side.userID).size === 0) continue;
    const items = rowsFor(im, side, conversation, 'seq in (select value from json_each(?5))', JSON.stringify(seqs));
    if (items.length === 0) continue;
    tell(im, [side.userID], 'change', { conversationID, items, conversation: stateOf(side) }, { ver });
  }
}

/** May the user read the conversation now? Whoever left a group may not. */
export function takesPart(im: Im, userID: string, conversationID: string): boolean {
  try {
    const { conversation } = requireSide(im, userID, conversationID);
    if (conversation.groupID) requireMember(im, conversation.groupID, userID);
    return true;
  } catch (error) {
    if (error instanceof ImError) return false;
    throw error;
  }
}

/** 0: there is none */
export const lastSeqFrom = (im: Im, conversationID: string, sendID: string, contentTypes: readonly number[]): number =>
  im.db.get<{ seq: number }>(
    `select seq from im_messages where conversationID = ? and sendID = ? and status < 4
     and contentType in (select value from json_each(?)) order by seq desc limit 1`,
    conversationID,
    sendID,
    JSON.stringify(contentTypes),
  )?.seq ?? 0;

/** One message as nobody in particular sees it, when this user takes part in the conversation and may read it. */
export const messageFor = (im: Im, userID: string, conversationID: string, seq: number): ImMessage | null =>
  takesPart(im, userID, conversationID) ? readableMessage(im, userID, conversationID, seq) : null;

/** The same also for those who have left, as far as they can scroll. */
export function readableMessage(im: Im, userID: string, conversationID: string, seq: number): ImMessage | null {
  const { conversation, side } = requireSide(im, userID, conversationID);
  if (seq < side.minSeq || seq > lastSeqOf(conversation, side)) return null;
  const row = im.db.get<MessageRow>(
    `select * from im_messages where conversationID = ?1 and seq = ?2 and status < 4 and not exists
     (select 1 from im_deleted d where d.userID = ?3 and d.conversationID = ?1 and d.seq = ?2)`,
    conversationID,
    seq,
    userID,
  );
  const nobody = { userID: '', hasReadSeq: 0, peerReadSeq: 0 };
  return row ? messageWriter(im, conversationID, conversation.groupID, { isWhole: true })(row, nobody) : null;
}
