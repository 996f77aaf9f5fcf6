/*
 * Plays a wallet history into the past: credits for eight demo people, then deposits, payout
 * accounts and withdrawals for one of them. Each step runs inside the stage's at, which sets the
 * clock back and resets it when the step returns. Times are minutes before the start, so a smaller
 * number is a later moment. The last withdrawal is handed back as a function, and the caller
 * chooses when to place it.
 */
import type { Platform } from '@platform/server/platform';
import { scaled, walletCurrency } from '@platform/server/wallet/currency';
import { orderDeposit, reviewDeposits, submitHash, testHashOf } from '@platform/server/wallet/deposits';
import { move } from '@platform/server/wallet/ledger';
import { addPayout } from '@platform/server/wallet/payouts';
import { reviewWithdrawals, withdraw } from '@platform/server/wallet/withdrawals';
import { DAY_MS } from '@/base/durations';
import { alice, ben, chen, dana, ines, linYue, olive, oskar } from './demoPeople';
import type { Stage } from './stage';

const HOUR = 60;
const DAY = 24 * HOUR;
const COIN = 100_000_000;

/** That of packets in stories of the past, whatever the setting for new ones. */
export const DEMO_PACKET_LIFE_MS = DAY_MS;

/** An amount given in cents, as it suits the currency of the wallets. */
export const demoAmount = ({ db }: Platform, cents: number) => scaled(walletCurrency(db), cents);

/** Something to spend for everybody; deposits and withdrawals of every outcome for Alice. */
export function playWallets(platform: Platform, { at }: Stage) {
  const amount = (cents: number) => demoAmount(platform, cents);
  at(8 * DAY - 5, () => {
    for (const userID of [alice, ben, chen, dana, ines, linYue, olive, oskar]) {
      move(platform, { userID, type: 'admin_adjust', available: amount(50_000), refID: '' });
    }
  });

  let orders = 0;
  const deposit = (minutesAgo: number, channelID: string, amountUnits: number, rejectedFor?: string) => {
    // Numbers the keys dp-demo-1, dp-demo-2 and so on, so that no two orders share one.
    orders += 1;
    const idempotencyKey = `dp-demo-${orders}`;
    const order = { channelID, amountUnits, quoteID: '', idempotencyKey };
    const { orderID } = at(minutesAgo, () => orderDeposit(platform, alice, order));
    // The hash follows six minutes after the order and the review two minutes after the hash. The
    // order has to come first, because its ID is needed here.
    at(minutesAgo - 6, () => submitHash(platform, alice, orderID, testHashOf(platform.db, orderID)));
    at(minutesAgo - 8, () => reviewDeposits(platform, alice, rejectedFor));
  };
  deposit(7 * DAY, 'usdt-sol', 850 * COIN);
  deposit(6 * DAY, 'usdc-erc20', 45 * COIN, 'Not found on the test network');
  // Kept out of the deposit helper, which would submit a hash for it.
  const unpaid = { channelID: 'eth-erc20', amountUnits: 0.3 * COIN, quoteID: '', idempotencyKey: 'dp-demo-unpaid' };
  at(5 * DAY, () => orderDeposit(platform, alice, unpaid));

  const payouts = at(7 * DAY - 30, () => [
    addPayout(platform, alice, { coin: 'BTC', network: 'BTC', address: 'TEST-alice-savings-02', label: '' }),
    addPayout(platform, alice, { coin: 'USDT', network: 'SOL', address: 'TEST-alice-savings-01', label: 'Savings' }),
  ]);
  // Takes the second account of the list above, so the order of that list decides where the
  // withdrawals go.
  const [
    {
      account: { accountID: payoutAccountID },
    } = { account: { accountID: '' } },
  ] = payouts.slice(1);
  // The three withdrawals of 6000, 2500 and 5000 cents add up to 13,500, below the 50,000 credited
  // at the start.
  const apply = (minutesAgo: number, cents: number) =>
    at(minutesAgo, () => withdraw(platform, alice, { payoutAccountID, amountCents: amount(cents) }, null));
  apply(4 * DAY, 6000);
  at(4 * DAY - 9, () => reviewWithdrawals(platform, alice));
  apply(4 * DAY - 40, 2500);
  at(4 * DAY - 55, () => reviewWithdrawals(platform, alice, 'Asked to confirm the address'));
  return {
    /** waits until the staff decides */
    leaveWithdrawal: () => apply(HOUR, 5000),
  };
}
