/*
 * Keeps one hashed PIN for each user and hands out short-lived tickets, each good for a single
 * payment. requirePin counts and compares an entered PIN, after which a caller may issue a ticket;
 * pay spends that ticket just before the payment is carried out. Failures are counted under a name
 * made from the userID, shared by the status, the check and the storing of a new PIN. Storing a
 * PIN also deletes the tickets of its user.
 */
import { countFailure, failuresOf, forgiveFailures } from '@platform/server/account/failures';
import { isPresentSecret, newToken, tokenHash } from '@platform/server/account/secrets';
import { requireStillOpen, type Session } from '@platform/server/account/sessions';
import type { Db } from '@platform/server/database';
import { Refusal } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import { DAY_MS } from '@/base/durations';
import { isWeakPin } from '@/wallet/pinRules';
import { once, type PaymentContent } from './ledger';

export const payPinTables = `
  create table if not exists payPins (userID text primary key, hash text not null) strict;
  create table if not exists payTickets (
    ticketHash text primary key, userID text not null, binding text not null, expiresAt integer not null
  ) strict;
`;

const TRIES = 5;
const TICKET_LIFE_SEC = 300;

const failureName = (userID: string) => `pay ${userID}`;

const pinHash = (db: Db, userID: string) =>
  db.get<{ hash: string }>('select hash from payPins where userID = ?', userID)?.hash;

/**
 * The lock time is rounded up to whole minutes: 90,000 ms are shown as 2. Three failures leave 5 -
 * 3 = 2 attempts, and the number never falls below 0.
 */
export function payPinStatus({ db, settings }: Platform, userID: string) {
  const { count, retryAfterSec } = failuresOf(db, failureName(userID));
  return {
    isSet: pinHash(db, userID) !== undefined,
    locked: retryAfterSec > 0,
    retryAfterSec,
    remainingAttempts: Math.max(0, TRIES - count),
    maxAttempts: TRIES,
    lockMinutes: Math.ceil(settings.payPinLockMs / 60_000),
    ticketTTLSec: TICKET_LIFE_SEC,
  };
}

export function requireNoPin(db: Db, userID: string) {
  if (pinHash(db, userID)) throw new Refusal(20252, 'The payment PIN is set already');
}

export function requireStrongPin(pin: string) {
  if (isWeakPin(pin)) throw new Refusal(20253, 'This PIN is easily guessed');
}

/** A wrong one counts; the last allowed one locks the PIN for a while. Comes right before what it allows. */
export async function requirePin({ db, settings }: Platform, session: Session, pin: string) {
  const { userID } = session;
  if (!pinHash(db, userID)) throw new Refusal(20248, 'No payment PIN yet');
  const name = failureName(userID);
  // Counted before the comparison is awaited, so that many guesses sent together cannot all be
  // compared before the first one counts. A right PIN takes the count back below.
  countFailure(db, name, { tries: TRIES, withinMs: DAY_MS, blockMs: settings.payPinLockMs, errCode: 20250 });
  // The hash is handed over as a function, not as a value, so it can be read at the time of
  // comparing: a reset may replace it while this waits.
  if (await isPresentSecret(pin, () => pinHash(db, userID))) {
    forgiveFailures(db, name);
    return requireStillOpen(db, session);
  }
  // The fourth wrong PIN answers 20249 with 5 - 4 = 1 attempt left. The fifth starts the lock, so
  // it already answers 20250.
  const { count, retryAfterSec } = failuresOf(db, name);
  if (retryAfterSec > 0) throw new Refusal(20250, 'The payment PIN is locked', { retryAfterSec });
  throw new Refusal(20249, 'Wrong payment PIN', { remainingAttempts: TRIES - count });
}

/** A new PIN lifts the lock, and ends what was allowed with the old one. */
export function storePin({ db }: Platform, userID: string, hash: string) {
  // In one transaction, so that no ticket from the old PIN can stand beside the new hash.
  db.transact(() => {
    db.run('insert or replace into payPins (userID, hash) values (?, ?)', userID, hash);
    db.run('delete from payTickets where userID = ?', userID);
    forgiveFailures(db, failureName(userID));
  });
}

/**
 * A JSON array keeps the borders between the parts, which plain joining would blur. Issuing and
 * spending both build the text here, as it is compared character by character.
 */
const bindingOf = (key: string, content: PaymentContent) => JSON.stringify([key, ...content]);

/** Allows one payment: this one, soon. */
export function issueTicket(
  { db, now }: Pick<Platform, 'db' | 'now'>,
  userID: string,
  key: string,
  content: PaymentContent,
): string {
  const ticket = newToken();
  // Only the hash of the ticket is stored, so the returned value cannot be read back from the
  // table. It lasts 300 * 1000 ms, five minutes.
  db.run(
    'insert into payTickets (ticketHash, userID, binding, expiresAt) values (?, ?, ?, ?)',
    tokenHash(ticket),
    userID,
    bindingOf(key, content),
    now() + TICKET_LIFE_SEC * 1000,
  );
  return ticket;
}

function spendTicket({ db, now }: Platform, userID: string, ticket: string, binding: string) {
  if (!pinHash(db, userID)) throw new Refusal(20248, 'No payment PIN yet');
  // Checking and using up are one statement, so a ticket cannot be spent twice. No row goes for an
  // unknown, foreign, expired or already spent ticket, nor for another amount, and a ticket shown
  // for the wrong payment stays unspent.
  const { changes } = db.run(
    'delete from payTickets where ticketHash = ? and userID = ? and binding = ? and expiresAt > ?',
    tokenHash(ticket),
    userID,
    binding,
    now(),
  );
  if (changes === 0) throw new Refusal(20251, 'Enter the payment PIN again');
}

interface Payer {
  userID: string;
  idempotencyKey: string;
  payTicket: string;
}

/** Every payment out of a wallet: once for each key, and only with the ticket that was given for exactly this one. */
export function pay<Result extends object>(
  platform: Platform,
  { userID, idempotencyKey, payTicket }: Payer,
  content: PaymentContent,
  act: () => Result,
) {
  return once(platform, { userID, key: idempotencyKey }, content, () => {
    // A refused ticket throws before act runs, so no money moves without one.
    spendTicket(platform, userID, payTicket, bindingOf(idempotencyKey, content));
    return act();
  });
}
