/*
 * Carries out what a user does to his own side of a conversation: reading, settings, clearing and
 * typing. Each action goes through `requireSide`, which throws when the conversation is not his
 * and may open a pair that was not used yet. The three that change his row take one new clock
 * value, store it as `ver` and pass the same value to `tellConversation`. What the peer may learn
 * of his reading is settled by `toldReadSeqOf`, shared by reading and clearing.
 */
import type { ImRequests } from '@platform/wire';
import type { Caller } from './caller';
import { peerOf } from './conversationIds';
import { lastSeqOf, requireSide, type SideRow, stateWriter } from './conversations';
import { type Im, tell } from './im';
import { tellConversation } from './membership';
import { atTypeLeft } from './messages';
import { refusalToReach } from './reach';

type Argument<M extends keyof ImRequests> = ImRequests[M]['p'];

export function markRead(im: Im, userID: string, argument: Argument<'markConversationMessageAsRead'>): void {
  const { conversation, side } = requireSide(im, userID, argument.conversationID);
  const { conversationID } = conversation;
  // The mark never goes back and never passes the last message of this side: with a mark of 5 and
  // a last message 7, seq 9 gives 7 and seq 3 leaves 5.
  const hasReadSeq = Math.max(side.hasReadSeq, Math.min(argument.seq, lastSeqOf(conversation, side)));
  // Judged with the new mark already in place, so that only what stays unread can still call the
  // user.
  const groupAtType = atTypeLeft(im, { ...side, hasReadSeq });
  // Reading the same again costs no clock value and tells nobody.
  if (hasReadSeq === side.hasReadSeq && groupAtType === side.groupAtType) return;
  const ver = im.clock.tick();
  const toldReadSeq = toldReadSeqOf(im, side);
  im.db.run(
    `update im_user_conversations set hasReadSeq = ?, groupAtType = ?, toldReadSeq = ?, ver = ?
     where userID = ? and conversationID = ?`,
    hasReadSeq,
    groupAtType,
    toldReadSeq,
    ver,
    userID,
    conversationID,
  );
  tellConversation(im, userID, conversationID, ver);
  const peerID = peerOf(conversationID, userID);
  // The peer hears of it only in a pair, only while nothing is held back from him, and not when
  // just `groupAtType` has changed.
  if (!peerID || peerID === userID || toldReadSeq !== null || hasReadSeq === side.hasReadSeq) return;
  const readTime = im.now();
  im.db.run(
    'update im_user_conversations set readTime = ?, readVer = ? where userID = ? and conversationID = ?',
    readTime,
    ver,
    userID,
    conversationID,
  );
  tell(im, [peerID], 'read', { conversationID, hasReadSeq, readTime }, { ver });
}

/** Somebody who is blocked, or no friend any more, goes on knowing what he knew of this user's reading. */
function toldReadSeqOf(im: Im, { userID, conversationID, hasReadSeq, toldReadSeq }: SideRow): number | null {
  const peerID = peerOf(conversationID, userID);
  // `side` was loaded before the change, so the old mark is what gets frozen: reading on from 4 to
  // 9 stores 4, and later calls keep that 4. Once the peer can be reached again the result is null
  // and he sees the real mark.
  return peerID && refusalToReach(im, userID, peerID) !== 0 ? (toldReadSeq ?? hasReadSeq) : null;
}

export function setConversation(
  im: Im,
  userID: string,
  { conversationID, ...given }: Argument<'setConversation'>,
): void {
  const { side } = requireSide(im, userID, conversationID);
  const ver = im.clock.tick();
  // The keys double as column names in the statement below, so they come from this literal and not
  // from the request. `satisfies` makes the compiler ask for an entry for each setting of the
  // request; one that was not given keeps its stored value.
  const settings = {
    ex: given.ex ?? side.ex,
    isPinned: (given.isPinned ?? side.isPinned) ? 1 : 0,
    recvMsgOpt: given.recvMsgOpt ?? side.recvMsgOpt,
    groupAtType: given.groupAtType ?? side.groupAtType,
  } satisfies Record<keyof typeof given, unknown>;
  const columns = Object.keys(settings).map((column) => `${column} = ?`);
  im.db.run(
    `update im_user_conversations set ${columns.join(', ')}, ver = ? where userID = ? and conversationID = ?`,
    ...Object.values(settings),
    ver,
    userID,
    conversationID,
  );
  tellConversation(im, userID, conversationID, ver);
}

/**
 * Empties the caller's history up to `seq`; the chat stays in the list at its place, or is hidden until a newer message.
 */
export function clearConversation(
  im: Im,
  userID: string,
  { conversationID, seq }: Argument<'clearConversationAndDeleteAllMsg'>,
  stays: boolean,
): void {
  const { conversation, side } = requireSide(im, userID, conversationID);
  const ver = im.clock.tick();
  const lastSeq = lastSeqOf(conversation, side);
  const clearedSeq = Math.min(seq, lastSeq);
  // With seq 5 and a last message 8, `minSeq` becomes 6, the read mark at least 5, and
  // `groupAtType` stays because newer messages remain. An older seq changes neither mark, thanks
  // to `max`.
  im.db.run(
    `update im_user_conversations set minSeq = max(minSeq, ?1 + 1), hasReadSeq = max(hasReadSeq, ?1), toldReadSeq = ?2,
     groupAtType = ?3, keepTime = ?4, ver = ?5 where userID = ?6 and conversationID = ?7`,
    clearedSeq,
    toldReadSeqOf(im, side),
    clearedSeq < lastSeq ? side.groupAtType : 0,
    stays ? timeInList(im, conversation, side) : 0,
    ver,
    userID,
    conversationID,
  );
  // Messages up to here are now below `minSeq`, so the notes of their single deletion are no
  // longer needed.
  im.db.run(
    'delete from im_deleted where userID = ? and conversationID = ? and seq <= ?',
    userID,
    conversationID,
    clearedSeq,
  );
  tellConversation(im, userID, conversationID, ver);
}

/**
 * Has to be asked before the row is updated, while the newest message is still visible. A chat
 * that is already empty gives back its `keepTime`.
 */
const timeInList = (im: Im, conversation: Parameters<typeof stateWriter>[1], side: SideRow) =>
  stateWriter(im, conversation)(side).latestMsgSendTime;

/** Typing is shown to the peer of a pair only; among people who may not reach each other nothing happens. */
export function tellTyping(im: Im, { userID, platformID }: Caller, argument: Argument<'changeInputStates'>): void {
  const peerID = peerOf(argument.conversationID, userID);
  // Called for its error alone: the result is not used.
  requireSide(im, userID, argument.conversationID);
  if (!peerID || peerID === userID || refusalToReach(im, userID, peerID) !== 0) return;
  tell(im, [peerID], 'OnConversationUserInputStatusChanged', {
    conversationID: argument.conversationID,
    userID,
    platformIDs: argument.focus ? [platformID] : [],
  });
}
