/*
 * Runs the wallet through its endpoints on a test platform with demo people, who come signed in
 * and with a payment PIN from enter. Payments mostly go through pay of testWallet.ts, which enters
 * the PIN for a binding and then sends the request with the ticket it got. Results are read from
 * error codes, balances and the messages on an open connection. Where waiting would take too long,
 * settings shorten the times, or a test changes the database directly.
 */
import { join } from 'node:path';
import { passwordOf } from '@platform/server/account/secrets';
import { openDatabase } from '@platform/server/database';
import { connect } from '@platform/server/testConnection';
import { PASSWORD } from '@platform/server/testing';
import { expect, onTestFinished, test } from 'vitest';
import { PIN, startWallets } from './testWallet';

/**
 * The key follows the amount unless one is given, so 1234 cents make tr-1234. Two payments of the
 * same amount therefore share a key.
 */
const transferTo = (toUserID: string, amountCents: number, idempotencyKey = `tr-${amountCents}`) => ({
  scene: 'transfer',
  idempotencyKey,
  toUserID,
  amountCents,
});

test('a transfer is paid once for its key, only with its own ticket, and reads the same on both sides', async () => {
  const { enter, url } = await startWallets();
  const [alice, ben] = [await enter('alice'), await enter('ben')];
  // Connected before anything is paid, so that the card of the transfer is received here and can
  // be read further down.
  const screen = await connect(url(), ben.imToken);
  const [before, bensBefore] = [await alice.balance(), await ben.balance()];
  const lunch = transferTo(ben.userID, 1234);
  const remark = { remark: ' Lunch ' };

  // The PIN is entered for 1234 cents but 9999 are sent, so the binding of the ticket does not
  // match. Neither this refusal nor the next uses up the key: the payment after them goes through
  // as a first one.
  expect((await alice.pay('transfer', lunch, remark, { amountCents: 9999 })).errCode).toBe(20251);
  expect((await alice.ask('transfer', { ...lunch, ...remark, payTicket: 'guessed' })).errCode).toBe(20251);
  expect((await alice.pay('transfer', lunch, remark)).data).toEqual({ replayed: false });
  // The remark is no part of the payment content, so an empty one still makes this a repeat,
  // answered with the time of the first payment.
  const { data: repeat } = await alice.pay('transfer', lunch, { remark: '' });
  expect(repeat).toEqual({ replayed: true, paidAt: expect.any(Number) });
  // This ticket is right for 1 cent, but the key already stands for 1234. The refusal names the
  // amount and the time of what was paid.
  const other = await alice.pay('transfer', { ...lunch, amountCents: 1 }, remark);
  expect(other).toMatchObject({ errCode: 20217, data: { amount: 1234, paidAt: repeat.paidAt } });
  // Five requests were sent with this key, and the money moved once.
  expect((await alice.balance()).availableCents).toBe(before.availableCents - 1234);
  expect((await ben.balance()).availableCents).toBe(bensBefore.availableCents + 1234);

  const { data: card } = await screen.nextCustom(931);
  // An unknown ID is asked for as well; it has to drop out without spoiling the answer for the
  // real one.
  const states = async (asker: typeof ben) =>
    (await asker.ask('transfer/states', { transferIDs: [card.transferID, 'other'] })).data.states;
  expect(await states(ben)).toMatchObject([{ fromUserID: alice.userID, amountCents: 1234, remark: 'Lunch' }]);
  // Chen is neither sender nor payee, so even the real ID shows him nothing.
  expect(await states(await enter('chen'))).toEqual([]);
});

test('refuses payments that are no money, too much, or to somebody else than a friend', async () => {
  const { enter, signIn } = await startWallets();
  const alice = await enter('alice');
  const [ben, dana] = [(await signIn('ben')).data.userID, (await signIn('dana')).data.userID];
  const codes = [];
  // The first four amounts break the rule of amountField. 400,000 is within the limit for one
  // transfer and fails later with 20201, while 500,001 is over that limit. The last three payees
  // share the key tr-100, which works because a refused payment leaves its key free.
  for (const [to, amount] of [
    [ben, 0],
    [ben, -5],
    [ben, 0.5],
    [ben, 2 ** 53],
    [ben, 400_000],
    [ben, 500_001],
    [dana, 100],
    [alice.userID, 100],
    ['10000', 100],
  ]) {
    codes.push((await alice.pay('transfer', transferTo(to, amount), { remark: '' })).errCode);
  }
  expect(codes).toEqual([1001, 1001, 1001, 1001, 20201, 20206, 20205, 20205, 20205]);
});

