/*
 * Maps the wallet's deposit, payout account and withdrawal requests to the functions that do the
 * work. The schemas check shapes and lengths here; amounts against limits, ownership and states
 * are left to those functions. Answers about deposit orders carry serverTime, so that their
 * deadlines can be read against the server's clock and not the device's. Lists have a budget of
 * their own, and the other calls name a common one.
 */
import { requireSettledDevice } from '@platform/server/account/devices';
import type { Endpoints } from '@platform/server/http/endpoints';
import type { Platform } from '@platform/server/platform';
import { z } from 'zod';
import { codePointCount } from '@/format/graphemes';
import { COIN_NETWORKS, DEPOSIT_CHANNELS } from './coinNetworks';
import { depositOf, depositsOf, orderDeposit, quoteDeposit, submitHash } from './deposits';
import { amountField, idField, keyField, withdrawalContent, withdrawalFields } from './paymentContent';
import { addPayout, payoutBook, removePayout } from './payouts';
import { pay } from './payPins';
import { LIST_BUDGET, pageFields, payerFields, WALLET_BUDGET } from './requestFields';
import { withdraw } from './withdrawals';

const codeField = z.string().max(16);
const LABEL_MAX = 32;

/** Money that comes in and goes out. */
export function addCashEndpoints(platform: Platform, { user }: Endpoints) {
  const { db, now } = platform;
  const budget = WALLET_BUDGET;

  // Built once, since the channels are constants. The fields are picked by hand, so the price and
  // the step of a channel are not sent along.
  const list = DEPOSIT_CHANNELS.map(({ channelID, coin, network, address, minUnits, maxUnits }) => ({
    channelID,
    coin,
    network,
    address,
    minUnits,
    maxUnits,
  }));
  user('/wallet/deposit/channels', z.object({}), () => ({ list, coinNetworks: COIN_NETWORKS }), { budget });

  user(
    '/wallet/deposit/quote',
    z.object({ coin: codeField, network: codeField, amountUnits: amountField }),
    (body, { userID }) => quoteDeposit(platform, userID, body),
    { budget },
  );

  // The idempotencyKey lets a request be sent again after a lost answer; the answer's replayed
  // field tells a repeat from a new order.
  user(
    '/wallet/deposit/order',
    z.object({ channelID: idField, amountUnits: amountField, quoteID: idField, idempotencyKey: keyField }),
    (body, { userID }) => ({ ...orderDeposit(platform, userID, body), serverTime: now() }),
    { budget },
  );

  // The hash is only bounded in length here. Whether it pays for this order is decided by
  // submitHash.
  user(
    '/wallet/deposit/order/tx',
    z.object({ orderID: idField, txHash: z.string().min(1).max(128) }),
    ({ orderID, txHash }, { userID }) => ({ ...submitHash(platform, userID, orderID, txHash), serverTime: now() }),
    { budget },
  );

  user(
    '/wallet/deposit/orders',
    z.object(pageFields),
    ({ pageNumber, showNumber }, { userID }) => ({
      ...depositsOf(db, userID, pageNumber, showNumber),
      serverTime: now(),
    }),
    { budget: LIST_BUDGET },
  );

  user(
    '/wallet/deposit/order/detail',
    z.object({ orderID: idField }),
    ({ orderID }, { userID }) => ({ order: depositOf(db, userID, orderID), serverTime: now() }),
    { budget },
  );

  user(
    '/wallet/payout/accounts',
    z.object({}),
    (_, { userID }) => ({ ...payoutBook(db, userID), coinNetworks: COIN_NETWORKS }),
    { budget },
  );

  // The label may be empty. Its length is counted in code points, so 32 emoji of two UTF-16 units
  // each still fit.
  user(
    '/wallet/payout/account/add',
    z.object({
      coin: codeField,
      network: codeField,
      address: z.string().min(1).max(200),
      label: z.string().refine((label) => codePointCount(label) <= LABEL_MAX),
    }),
    (body, { userID, session }) => {
      // Must stay before addPayout, so that a session refused here leaves no new address behind.
      requireSettledDevice(db, session);
      return addPayout(platform, userID, body);
    },
    { budget },
  );

  user(
    '/wallet/payout/account/remove',
    z.object({ accountID: idField }),
    ({ accountID }, { userID }) => removePayout(db, userID, accountID),
    { budget },
  );

  // The withdrawal is handed to pay as a function, so it does not run before pay calls it. The
  // content made from the same body goes along, which ties the payment to what is withdrawn.
  user(
    '/wallet/withdraw/apply',
    z.object({ ...withdrawalFields, ...payerFields }),
    (body, { userID }) =>
      pay(platform, { userID, ...body }, withdrawalContent(body), () => withdraw(platform, userID, body)),
    { budget },
  );
}
