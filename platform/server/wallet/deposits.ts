/*
 * Takes a deposit from quote to credit. A quote fixes the estimate for a short time, an order gets
 * an exact amount of its own, and a submitted hash puts the order under review, after which it is
 * credited or rejected. The rows of depositOrders hold the state, and open orders limit both new
 * orders and the amounts still free. Wallet values are computed in BigInt and rounded down. Only
 * settling moves money, in the same transaction that marks the order as credited.
 */
import { randomInt } from 'node:crypto';
import { sendNotice } from '@platform/server/account/notices';
import { newID, newReadableCode } from '@platform/server/account/secrets';
import type { Db } from '@platform/server/database';
import { Refusal } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import { DAY_MS } from '@/base/durations';
import { currencyOf } from '@/format/currencies';
import { formatCryptoAmount } from '@/format/money';
import { DEPOSIT_CHANNELS, type DepositChannel } from './coinNetworks';
import { dollarPriceE8, walletCurrency } from './currency';
import { move, once, recordNumber, tellWalletChanged } from './ledger';

const QUOTE_LIFE_MS = 120_000;
/**
 * This deadline is only stored and shown. The one that submitHash enforces is the longer one
 * below, so a payment made in time can still be reported later.
 */
const PAY_WITHIN_MS = 30 * 60_000;
const SUBMIT_WITHIN_MS = DAY_MS;
/** Tails that tell the payments of a channel apart. */
const TAILS = 999;
const OPEN_ORDERS_MAX = 10;

/**
 * An order starts at 4, goes to 1 with its hash and ends at 2 or 3. The numbers are stored in rows
 * and written out in the partial indexes below, so changing one here alone would break both.
 */
const UNDER_REVIEW = 1;
const CREDITED = 2;
const REJECTED = 3;
const AWAITING_PAYMENT = 4;

/**
 * The unique index covers only orders under review or credited: one hash cannot count twice, yet a
 * rejected order does not block it. Hashes compare without regard to case. The column n gives the
 * order of creation and goes into the order number.
 */
export const depositTables = `
  create table if not exists depositQuotes (
    quoteID text primary key,
    userID text not null,
    coin text not null,
    network text not null,
    amountUnits integer not null,
    expiresAt integer not null
  ) strict;
  create table if not exists depositOrders (
    n integer primary key autoincrement,
    orderID text not null unique,
    userID text not null,
    channelID text not null,
    amountUnits integer not null,
    status integer not null,
    estMinor integer not null,
    creditedMinor integer,
    txHash text collate nocase,
    reviewRemark text not null default '',
    reviewAt integer,
    payDeadlineAt integer not null,
    submitDeadlineAt integer not null,
    createdAt integer not null
  ) strict;
  create index if not exists depositOrdersOfUser on depositOrders (userID, n);
  create index if not exists reviewedDeposits on depositOrders (reviewAt) where status = 1;
  create unique index if not exists countedHashes on depositOrders (txHash) where status in (1, 2);
  create table if not exists testPayments (
    hash text primary key collate nocase, userID text not null, orderID text not null
  ) strict;
`;

interface OrderRow {
  n: number;
  orderID: string;
  userID: string;
  channelID: string;
  amountUnits: number;
  status: number;
  estMinor: number;
  /**
   * Null until the order is credited.
   */
  creditedMinor: number | null;
  txHash: string | null;
  reviewRemark: string;
  payDeadlineAt: number;
  submitDeadlineAt: number;
  createdAt: number;
}

const channelOf = (channelID: string) => DEPOSIT_CHANNELS.find((channel) => channel.channelID === channelID);

/** What a deposit is worth in the wallet's smallest unit, rounded down. */
function worthOf(currency: string, { priceUsdE8 }: DepositChannel, amountUnits: number) {
  const minorOfOne = 10n ** BigInt(currencyOf(currency).decimals);
  // Amount, coin price and currency price each carry 8 decimals, hence the division by 10^24. For
  // 10.0123 USDT in a currency at 1 per dollar with two decimals: 1,001,230,000 × 10^8 × 10^8 ×
  // 100 / 10^24 is 1001.23, which gives 1001. Such products are far beyond what a number holds
  // exactly, so BigInt is needed.
  return Number((BigInt(amountUnits) * BigInt(priceUsdE8) * BigInt(dollarPriceE8(currency)) * minorOfOne) / 10n ** 24n);
}

function orderFacts(db: Db, row: OrderRow) {
  const { orderID, channelID, amountUnits, status, payDeadlineAt, submitDeadlineAt, createdAt, estMinor } = row;
  // An order outlives its channel: if the channel is no longer offered, coin and network are shown
  // empty and the order can still be listed.
  const channel = channelOf(channelID);
  return {
    orderID,
    orderNo: recordNumber('DP', createdAt, row.n),
    channelID,
    coin: channel?.coin ?? '',
    network: channel?.network ?? '',
    amountUnits,
    status,
    payDeadlineAt,
    submitDeadlineAt,
    createdAt,
    estMinor,
    currency: walletCurrency(db),
    ...(row.creditedMinor !== null && { creditedMinor: row.creditedMinor }),
    ...(row.reviewRemark && { reviewRemark: row.reviewRemark }),
  };
}