test('somebody who is held back for trying numbers can be paid, somebody whom one has blocked cannot', async () => {
  // The helper turns rate limits off by default; the settings given here come last and turn them
  // on again.
  const { enter, call, url } = await startWallets({ rateLimits: true });
  const [alice, ben] = [await enter('alice'), await enter('ben')];
  // A hundred numbers from 1000000000 to 1000000099: the first lookup passes, the second is held
  // back with 20005.
  const userIDs = Array.from({ length: 100 }, (_, index) => `${1_000_000_000 + index}`);
  const lookUp = async () => (await call('/user/find/full', { userIDs }, ben.token)).errCode;
  expect([await lookUp(), await lookUp()]).toEqual([0, 20005]);
  // Ben's limit concerns his own lookups, so requirePayee still lets money reach him.
  expect((await alice.pay('transfer', transferTo(ben.userID, 100), { remark: '' })).errCode).toBe(0);
  await (await connect(url(), alice.imToken)).request('addBlack', { toUserID: ben.userID });
  // Another amount and so another key; with tr-100 this would be a repeat of the payment above.
  expect((await alice.pay('transfer', transferTo(ben.userID, 200), { remark: '' })).errCode).toBe(20244);
  // The same refusal is given by the check of the payee, for which no PIN has to be entered.
  expect((await alice.ask('payee/check', { toUserID: ben.userID })).errCode).toBe(20244);
});

test('five wrong PINs lock it, a reset opens it and ends old tickets', async () => {
  const { enter } = await startWallets();
  const alice = await enter('alice');
  const binding = transferTo('200000002', 5);
  // Taken before the wrong entries, to see later that the reset ends it although its five minutes
  // are not over.
  const { payTicket } = (await alice.ask('paypwd/verify', { ...binding, password: PIN })).data;
  const answers = [];
  // Six rounds for five tries: the fifth wrong PIN locks, and the sixth meets the lock.
  for (let tries = 0; tries < 6; tries += 1) {
    const { errCode, data } = await alice.ask('paypwd/verify', { ...binding, password: '000001' });
    answers.push([errCode, data.remainingAttempts]);
  }
  expect(answers).toEqual([
    [20249, 4],
    [20249, 3],
    [20249, 2],
    [20249, 1],
    [20250, undefined],
    [20250, undefined],
  ]);
  // 10,800 seconds are three hours, the whole lock, as it has only just begun.
  expect((await alice.ask('paypwd/status')).data).toMatchObject({ isSet: true, locked: true, retryAfterSec: 10_800 });
  const loginPassword = passwordOf(PASSWORD);
  // A locked PIN still counts as set, so it can't be replaced by setting one anew; only the reset
  // is left.
  expect((await alice.ask('paypwd/set', { loginPassword, password: PIN })).errCode).toBe(20252);
  // Digits in a row are refused before the login password is looked at.
  expect((await alice.ask('paypwd/reset', { loginPassword, newPassword: '456789' })).errCode).toBe(20253);
  // The code of a wrong login password comes through unchanged, because requireLogin rewrites only
  // the one of the login guard.
  expect((await alice.ask('paypwd/reset', { loginPassword: 'wrong', newPassword: PIN })).errCode).toBe(20001);
  // The PIN is the same as before. Storing it still lifts the lock and deletes the tickets.
  expect((await alice.ask('paypwd/reset', { loginPassword, newPassword: PIN })).errCode).toBe(0);
  expect((await alice.ask('paypwd/status')).data).toMatchObject({ locked: false, remainingAttempts: 5 });
  expect((await alice.ask('transfer', { ...binding, remark: '', payTicket })).errCode).toBe(20251);

  // nor does one for which the old PIN was still being compared at the moment of the reset
  const reset = alice.ask('paypwd/reset', { loginPassword, newPassword: '314159' });
  const late: string[] = [];
  // Starts with a made-up success so that the first round runs. Tickets are collected for as long
  // as the old PIN is accepted; the first refusal ends the loop, once the new PIN has taken its
  // place.
  for (let answer = { errCode: 0 }; answer.errCode === 0; ) {
    const verified = await alice.ask('paypwd/verify', { ...binding, password: PIN });
    if (verified.errCode === 0) late.push(verified.data.payTicket);
    answer = verified;
  }
  expect((await reset).errCode).toBe(0);
  // However close to the reset a ticket was given, it must be gone; one that still paid would mean
  // that the old PIN outlived its replacement.
  for (const ticket of late) {
    expect((await alice.ask('transfer', { ...binding, remark: '', payTicket: ticket })).errCode).toBe(20251);
  }
});

