import type { Db } from '@platform/server/database';
import { Refusal } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';

/* Money is a whole number of the currency's smallest unit, here as in the database. */

export const ledgerTables = `
  create table if not exists wallets (
    userID text primary key,
    available integer not null check (available >= 0),
    frozen integer not null check (frozen >= 0)
  ) strict;
  create table if not exists bills (
    n integer primary key autoincrement,
    userID text not null,
    type text not null,
    amount integer not null,
    balanceAfter integer not null,
    remark text not null,
    createdAt integer not null
  ) strict;
  create index if not exists billsOfUser on bills (userID, n);
  create table if not exists moneyKeys (
    userID text not null,
    key text not null,
    content text not null,
    result text not null,
    createdAt integer not null,
    primary key (userID, key)
  ) strict;
`;

type BillType =
  | 'transfer_in'
  | 'transfer_out'
  | 'packet_send'
  | 'packet_grab'
  | 'packet_refund'
  | 'withdraw_freeze'
  | 'withdraw_done'
  | 'withdraw_reject'
  | 'deposit_credit'
  | 'admin_adjust';

interface Balance {
  available: number;
  frozen: number;
}

export const balanceOf = (db: Db, userID: string): Balance =>
  db.get<Balance>('select available, frozen from wallets where userID = ?', userID) ?? { available: 0, frozen: 0 };

interface Movement extends Partial<Balance> {
  userID: string;
  type: BillType;
  /** what the bill says, when that is not the change of the available money */
  billed?: number;
  remark?: string;
  /** what the owner's devices are told has changed */
  signal?: 'balance' | 'deposit' | 'withdraw';
  refID: string;
}

/** The only place where a balance changes: together with its bill, and never below zero. */
export function move(platform: Platform, movement: Movement) {
  const { db } = platform;
  const { userID, type, available = 0, frozen = 0, billed = available, remark = '', refID } = movement;
  const now = platform.now();
  db.transact(() => {
    const before = balanceOf(db, userID);
    const after = { available: before.available + available, frozen: before.frozen + frozen };
    if (after.available < 0 || after.frozen < 0) throw new Refusal(20201, 'Not enough money');
    if (!Number.isSafeInteger(after.available + after.frozen)) throw new Refusal(20206, 'More than a wallet holds');
    db.run(
      'insert or replace into wallets (userID, available, frozen) values (?, ?, ?)',
      userID,
      after.available,
      after.frozen,
    );
    db.run(
      'insert into bills (userID, type, amount, balanceAfter, remark, createdAt) values (?, ?, ?, ?, ?, ?)',
      userID,
      type,
      billed,
      after.available,
      remark,
      now,
    );
    tellWalletChanged(platform, [userID], refID, movement.signal);
  });
}

/** Screens that show a balance, a packet or an order ask again when they hear this. */
export function tellWalletChanged(
  platform: Platform,
  userIDs: string[],
  refID: string,
  kind: Movement['signal'] = 'balance',
) {
  platform.im.business(userIDs, 'vrel.wallet.changed', { kind, refID, serverTime: platform.now() });
}

/** What is paid to whom: told apart by its kind, which comes first. The first number is the amount. */
export type PaymentContent = readonly (string | number)[];

const amountIn = (content: string) => (JSON.parse(content) as PaymentContent).find((part) => typeof part === 'number');

/**
 * Does what a request asks for once for each key of its user. A repeat gets the first answer; another request under the
 * same key is refused, because money has moved under it. An attempt that fails leaves the key unused. Both hear when that
 * was, so that nobody takes an earlier payment for this one.
 */
export function once<Result extends object>(
  { db, now }: Pick<Platform, 'db' | 'now'>,
  { userID, key }: { userID: string; key: string },
  content: PaymentContent,
  act: () => Result,
): Result & { replayed: boolean; paidAt?: number } {
  const asked = JSON.stringify(content);
  return db.transact(() => {
    const earlier = db.get<{ content: string; result: string; createdAt: number }>(
      'select content, result, createdAt from moneyKeys where userID = ? and key = ?',
      userID,
      key,
    );
    if (earlier) {
      const { createdAt: paidAt, content: paid } = earlier;
      if (paid === asked) return { ...(JSON.parse(earlier.result) as Result), replayed: true, paidAt };
      throw new Refusal(20217, 'Something else was paid with this key', { amount: amountIn(paid), paidAt });
    }
    const result = act();
    db.run(
      'insert into moneyKeys (userID, key, content, result, createdAt) values (?, ?, ?, ?, ?)',
      userID,
      key,
      asked,
      JSON.stringify(result),
      now(),
    );
    return { ...result, replayed: false };
  });
}

/** What was done under a key. */
export function paymentOf(db: Db, userID: string, key: string) {
  const made = db.get<{ content: string; createdAt: number }>(
    'select content, createdAt from moneyKeys where userID = ? and key = ?',
    userID,
    key,
  );
  return made && { amountCents: amountIn(made.content), paidAt: made.createdAt };
}

interface BillRow {
  n: number;
  type: BillType;
  amount: number;
  balanceAfter: number;
  remark: string;
  createdAt: number;
}

/** A number that people can read out: kind, time (UTC) and the end of a running number. */
export const recordNumber = (prefix: 'TX' | 'DP' | 'WD', createdAt: number, n: number) =>
  prefix + new Date(createdAt).toISOString().replace(/\D/g, '').slice(0, 14) + String(n % 1_000_000).padStart(6, '0');

export function billsOf(db: Db, userID: string, pageNumber: number, showNumber: number) {
  const rows = db.all<BillRow>(
    'select * from bills where userID = ? order by n desc limit ? offset ?',
    userID,
    showNumber,
    (pageNumber - 1) * showNumber,
  );
  const total = db.get<{ total: number }>('select count(*) as total from bills where userID = ?', userID)?.total ?? 0;
  const list = rows.map(({ n, type, amount, balanceAfter, remark, createdAt }) => ({
    id: recordNumber('TX', createdAt, n),
    type,
    amountCents: amount,
    balanceAfterCents: balanceAfter,
    createdAt,
    remark,
  }));
  return { total, list };
}