const findOrder = (db: Db, userID: string, orderID: string) =>
  db.get<OrderRow>('select * from depositOrders where userID = ? and orderID = ?', userID, orderID);

function requireOrder(db: Db, userID: string, orderID: string) {
  // The person is part of the query, so somebody else's order gets the same refusal as one that
  // does not exist.
  const row = findOrder(db, userID, orderID);
  if (!row) throw new Refusal(1002, 'No such order of yours');
  return row;
}

interface Wanted {
  coin: string;
  network: string;
  amountUnits: number;
}

export function quoteDeposit({ db, now }: Platform, userID: string, { coin, network, amountUnits }: Wanted) {
  const channel = DEPOSIT_CHANNELS.find((entry) => entry.coin === coin && entry.network === network);
  if (!channel) throw new Refusal(20218, 'This coin does not come in on this network');
  const currency = walletCurrency(db);
  const estMinor = worthOf(currency, channel, amountUnits);
  // Beyond this size a number no longer holds each whole unit exactly. The channel's least and
  // most are checked when the order is made.
  if (!Number.isSafeInteger(estMinor)) throw new Refusal(20221, 'Too much', { maxUnits: channel.maxUnits });
  const quoteID = newID();
  const expiresAt = now() + QUOTE_LIFE_MS;
  // Coin, network and amount are stored as asked, because requireQuote later compares all of them.
  db.run(
    'insert into depositQuotes (quoteID, userID, coin, network, amountUnits, expiresAt) values (?, ?, ?, ?, ?, ?)',
    quoteID,
    userID,
    coin,
    network,
    amountUnits,
    expiresAt,
  );
  return {
    quoteID,
    coin,
    network,
    amountUnits,
    estMinor,
    currency,
    priceUsdE8: channel.priceUsdE8,
    fxE8: dollarPriceE8(currency),
    priceSource: 'Local test rate',
    priceStale: false,
    priceFetchedAt: now(),
    expiresAt,
  };
}

function requireQuote({ db, now }: Platform, userID: string, quoteID: string, wanted: Wanted) {
  // The quote must be this person's, match the order in coin, network and amount, and not have run
  // out; at expiresAt itself it is already too late. Any mismatch gives the same refusal.
  const isValid = db.get(
    `select 1 from depositQuotes
     where quoteID = ? and userID = ? and coin = ? and network = ? and amountUnits = ? and expiresAt > ?`,
    quoteID,
    userID,
    wanted.coin,
    wanted.network,
    wanted.amountUnits,
    now(),
  );
  if (!isValid) throw new Refusal(20231, 'The rate has changed');
}

/** The exact amount names the order: no other open one of its channel has it. */
function freeAmount({ db, now }: Platform, { channelID, stepUnits }: DepositChannel, amountUnits: number) {
  for (let tries = 0; tries < 50; tries += 1) {
    // The upper bound of randomInt is exclusive, so the tail is 1 to 999 steps and the amount is
    // always a little above the wanted one. For 10 USDT, 1,000,000,000 units with a step of
    // 10,000, the tail 123 gives 1,001,230,000, or 10.0123 USDT.
    const candidate = amountUnits + randomInt(1, TAILS + 1) * stepUnits;
    // An unpaid order holds its amount until its submit deadline, and one under review until it is
    // decided. After that the amount is free again.
    const isTaken = db.get(
      `select 1 from depositOrders where channelID = ? and amountUnits = ?
       and (status = ${UNDER_REVIEW} or (status = ${AWAITING_PAYMENT} and submitDeadlineAt > ?))`,
      channelID,
      candidate,
      now(),
    );
    if (!isTaken) return candidate;
  }
  // Random tries may miss a free tail on a crowded channel; after 50 the person is asked to choose
  // another amount instead of searching on.
  throw new Refusal(20255, 'This amount is taken');
}

/**
 * No status marks an order that ran out: it stays at awaiting payment, and the deadline in this
 * query is what stops it from counting.
 */
const openOrders = ({ db, now }: Pick<Platform, 'db' | 'now'>, userID: string) =>
  db.all<Pick<OrderRow, 'status'>>(
    `select status from depositOrders where userID = ?
     and (status = ${UNDER_REVIEW} or (status = ${AWAITING_PAYMENT} and submitDeadlineAt > ?))`,
    userID,
    now(),
  );

export const hasOpenDeposit = (platform: Platform, userID: string) => openOrders(platform, userID).length > 0;

