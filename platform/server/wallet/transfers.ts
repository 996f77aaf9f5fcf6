/*
 * Moves money from one user to a friend and posts a card about it in their chat. transfer first
 * checks the limit, the payee and the remark, then writes the record, both sides of the booking
 * and the message in one transaction. The card carries the transferID, by which transferRecords
 * finds the record again for either side. IDs that are unknown, or belong to a transfer between
 * others, are simply missing from its answer.
 */
import { newID } from '@platform/server/account/secrets';
import { findUser } from '@platform/server/account/users';
import { customMessage } from '@platform/server/customMessage';
import type { Db } from '@platform/server/database';
import { badRequest, Refusal } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import { isLongerThan } from '@/format/graphemes';
import { CUSTOM_MESSAGE_TYPE } from '@/messages/customTypes';
import { move } from './ledger';
import { walletLimits } from './limits';

export const transferTables = `
  create table if not exists transfers (
    transferID text primary key,
    fromUserID text not null,
    toUserID text not null,
    amount integer not null,
    remark text not null,
    createdAt integer not null
  ) strict;
`;

/** Money goes to friends only, and to nobody who is out of reach now. */
export function requirePayee({ db, im }: Platform, userID: string, toUserID: string) {
  // Friendship is asked first, so a stranger and oneself get the same code, 20205. Only for a
  // friend does the answer tell, with 20244, that this person cannot be paid.
  if (toUserID === userID || !im.friendsOf(userID).some((friend) => friend.userID === toUserID)) {
    throw new Refusal(20205, 'Only to friends');
  }
  if (findUser(db, toUserID)?.kind !== 'person' || im.mayReach(userID, toUserID) !== 0) {
    throw new Refusal(20244, 'Not to this person');
  }
}

export function readWords(text: string, limit: number) {
  // Trimmed before measuring, so outer blanks do not count towards the limit: " Lunch " is
  // measured and stored as "Lunch".
  const words = text.trim();
  if (isLongerThan(words, limit)) throw badRequest('The text is too long');
  return words;
}

interface Transfer {
  toUserID: string;
  amountCents: number;
  remark: string;
}

/** Final at once. The record stands before its message goes out: the card in the chat shows the record. */
export function transfer(platform: Platform, fromUserID: string, { toUserID, amountCents, remark }: Transfer) {
  const { db, im } = platform;
  const limits = walletLimits(db);
  // The maximum itself is still allowed.
  if (amountCents > limits.transferMaxCents) throw new Refusal(20206, 'More than one transfer may be');
  requirePayee(platform, fromUserID, toUserID);
  const words = readWords(remark, limits.transferRemarkMaxLen);
  const transferID = newID();
  // All or nothing: if a booking or the message fails, the record must not stay behind.
  db.transact(() => {
    db.run(
      'insert into transfers (transferID, fromUserID, toUserID, amount, remark, createdAt) values (?, ?, ?, ?, ?, ?)',
      transferID,
      fromUserID,
      toUserID,
      amountCents,
      words,
      platform.now(),
    );
    const bill = { remark: words, refID: transferID };
    // Both bills share the remark and the transferID, and their amounts add up to 0: -1234 for the
    // sender, 1234 for the payee.
    move(platform, { ...bill, userID: fromUserID, type: 'transfer_out', available: -amountCents });
    move(platform, { ...bill, userID: toUserID, type: 'transfer_in', available: amountCents });
    const data = { transferID, amountCents, remark: words };
    const card = customMessage({ customType: CUSTOM_MESSAGE_TYPE.Transfer, data }, '[Transfer]');
    im.post({ sendID: fromUserID, recvID: toUserID, ...card });
  });
  return { transferID };
}

/** Those between the asker and somebody else. */
export const transferRecords = (db: Db, userID: string, transferIDs: string[]) =>
  db.all<object>(
    `select transferID, fromUserID, toUserID, amount as amountCents, remark, createdAt from transfers
     where transferID in (select value from json_each(?)) and ? in (fromUserID, toUserID)`,
    JSON.stringify(transferIDs),
    userID,
  );
