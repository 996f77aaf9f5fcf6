/*
 * Reads and opens conversations and writes the state that a user is shown of them. A conversation
 * is one shared row plus one `SideRow` for each user, and most values shown depend on both.
 * `requireSide` is the gate for requests: it checks the ID, opens an unused pair if needed and
 * returns both rows. `stateWriter` then turns a conversation and a side into a `ConvState`, with
 * the range from `minSeq` to `lastSeqOf` deciding which messages count.
 */
import type { ConvState } from '@platform/wire';
import { groupConversationID, pairConversationID } from '@/im/conversationIds';
import type { ImMessage } from '@/im/types';
import { CODE } from './codes';
import { partiesOf, peerOf } from './conversationIds';
import { friendRow } from './friends';
import { groupRow } from './groups';
import type { Im } from './im';
import { ImError } from './imError';
import { type MessageRow, messageWriter, type Viewer } from './messageRecords';
import { countUnread } from './unreadCounts';
import { requireUser, userRow } from './users';

export interface ConversationRow {
  conversationID: string;
  /**
   * 1 for a pair, 3 for a group; `groupID` is '' in a pair.
   */
  type: 1 | 3;
  groupID: string;
  maxSeq: number;
  lastTime: number;
}

/** One user's side of a conversation. */
export interface SideRow {
  userID: string;
  conversationID: string;
  hasReadSeq: number;
  /** how far the peer knows of it, while that is not all */
  toldReadSeq: number | null;
  /** the first message that the user sees */
  minSeq: number;
  /** the last one, for somebody who left a group */
  endSeq: number | null;
  /** what the group was called and looked like when this user left: what came later is none of his business */
  endName: string | null;
  endFace: string | null;
  recvMsgOpt: 0 | 1 | 2;
  isPinned: 0 | 1;
  ex: string;
  groupAtType: 0 | 1 | 2 | 3 | 4;
  /** the chat's place in the list while no message is left; 0 = hidden */
  keepTime: number;
}

export const conversationRow = (im: Im, conversationID: string) =>
  im.db.get<ConversationRow>('select * from im_conversations where conversationID = ?', conversationID);

export const sideRow = (im: Im, userID: string, conversationID: string) =>
  im.db.get<SideRow>(
    'select * from im_user_conversations where userID = ? and conversationID = ?',
    userID,
    conversationID,
  );

/** Everybody who takes part, or took part: those have an `endSeq`. */
export const sideRows = (im: Im, conversationID: string) =>
  im.db.all<SideRow>('select * from im_user_conversations where conversationID = ?', conversationID);

function createConversation(im: Im, conversationID: string, groupID: string): ConversationRow {
  im.db.run(
    'insert into im_conversations (conversationID, type, groupID, ver) values (?, ?, ?, ?)',
    conversationID,
    groupID ? 3 : 1,
    groupID,
    im.clock.tick(),
  );
  // Mirrors the row just inserted, before any message, and saves reading it back.
  return { conversationID, type: groupID ? 3 : 1, groupID, maxSeq: 0, lastTime: 0 };
}

export function openPair(im: Im, a: string, b: string): ConversationRow {
  const conversationID = pairConversationID(a, b);
  const known = conversationRow(im, conversationID);
  // Opening twice is harmless: the existing row is returned and no side is added.
  if (known) return known;
  const conversation = createConversation(im, conversationID, '');
  // The set makes a single side when somebody opens a conversation with himself, where two inserts
  // would concern the same user and conversation.
  for (const userID of new Set([a, b])) {
    // Takes `value()` and not another `tick()`, so the sides share the version that
    // `createConversation` has just taken.
    im.db.run(
      'insert into im_user_conversations (userID, conversationID, ver) values (?, ?, ?)',
      userID,
      conversationID,
      im.clock.value(),
    );
  }
  return conversation;
}

/**
 * Makes the shared row only; unlike `openPair` it adds no sides.
 */
export function openGroupConversation(im: Im, groupID: string): ConversationRow {
  const conversationID = groupConversationID(groupID);
  return conversationRow(im, conversationID) ?? createConversation(im, conversationID, groupID);
}

/** The user's side of a conversation that he takes or took part in; a pair's may not have been used yet. */
export function requireSide(im: Im, userID: string, conversationID: string) {
  const parties = partiesOf(conversationID);
  // Only one of the two can open a pair, and only while it does not exist. Groups are never opened
  // from here.
  if (parties && 'pair' in parties && parties.pair.includes(userID) && !conversationRow(im, conversationID)) {
    const [a, b] = parties.pair;
    // Opening a pair would reveal whether the other user exists, so the budget for such knowledge
    // is asked before the user is looked up.
    im.budgets.requireKnowing(userID);
    requireUser(im, peerOf(conversationID, userID));
    openPair(im, a, b);
  }
  const conversation = parties && conversationRow(im, conversationID);
  const side = conversation && sideRow(im, userID, conversationID);
  // A malformed ID, an unknown conversation and somebody else's all end in this one error, so the
  // answer does not tell them apart.
  if (!side) throw new ImError(CODE.noPermission, 'not your conversation');
  return { conversation, side };
}