test('a packet gives each member one share, ends with the last, and a dismissed group gives the rest back', async () => {
  const { enter, call, url } = await startWallets();
  const [alice, ben, chen, dana] = [await enter('alice'), await enter('ben'), await enter('chen'), await enter('dana')];
  const screen = await connect(url(), ben.imToken);
  const groups = await screen.request('createGroup', {
    groupInfo: { groupName: 'Three', groupType: 2 },
    memberUserIDs: [alice.userID, chen.userID],
  });
  const { groupID } = groups.d;
  const packet = { scene: 'packet', groupID, type: 'lucky', totalCents: 1000, count: 3 };
  // The packetID is read from the card on Ben's connection, so each call also takes that card off
  // before the next packet is sent.
  const send = async (idempotencyKey: string) => {
    await ben.pay('packet/send', { ...packet, idempotencyKey }, { blessing: 'For tea' });
    return (await screen.nextCustom(930)).data.packetID as string;
  };
  const start = await ben.balance();
  const packetID = await send('pk-first');
  const amounts = [];
  // Alice taps twice. Her second tap answers with her first share again, so three people share the
  // three parts and the 1000 cents are used up.
  for (const member of [alice, chen, alice, ben]) amounts.push((await member.ask('packet/grab', { packetID })).data);
  expect(amounts[2]).toEqual(amounts[0]);
  const { data } = await alice.ask('packet/detail', { packetID });
  expect(data.packet).toMatchObject({ status: 'finished', grabbedCount: 3, grabbedCents: 1000, totalCents: 1000 });
  expect(data.selfAmountCents).toBe(amounts[0].amountCents);
  // Dana is not in the group: grabbing is refused, and asking for the state leaves the packet out.
  expect((await dana.ask('packet/grab', { packetID })).errCode).toBe(1203);
  expect((await dana.ask('packet/states', { packetIDs: [packetID] })).data.states).toEqual([]);

  // Only one of three shares is taken this time, so the packet is still open when the group is
  // dismissed.
  const second = await send('pk-second');
  await alice.ask('packet/grab', { packetID: second });
  // Read after the second packet was paid, so the sum that comes back can be measured alone.
  const open = await ben.balance();
  const blockers = async () => (await call('/account/deletion/precheck', {}, ben.token)).data.blockers;
  // An open packet also stands in the way of deleting the account of its sender.
  expect(await blockers()).toContainEqual({ code: 'red_packet_active' });
  expect((await call('/group/dismiss_completely', { groupID }, ben.token)).errCode).toBe(0);
  const taken = (await alice.ask('packet/detail', { packetID: second })).data;
  expect(taken.packet.status).toBe('expired');
  // Ben gets back what Alice did not take: with a share of 300 for her it would be 700.
  expect((await ben.balance()).availableCents).toBe(open.availableCents + 1000 - taken.selfAmountCents);
  // Ben paid 2000 cents and got back only his share of the first packet, so he has to have less
  // than at the start.
  expect(start.availableCents).toBeGreaterThan(open.availableCents);
});

