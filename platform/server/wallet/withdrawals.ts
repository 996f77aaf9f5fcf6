import { isActiveAccount } from '@platform/server/account/leaving';
import type { Db } from '@platform/server/database';
import { Refusal } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import { computeFee } from '@/format/money';
import { balanceOf, move, recordNumber } from './ledger';
import { walletLimits } from './limits';
import { findPayout, tailOf } from './payouts';

/** An address with this label gets its withdrawals refused, so that this can be tried. */
const REFUSED_LABEL = 'reject';

export const withdrawalTables = `
  create table if not exists withdrawals (
    n integer primary key autoincrement,
    userID text not null,
    coin text not null,
    network text not null,
    address text not null,
    label text not null,
    amount integer not null,
    fee integer not null,
    status text not null,
    createdAt integer not null,
    reviewAt integer
  ) strict;
  create index if not exists waitingWithdrawals on withdrawals (reviewAt) where status = 'waiting';
`;

interface Withdrawal {
  n: number;
  userID: string;
  coin: string;
  address: string;
  label: string;
  amount: number;
  fee: number;
  createdAt: number;
}

interface WithdrawalRequest {
  payoutAccountID: string;
  amountCents: number;
}

const numberOf = ({ createdAt, n }: Pick<Withdrawal, 'createdAt' | 'n'>) => recordNumber('WD', createdAt, n);

/** The money is on hold until the review; `reviewAt` null leaves it to the staff. */
export function withdraw(
  platform: Platform,
  userID: string,
  { payoutAccountID, amountCents }: WithdrawalRequest,
  reviewAt: number | null = platform.now() + platform.settings.withdrawReviewMs,
) {
  const { db } = platform;
  const limits = walletLimits(db);
  // whoever wants to leave takes along what is left
  const isAll = amountCents === balanceOf(db, userID).available;
  if (amountCents < limits.withdrawMinCents && !isAll) throw new Refusal(20209, 'Less than a withdrawal must be');
  const payout = findPayout(db, userID, payoutAccountID);
  if (!payout) throw new Refusal(20226, 'This address is not in the book');
  const { coin, network, address, label } = payout;
  const fee = Number(computeFee(amountCents, limits.withdrawFeeRateBp, limits.feeRateDenominator)?.fee);
  const createdAt = platform.now();
  return db.transact(() => {
    const row = db.get<{ n: number }>(
      `insert into withdrawals (userID, coin, network, address, label, amount, fee, status, createdAt, reviewAt)
       values (?, ?, ?, ?, ?, ?, ?, 'waiting', ?, ?) returning n`,
      userID,
      coin,
      network,
      address,
      label,
      amountCents,
      fee,
      createdAt,
      reviewAt,
    );
    const withdrawID = numberOf({ createdAt, n: row?.n ?? 0 });
    move(platform, {
      userID,
      type: 'withdraw_freeze',
      available: -amountCents,
      frozen: amountCents,
      signal: 'withdraw',
      refID: withdrawID,
    });
    return {
      withdrawID,
      amountCents,
      feeCents: fee,
      actualCents: amountCents - fee,
      coin,
      network,
      payoutAddressTail: tailOf(address),
    };
  });
}

function settle(platform: Platform, withdrawal: Withdrawal, refusedFor?: string) {
  const { db } = platform;
  const { n, userID, coin, address, amount, fee } = withdrawal;
  const common = { userID, frozen: -amount, signal: 'withdraw', refID: numberOf(withdrawal) } as const;
  db.transact(() => {
    db.run('update withdrawals set status = ? where n = ?', refusedFor === undefined ? 'paid' : 'refused', n);
    if (refusedFor === undefined) {
      const remark = `${coin} …${tailOf(address)}`;
      move(platform, { ...common, type: 'withdraw_done', billed: fee - amount, remark });
    } else {
      move(platform, { ...common, type: 'withdraw_reject', available: amount, remark: refusedFor });
    }
  });
}

/** Nothing is paid out to a suspended account; it waits. */
export const dueWithdrawals = (platform: Platform) =>
  platform.db
    .all<Withdrawal>("select * from withdrawals where status = 'waiting' and reviewAt <= ?", platform.now())
    .filter(({ userID }) => isActiveAccount(platform.db, userID))
    .map(
      (withdrawal) => () =>
        settle(platform, withdrawal, withdrawal.label === REFUSED_LABEL ? 'Refused as its label asks' : undefined),
    );

const waitingOf = (db: Db, userID: string) =>
  db.all<Withdrawal>("select * from withdrawals where status = 'waiting' and userID = ? order by n", userID);

export const hasWaitingWithdrawal = (db: Db, userID: string) => waitingOf(db, userID).length > 0;

/** What the staff decides about everything that waits of one person; gives how many there were. */
export function reviewWithdrawals(platform: Platform, userID: string, refusedFor?: string) {
  const waiting = waitingOf(platform.db, userID);
  for (const withdrawal of waiting) settle(platform, withdrawal, refusedFor);
  return waiting.length;
}