/**
 * Somebody who left at 7 stays at 7 while the group goes on to 12; without an `endSeq` it is the
 * conversation's own `maxSeq`.
 */
export const lastSeqOf = (conversation: ConversationRow, side: SideRow) =>
  Math.min(side.endSeq ?? conversation.maxSeq, conversation.maxSeq);

export function viewerOf(im: Im, conversation: ConversationRow, side: SideRow): Viewer {
  const peerID = conversation.type === 1 ? peerOf(conversation.conversationID, side.userID) : '';
  // Among saved messages the user is his own peer and his row is already at hand. In a group
  // `peerID` is '' and no row is looked up.
  const peer = peerID === side.userID ? side : peerID && sideRow(im, peerID, conversation.conversationID);
  return {
    userID: side.userID,
    hasReadSeq: side.hasReadSeq,
    peerReadSeq: peer ? (peer.toldReadSeq ?? peer.hasReadSeq) : 0,
  };
}

function newestMessage(im: Im, conversation: ConversationRow, side: SideRow): ImMessage | null {
  // The newest message this user can see: inside his range, not removed for all (status 4) and not
  // deleted by him alone.
  const row = im.db.get<MessageRow>(
    `select * from im_messages m where conversationID = ?1 and seq >= ?2 and seq <= ?3 and status < 4 and not exists
     (select 1 from im_deleted d where d.userID = ?4 and d.conversationID = ?1 and d.seq = m.seq)
     order by seq desc limit 1`,
    conversation.conversationID,
    side.minSeq,
    lastSeqOf(conversation, side),
    side.userID,
  );
  if (!row) return null;
  return messageWriter(im, conversation.conversationID, conversation.groupID)(row, viewerOf(im, conversation, side));
}

/** A chat whose messages were deleted one by one keeps its place. */
function timeWithoutMessages(im: Im, conversation: ConversationRow, side: SideRow): number {
  const lastSeq = lastSeqOf(conversation, side);
  // The whole range is empty after clearing, so the stored place counts: with a last message 8 and
  // `minSeq` 9 it is `keepTime`, and 0 hides the chat.
  if (lastSeq < side.minSeq) return side.keepTime;
  return (
    im.db.get<{ sendTime: number }>(
      'select sendTime from im_messages where conversationID = ? and seq = ?',
      conversation.conversationID,
      lastSeq,
    )?.sendTime ?? side.keepTime
  );
}

/** Gives the states of one conversation for any of its users. */
export function stateWriter(im: Im, conversation: ConversationRow) {
  const { conversationID, groupID } = conversation;
  // Read once for all sides, so one writer can serve many members of a group.
  const group = groupID ? groupRow(im, groupID) : undefined;

  const titleFor = ({ userID, endName, endFace }: SideRow) => {
    if (group) return { userID: '', showName: endName ?? group.groupName, faceURL: endFace ?? group.faceURL };
    const peerID = peerOf(conversationID, userID);
    const friend = friendRow(im, userID, peerID);
    const peer = friend ?? userRow(im, peerID);
    // An ended friendship keeps its row, but its remark is no longer shown; the nickname takes its
    // place, as it does for an empty remark.
    const remark = friend?.gone === 0 ? friend.remark : '';
    return { userID: peerID, showName: remark || peer?.nickname || '', faceURL: peer?.faceURL ?? '' };
  };

  // Leaving out `latest` looks the message up, while an explicit null is kept and means that there
  // is none.
  return (side: SideRow, latest: ImMessage | null = newestMessage(im, conversation, side)): ConvState => {
    const maxSeq = lastSeqOf(conversation, side);
    return {
      conversationID,
      conversationType: conversation.type,
      groupID,
      ...titleFor(side),
      recvMsgOpt: side.recvMsgOpt,
      unreadCount: countUnread(im, side.userID, conversationID, Math.max(side.hasReadSeq, side.minSeq - 1), maxSeq),
      groupAtType: side.groupAtType,
      latestMsg: latest,
      latestMsgSendTime: latest?.sendTime ?? timeWithoutMessages(im, conversation, side),
      isPinned: side.isPinned === 1,
      ex: side.ex,
      maxSeq,
      minSeq: side.minSeq,
      hasReadSeq: side.hasReadSeq,
      burnDuration: 0,
      isPrivateChat: false,
      isNotInGroup: side.endSeq !== null,
      updateUnreadCountTime: 0,
      attachedInfo: '',
      msgDestructTime: 604800,
      isMsgDestruct: false,
    };
  };
}