test('whoever may no longer write in a group hears why no packet goes there', async () => {
  const { enter, url } = await startWallets();
  const [alice, ben] = [await enter('alice'), await enter('ben')];
  const owner = await connect(url(), ben.imToken);
  const groupInfo = { groupName: 'Two', groupType: 2 };
  const { groupID } = (await owner.request('createGroup', { groupInfo, memberUserIDs: [alice.userID] })).d;
  const packet = { scene: 'packet', idempotencyKey: 'pk-1', groupID, type: 'equal', totalCents: 100, count: 1 };
  const codes = [];
  // Ben, who made the group, first mutes and then dismisses it, and Alice tries after each step.
  // The order matters, since nothing can be muted once the group is gone. Her packet can keep its
  // key because neither try is paid.
  for (const [name, argument] of [
    ['changeGroupMute', { groupID, isMute: true }],
    ['dismissGroup', groupID],
  ] as const) {
    await owner.request(name, argument);
    codes.push((await alice.pay('packet/send', packet, { blessing: '' })).errCode);
  }
  expect(codes).toEqual([1403, 1204]);
});

test('what nobody took of a packet comes back when its time is over, and no tap is late', async () => {
  // A life of one millisecond is over by the time the packet can be grabbed.
  const { enter, url } = await startWallets({ packetLifeMs: 1 });
  const [alice, ben] = [await enter('alice'), await enter('ben')];
  const screen = await connect(url(), ben.imToken);
  const before = await alice.balance();
  const packet = {
    scene: 'packet',
    idempotencyKey: 'pk-1',
    toUserID: ben.userID,
    type: 'equal',
    totalCents: 700,
    count: 1,
  };
  await alice.pay('packet/send', packet, { blessing: '' });
  const { packetID } = (await screen.nextCustom(930)).data;
  expect((await ben.ask('packet/grab', { packetID })).errCode).toBe(20208);
  // Awaited before Alice's balance is read, so the comparison comes after the notice that names
  // this packet.
  expect(await screen.nextBusiness('vrel.wallet.changed')).toMatchObject({ kind: 'balance', refID: packetID });
  // Compares the available and the frozen cents, so none of the 700 may be left in either place.
  expect(await alice.balance()).toEqual(before);
  expect((await ben.ask('packet/states', { packetIDs: [packetID] })).data.states[0].status).toBe('expired');
});

test('a withdrawal and a deposit wait for their review and tell their owner how it ended', async () => {
  // Reviews are due at once, yet they still happen after the answer, which is why the results
  // below are polled or awaited as notices.
  const { enter, url } = await startWallets({ withdrawReviewMs: 0, depositReviewMs: 0 });
  const alice = await enter('alice');
  const screen = await connect(url(), alice.imToken);
  const before = await alice.balance();
  const book = (await alice.ask('payout/accounts')).data;
  const { accountID: payoutAccountID } = book.list[0];
  const binding = { scene: 'withdraw', idempotencyKey: 'wd-first', payoutAccountID, amountCents: 5001 };
  const { data } = await alice.pay('withdraw/apply', binding, {});
  // The fee is taken out of the amount, not added to it: 50 + 4951 = 5001.
  expect(data).toMatchObject({ feeCents: 50, actualCents: 4951, replayed: false });
  expect((await screen.nextBusiness('vrel.wallet.changed')).kind).toBe('withdraw');
  // Frozen cents are back to what they were, and the whole 5001 have left the available ones.
  await expect.poll(alice.balance).toEqual({ ...before, availableCents: before.availableCents - 5001 });

  const order = async (idempotencyKey: string) =>
    (await alice.ask('deposit/order', { channelID: 'usdt-sol', amountUnits: 5e9, quoteID: '', idempotencyKey })).data;
  // Takes the test hash out of the English text of the next official notice.
  const hashOf = async () => {
    const { data: notice } = await screen.nextCustom('official_notification');
    return /TEST\w+/.exec(notice.locales.en.content)?.[0] ?? '';
  };
  const outcome = (orderID: string) => async () =>
    (await alice.ask('deposit/order/detail', { orderID })).data.order.status;
  // The order is placed before its notice is awaited; the array keeps this sequence.
  const [first, hash] = [await order('dp-first'), await hashOf()];
  expect(first).toMatchObject({ status: 4, replayed: false });
  // The same key gives the same order back instead of opening another.
  expect((await order('dp-first')).orderID).toBe(first.orderID);
  const second = await order('dp-second');
  const submit = (orderID: string, txHash: string) => alice.ask('deposit/order/tx', { orderID, txHash });
  // A real hash for the wrong order, and a changed hash for the right one. Both are refused
  // without using the hash up, so the proper pair still works afterwards.
  const slips = [await submit(second.orderID, hash), await submit(first.orderID, `${hash}x`)];
  expect(slips.map(({ errCode }) => errCode)).toEqual([20243, 20243]);
  expect((await submit(first.orderID, hash)).data).toMatchObject({ status: 1, replayed: false });
  expect((await submit(first.orderID, hash)).data).toMatchObject({ replayed: true });
  // The same pair was refused with 20243 above. Now that the hash has served the first order, the
  // code is 20242.
  expect((await submit(second.orderID, hash)).errCode).toBe(20242);
  await expect.poll(outcome(first.orderID)).toBe(2);
  // Once the order has reached status 2, another hash is no longer taken.
  expect((await submit(first.orderID, 'other')).errCode).toBe(20259);
  const [bill] = (await alice.ask('transactions', { pageNumber: 1, showNumber: 20 })).data.list;
  // The bill of the deposit is expected at the head of the list. The pattern leaves the decimals
  // of the amount open.
  expect(bill).toMatchObject({ type: 'deposit_credit', remark: expect.stringMatching(/^50\.\d+ USDT$/) });
});