interface DepositRequest {
  channelID: string;
  amountUnits: number;
  quoteID: string;
  idempotencyKey: string;
}

export function orderDeposit(platform: Platform, userID: string, wanted: DepositRequest) {
  const { db } = platform;
  const { channelID, amountUnits, quoteID, idempotencyKey: key } = wanted;
  // Channel and amount go along with the key as the content of the request. The checks and the
  // creation are inside the function given to once, so a repeat of a finished request is answered
  // with the order it made.
  const { orderID, replayed } = once(platform, { userID, key }, ['deposit', channelID, amountUnits], () => {
    const channel = channelOf(channelID);
    if (!channel) throw new Refusal(20219, 'No such address');
    const { coin, network, minUnits, maxUnits } = channel;
    if (amountUnits < minUnits) throw new Refusal(20220, 'Too little', { minUnits });
    if (amountUnits > maxUnits) throw new Refusal(20221, 'Too much', { maxUnits });
    // Without a quote there is nothing to compare. The order's own estimate is computed anew in
    // createOrder either way.
    if (quoteID) requireQuote(platform, userID, quoteID, { coin, network, amountUnits });
    const open = openOrders(platform, userID);
    // Checked before the count, since one order under review is enough to stop a new one, however
    // few are open.
    if (open.some(({ status }) => status === UNDER_REVIEW)) throw new Refusal(20222, 'One is under review');
    if (open.length >= OPEN_ORDERS_MAX) {
      throw new Refusal(20222, 'Pay one of your open orders first', { unpaid: open.length });
    }
    return { orderID: createOrder(platform, userID, channel, amountUnits) };
  });
  // Read again from the table, so a replayed request shows the order as it stands now.
  return { ...orderFacts(db, requireOrder(db, userID, orderID)), replayed };
}

