import type { ImRequests } from '@platform/wire';
import type { Caller } from './caller';
import { peerOf } from './conversationIds';
import { lastSeqOf, requireSide, type SideRow, stateWriter } from './conversations';
import { areFriends, isBlocked } from './friends';
import { type Im, tell } from './im';
import { tellConversation } from './membership';

type Argument<M extends keyof ImRequests> = ImRequests[M]['p'];

export function markRead(im: Im, userID: string, argument: Argument<'markConversationMessageAsRead'>): void {
  const { conversation, side } = requireSide(im, userID, argument.conversationID);
  const { conversationID } = conversation;
  const hasReadSeq = Math.max(side.hasReadSeq, Math.min(argument.seq, lastSeqOf(conversation, side)));
  if (hasReadSeq === side.hasReadSeq && side.groupAtType === 0) return;
  const ver = im.clock.tick();
  const readTime = im.now();
  im.db.run(
    `update im_user_conversations set hasReadSeq = ?1, groupAtType = 0, readTime = ?2, readVer = ?3, ver = ?3
     where userID = ?4 and conversationID = ?5`,
    hasReadSeq,
    readTime,
    ver,
    userID,
    conversationID,
  );
  tellConversation(im, userID, conversationID, ver);
  const peerID = peerOf(conversationID, userID);
  if (peerID && peerID !== userID && hasReadSeq > side.hasReadSeq) {
    tell(im, [peerID], 'read', { conversationID, hasReadSeq, readTime }, { ver });
  }
}

export function setConversation(
  im: Im,
  userID: string,
  { conversationID, ...given }: Argument<'setConversation'>,
): void {
  const { side } = requireSide(im, userID, conversationID);
  const ver = im.clock.tick();
  im.db.run(
    `update im_user_conversations set ex = ?, isPinned = ?, recvMsgOpt = ?, groupAtType = ?, ver = ?
     where userID = ? and conversationID = ?`,
    given.ex ?? side.ex,
    (given.isPinned ?? side.isPinned) ? 1 : 0,
    given.recvMsgOpt ?? side.recvMsgOpt,
    given.groupAtType ?? side.groupAtType,
    ver,
    userID,
    conversationID,
  );
  tellConversation(im, userID, conversationID, ver);
}

/** Empties the caller's history; the chat stays in the list at its place, or is hidden until a newer message. */
export function clearConversation(im: Im, userID: string, conversationID: string, stays: boolean): void {
  const { conversation, side } = requireSide(im, userID, conversationID);
  const ver = im.clock.tick();
  const maxSeq = lastSeqOf(conversation, side);
  im.db.run(
    `update im_user_conversations set minSeq = ?1 + 1, hasReadSeq = ?1, groupAtType = 0, keepTime = ?2, ver = ?3
     where userID = ?4 and conversationID = ?5`,
    maxSeq,
    stays ? timeInList(im, conversation, side) : 0,
    ver,
    userID,
    conversationID,
  );
  im.db.run('delete from im_deleted where userID = ? and conversationID = ?', userID, conversationID);
  tellConversation(im, userID, conversationID, ver);
}

const timeInList = (im: Im, conversation: Parameters<typeof stateWriter>[1], side: SideRow) =>
  stateWriter(im, conversation)(side).latestMsgSendTime;

/** Typing is shown to the peer of a pair only; among people who may not write to each other nothing happens. */
export function tellTyping(im: Im, { userID, platformID }: Caller, argument: Argument<'changeInputStates'>): void {
  const peerID = peerOf(argument.conversationID, userID);
  requireSide(im, userID, argument.conversationID);
  if (!peerID || peerID === userID || !areFriends(im, userID, peerID)) return;
  if (isBlocked(im, peerID, userID) || isBlocked(im, userID, peerID)) return;
  tell(im, [peerID], 'OnConversationUserInputStatusChanged', {
    conversationID: argument.conversationID,
    userID,
    platformIDs: argument.focus ? [platformID] : [],
  });
}