test('the last cents of a wallet can be withdrawn, but not from a suspended account', async () => {
  // An hour of review keeps the withdrawals waiting until the test makes them due in the database.
  const { enter, dataDir } = await startWallets({ withdrawReviewMs: 60 * 60_000 });
  // A second connection to the file of the running platform, closed when the test is finished.
  const db = openDatabase(join(dataDir, 'platform.sqlite'));
  onTestFinished(() => db.close());
  const withdraw = async (person: Awaited<ReturnType<typeof enter>>, amountCents: number) => {
    // The same address is added at each call. From the second time on the saved entry comes back,
    // so each person uses one account throughout.
    const payout = { coin: 'USDT', network: 'SOL', address: 'TEST-all-that-is-left', label: '' };
    const { accountID } = (await person.ask('payout/account/add', payout)).data.account;
    const binding = { scene: 'withdraw', idempotencyKey: `wd-${amountCents}`, payoutAccountID: accountID, amountCents };
    return (await person.pay('withdraw/apply', binding, {})).errCode;
  };
  const [olive, chen] = [await enter('olive'), await enter('chen')];
  const { availableCents } = await olive.balance();
  const codes = [];
  // The first withdrawal leaves 5 cents. Taking 4 of them is refused with 20209, while 5, which
  // empties the wallet, is allowed.
  for (const amount of [availableCents - 5, 4, 5]) codes.push(await withdraw(olive, amount));
  expect([...codes, await withdraw(chen, 2000)]).toEqual([0, 20209, 0, 0]);

  db.run("update users set state = 'suspended' where userID = ?", chen.userID);
  // Makes the waiting withdrawals of both people due now.
  db.run('update withdrawals set reviewAt = 0 where userID in (?, ?)', chen.userID, olive.userID);
  // Olive's cents leaving the frozen part show that the review has run, so Chen's can be looked at
  // next.
  await expect.poll(olive.balance, { timeout: 20_000 }).toEqual({ availableCents: 0, frozenCents: 0 });
  // The 2000 cents of the suspended account stay frozen: neither paid out nor given back.
  expect(db.get('select frozen from wallets where userID = ?', chen.userID)).toEqual({ frozen: 2000 });
});

test('the currency of a data folder stays what it was', async () => {
  const { restart, enter } = await startWallets({ walletCurrency: 'JPY' });
  const alice = await enter('alice');
  expect((await alice.ask('config')).data.currency).toBe('JPY');
  // Restarted without naming a currency, and JPY still has to be the answer.
  await restart();
  expect((await alice.ask('config')).data.currency).toBe('JPY');
});