function createOrder(platform: Platform, userID: string, channel: DepositChannel, wantedUnits: number) {
  const { db } = platform;
  const orderID = newID();
  // From here on the amount with its tail counts: the estimate, the notice and the later credit
  // use it, not the wanted one.
  const amountUnits = freeAmount(platform, channel, wantedUnits);
  const createdAt = platform.now();
  db.run(
    `insert into depositOrders
     (orderID, userID, channelID, amountUnits, status, estMinor, payDeadlineAt, submitDeadlineAt, createdAt)
     values (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    orderID,
    userID,
    channel.channelID,
    amountUnits,
    AWAITING_PAYMENT,
    worthOf(walletCurrency(db), channel, amountUnits),
    createdAt + PAY_WITHIN_MS,
    createdAt + SUBMIT_WITHIN_MS,
    createdAt,
  );
  // a double tap selects all of it
  const hash = `TEST${newReadableCode(12)}`;
  // Ties the hash to this one order. isPaidBy looks here, so without this row the order could not
  // be paid.
  db.run('insert into testPayments (hash, userID, orderID) values (?, ?, ?)', hash, userID, orderID);
  tellWalletChanged(platform, [userID], orderID, 'deposit');
  const amount = formatCryptoAmount(amountUnits, channel.coin);
  // The amount shown is the exact one with its tail. Both texts must contain the hash, as the
  // person has to enter it to finish the deposit.
  const locales = {
    en: {
      title: 'Test deposit',
      content: `No real coins are needed. To finish the deposit of ${amount}, enter this transaction hash:\n${hash}`,
    },
    'zh-CN': { title: '测试充值', content: `无需真实转账。要完成 ${amount} 的充值，请填写此交易哈希：\n${hash}` },
  };
  sendNotice(platform, userID, { locales, defaultLocale: 'en' });
  return orderID;
}

/** Whether this payment is the order's. */
const isPaidBy = (db: Db, orderID: string, hash: string | null) =>
  db.get('select 1 from testPayments where hash = ? and orderID = ?', hash, orderID) !== undefined;

/** For examples: what the person reads in a notice. */
export const testHashOf = (db: Db, orderID: string) =>
  db.get<{ hash: string }>('select hash from testPayments where orderID = ?', orderID)?.hash ?? '';

/** Counts once in the whole system. One that isn't the order's changes nothing, so that a slip can be mended. */
export function submitHash(platform: Platform, userID: string, orderID: string, txHash: string) {
  const { db, settings } = platform;
  return db.transact(() => {
    const order = requireOrder(db, userID, orderID);
    // Ignores case, as the nocase columns do; otherwise the same hash in other letters would not
    // pass for a repeat.
    const isRepeat = order.txHash?.toLowerCase() === txHash.toLowerCase();
    if (order.status !== AWAITING_PAYMENT) {
      // A hash sent twice, for example after a lost answer, gets the order as it is and changes
      // nothing, even when the order has been decided.
      if (isRepeat) return { ...orderFacts(db, order), replayed: true };
      throw new Refusal(20259, 'This order has its hash');
    }
    // Comes after the check for a repeat, so a hash accepted in time can be sent again after the
    // deadline.
    if (order.submitDeadlineAt <= platform.now()) throw new Refusal(20256, 'Too late');
    // Looks through the orders of all people, not only this one's. The unique index countedHashes
    // keeps the same rule in the table itself.
    const isCounted = db.get(
      `select 1 from depositOrders where txHash = ? and status in (${UNDER_REVIEW}, ${CREDITED})`,
      txHash,
    );
    if (isCounted) throw new Refusal(20242, 'This payment was counted already');
    // Thrown before anything is written, so the order keeps awaiting payment and another hash can
    // be tried.
    if (!isPaidBy(db, orderID, txHash)) throw new Refusal(20243, 'Not found on the test network');
    // Sets the time from which dueDeposits picks the order up. Until then the staff can decide it
    // through reviewDeposits.
    db.run(
      'update depositOrders set status = ?, txHash = ?, reviewAt = ? where orderID = ?',
      UNDER_REVIEW,
      txHash,
      platform.now() + settings.depositReviewMs,
      orderID,
    );
    tellWalletChanged(platform, [userID], orderID, 'deposit');
    return { ...orderFacts(db, requireOrder(db, userID, orderID)), replayed: false };
  });
}

/** Credits what the network confirms; the staff may decide otherwise. */
function settle(platform: Platform, order: OrderRow, rejectedFor?: string) {
  const { db } = platform;
  const { orderID, userID, amountUnits } = order;
  const channel = channelOf(order.channelID);
  const refID = orderID;
  db.transact(() => {
    // Only undefined means credit; any text, even an empty one, rejects. An order whose channel is
    // gone is rejected too, since without a price it has no worth.
    if (rejectedFor !== undefined || !channel) {
      const remark = rejectedFor ?? 'Unknown address';
      db.run('update depositOrders set status = ?, reviewRemark = ? where orderID = ?', REJECTED, remark, orderID);
      tellWalletChanged(platform, [userID], refID, 'deposit');
      return;
    }
    // Computed from the prices at this moment and not taken from estMinor, so the credit can
    // differ from the estimate if prices or rates changed in between.
    const available = worthOf(walletCurrency(db), channel, amountUnits);
    const remark = formatCryptoAmount(amountUnits, channel.coin);
    db.run('update depositOrders set status = ?, creditedMinor = ? where orderID = ?', CREDITED, available, orderID);
    // In the same transaction as the status, so an order is never marked as credited without its
    // money, nor the money added while the order still waits.
    move(platform, { userID, type: 'deposit_credit', available, remark, signal: 'deposit', refID });
  });
}

/**
 * The payment is checked again, because orders that came under review without that check may still
 * be waiting; those are rejected here.
 */
function review(platform: Platform, order: OrderRow) {
  // earlier releases took any hash for review
  settle(
    platform,
    order,
    isPaidBy(platform.db, order.orderID, order.txHash) ? undefined : 'Not found on the test network',
  );
}

/**
 * Gives one function for each order that is due and settles nothing by itself, so the caller
 * chooses when each runs.
 */
export const dueDeposits = (platform: Platform) =>
  platform.db
    .all<OrderRow>(`select * from depositOrders where status = ${UNDER_REVIEW} and reviewAt <= ?`, platform.now())
    .map((order) => () => review(platform, order));

/** What the staff decides about everything that waits of one person; gives how many there were. */
export function reviewDeposits(platform: Platform, userID: string, rejectedFor?: string) {
  // Takes orders whose review time has not come yet as well, oldest first. The staff's word
  // replaces the check of the hash that review makes.
  const waiting = platform.db.all<OrderRow>(
    `select * from depositOrders where status = ${UNDER_REVIEW} and userID = ? order by n`,
    userID,
  );
  // Each order is settled in a transaction of its own here, so unless the caller has opened one
  // around it, a failure leaves the earlier ones decided.
  for (const order of waiting) settle(platform, order, rejectedFor);
  return waiting.length;
}

export function depositsOf(db: Db, userID: string, pageNumber: number, showNumber: number) {
  // Pages start at 1 and show the newest first: page 3 with 20 to a page skips 40 orders.
  const rows = db.all<OrderRow>(
    'select * from depositOrders where userID = ? order by n desc limit ? offset ?',
    userID,
    showNumber,
    (pageNumber - 1) * showNumber,
  );
  // Counts all orders of the person, so the total stays the same on each page, even on one past
  // the end whose list is empty.
  const total =
    db.get<{ total: number }>('select count(*) as total from depositOrders where userID = ?', userID)?.total ?? 0;
  return { total, list: rows.map((row) => orderFacts(db, row)) };
}

export const depositOf = (db: Db, userID: string, orderID: string) => orderFacts(db, requireOrder(db, userID, orderID));
