/*
 * Sends random payments from many users to a server in a process of its own, then checks in the
 * database that the sums still agree. The users are registered by a platform inside the test
 * process, which closes before the child starts on the same directory. The test keeps its own
 * connection to that database, for balances, hashes and the final figures. A request is repeated
 * until an answer is read, under a key that stays the same, so a payment whose reply was lost must
 * still count once.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { passwordOf } from '@platform/server/account/secrets';
import { type Db, openDatabase } from '@platform/server/database';
import { startPlatform } from '@platform/server/main';
import { PASSWORD } from '@platform/server/testing';
import { createRandom } from '@platform/server/testRandom';
import { expect, onTestFinished, test } from 'vitest';
import { balanceOf, type PaymentContent } from './ledger';
import { packetContent, transferContent, withdrawalContent } from './paymentContent';
import { issueTicket } from './payPins';

/* Twenty people move money at once while replies get lost and the server is killed. A longer run, or another one:
   MONEY_STEPS=10000 MONEY_SEED=7 npx vitest run platform/server/wallet/moneyRun.test.ts */
const STEPS = Number(process.env.MONEY_STEPS ?? 400);
const SEED = Number(process.env.MONEY_SEED ?? 1);
const PEOPLE = 20;
/**
 * With 400 steps this is 134, so the server is killed at steps 134 and 268; 402 lies beyond the
 * end.
 */
const KILL_EVERY = Math.ceil(STEPS / 3);

interface Person {
  userID: string;
  token: string;
}

async function preparePeople(dataDir: string) {
  const platform = await startPlatform({ port: 0, dataDir, settings: { demoData: false, rateLimits: false } });
  const register = async (index: number): Promise<Person> => {
    const user = { nickname: `P${index}`, account: `person${index}`, password: passwordOf(PASSWORD) };
    const body = {
      invitationCode: platform.welcome.invitation,
      securityQuestionID: 4,
      securityAnswer: 'Rex',
      user: { ...user, areaCode: '+1', phoneNumber: String(2_025_550_100 + index) },
      deviceID: `device-${index}`,
    };
    const response = await fetch(`${platform.url}/api/account/register`, {
      method: 'POST',
      body: JSON.stringify(body),
    });
    const { data } = (await response.json()) as { data: { userID: string; chatToken: string } };
    return { userID: data.userID, token: data.chatToken };
  };
  const people = await Promise.all(Array.from({ length: PEOPLE }, (_, index) => register(index)));
  const ids = people.map(({ userID }) => userID);
  // The comparison takes each pair once and nobody with himself: 190 calls for twenty people.
  for (const userID of ids) for (const other of ids) if (userID < other) platform.im.befriend(userID, other);
  const [owner = '', ...memberUserIDs] = ids;
  const group = { groupInfo: { groupName: 'All', groupType: 2 }, memberUserIDs };
  const { groupID } = platform.im.request(owner, 'createGroup', group);
  await platform.close();
  return { people, groupID };
}

async function launch(dataDir: string, port: string) {
  const script = join(import.meta.dirname, 'moneyRunServer.ts');
  const child = spawn(process.execPath, ['--import', 'tsx', script, dataDir, port], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const [output] = await once(child.stdout, 'data');
  return { child, url: String(output).trim() };
}

/**
 * SIGKILL cannot be caught, so the server gets no chance to finish what it is doing. Waiting for
 * the exit leaves the port free for the next launch.
 */
async function kill(child: ChildProcess) {
  child.kill('SIGKILL');
  await once(child, 'exit');
}

/**
 * SQL gives null for the sum of no rows, which counts as 0 here. Both strings become part of the
 * statement, so pass fixed text only.
 */
const sum = (db: Db, value: string, rows: string) =>
  db.get<{ sum: number | null }>(`select sum(${value}) as sum from ${rows}`)?.sum ?? 0;

test('no unit of money is lost or made, whatever happens on the way', { timeout: 600_000 }, async () => {
  // The seed fixes the order of the numbers, not who draws them: that depends on which reply comes
  // first, so two runs with one seed can differ.
  const random = createRandom(SEED);
  const dataDir = mkdtempSync(join(tmpdir(), 'vrelmoot-money-'));
  const { people, groupID } = await preparePeople(dataDir);
  let { child, url } = await launch(dataDir, '0');
  const db = openDatabase(join(dataDir, 'platform.sqlite'));
  // Reads child only when the test is over, so it stops the server launched last.
  onTestFinished(() => {
    child.kill('SIGKILL');
    db.close();
    rmSync(dataDir, { recursive: true, force: true });
  });
  // the PIN itself is checked elsewhere, and slow on purpose
  for (const { userID } of people) db.run("insert into payPins (userID, hash) values (?, 'none')", userID);

  /** Asks until an answer comes, as an app does that never hears what became of its request. */
  const ask = async (person: Person, path: string, body: () => object) => {
    for (;;) {
      // Drawn for each attempt: about one reply in twenty is thrown away although the server has
      // answered, and the same request goes out again.
      const isLost = random.chance(0.05);
      try {
        const response = await fetch(`${url}/api/wallet/${path}`, {
          method: 'POST',
          headers: { token: person.token },
          body: JSON.stringify(body()),
        });
        if (!isLost) return (await response.json()) as { errCode: number; data: Record<string, unknown> };
        await response.body?.cancel();
      } catch {
        // Nobody listens between a kill and the next launch, and a reply can break off halfway;
        // both end here and are tried again after 50 ms.
        await new Promise((resolve) => setTimeout(resolve, 50));
      }
    }
  };

  let keys = 0;
  const paid: Record<string, number> = {};
  // The content is fixed before the first attempt. If it changed between attempts, the ledger
  // would refuse the repeat as something else under the same key.
  const pay = async (person: Person, path: string, content: PaymentContent, more: object) => {
    keys += 1;
    const idempotencyKey = `key-${keys}`;
    const body = () => {
      const payTicket = issueTicket({ db, now: Date.now }, person.userID, idempotencyKey, content);
      return { ...more, idempotencyKey, payTicket };
    };
    const { errCode } = await ask(person, path, body);
    // the last one: less than a withdrawal must be, since more money has come in meanwhile
    expect([0, 20201, 20205, 20209]).toContain(errCode);
    // ask returns once for each payment, however often it was sent, so repeats add nothing.
    if (errCode === 0) paid[path] = (paid[path] ?? 0) + 1;
  };

  const deposit = async (person: Person) => {
    keys += 1;
    const order = { channelID: 'usdt-sol', amountUnits: 1e9 + random.below(1e10), quoteID: '' };
    const idempotencyKey = `key-${keys}`;
    const { errCode, data } = await ask(person, 'deposit/order', () => ({ ...order, idempotencyKey }));
    if (errCode !== 0) return;
    const hash = db.get<{ hash: string }>(
      'select hash from testPayments where orderID = ?',
      String(data.orderID),
    )?.hash;
    const submit = (txHash: unknown) => ask(person, 'deposit/order/tx', () => ({ orderID: data.orderID, txHash }));
    if (random.chance(0.1)) expect((await submit(`wrong-${keys}`)).errCode).toBe(20243);
    await submit(hash);
  };

  // Of twenty equal chances, 7 are transfers, 3 new packets, 6 grabs, 2 deposits and 2
  // withdrawals.
  const act = async (person: Person) => {
    const dice = random.below(20);
    const amountCents = 1 + random.below(3000);
    const other = people[random.below(PEOPLE)] ?? person;
    if (dice < 7) {
      const transfer = { toUserID: other.userID, amountCents };
      await pay(person, 'transfer', transferContent(transfer), { ...transfer, remark: '' });
    } else if (dice < 10) {
      // At most 8 shares, and the total is at least 1 + 8 = 9, so each share can have its minimum
      // of 1.
      const count = 1 + random.below(8);
      const packet = {
        groupID,
        type: random.chance(0.5) ? 'lucky' : 'equal',
        totalCents: amountCents + 8,
        count,
      } as const;
      await pay(person, 'packet/send', packetContent(packet), { ...packet, blessing: '' });
    } else if (dice < 16) {
      const newest = db.all<{ packetID: string }>('select packetID from packets order by createdAt desc limit 5');
      const packet = newest[random.below(newest.length)];
      if (packet) await ask(person, 'packet/grab', () => packet);
    } else if (dice < 18) {
      await deposit(person);
    } else {
      const label = random.chance(0.3) ? 'reject' : '';
      const payout = { coin: 'USDT', network: 'SOL', address: `TEST-address-${label}`, label };
      const { data } = await ask(person, 'payout/account/add', () => payout);
      const { accountID } = data.account as { accountID: string };
      // Read past the server, so the balance may have changed by the time the request arrives.
      const all = balanceOf(db, person.userID).available;
      const isLeaving = all > 0 && random.chance(0.2);
      const withdrawal = { payoutAccountID: accountID, amountCents: isLeaving ? all : 1000 + amountCents };
      await pay(person, 'withdraw/apply', withdrawalContent(withdrawal), withdrawal);
    }
  };

  await Promise.all(people.map(deposit));
  let steps = 0;
  // Twenty loops share one counter. No await stands between the check and the increment, so
  // exactly STEPS turns are taken.
  const keepBusy = async (person: Person) => {
    while (steps < STEPS) {
      steps += 1;
      if (steps % KILL_EVERY === 0) {
        // The others go on asking at the old URL during the restart, so the new server must take
        // the same port.
        const { port } = new URL(url);
        await kill(child);
        ({ child, url } = await launch(dataDir, port));
      }
      await act(person);
    }
  };
  await Promise.all(people.map(keepBusy));
  // A running server could still refund a packet between two of the sums below and so shift money
  // from one to the other.
  await kill(child);

  // Money on hold for a withdrawal is still held, and unclaimed shares of active packets are in no
  // wallet. With 10000 deposited, 3000 paid out and 500 unclaimed, the wallets must hold 6500.
  const held = sum(db, 'available + frozen', 'wallets');
  const inPackets = sum(
    db,
    'amount',
    "packetShares join packets using (packetID) where status = 'active' and claimerID is null",
  );
  const deposited = sum(db, 'creditedMinor', 'depositOrders where status = 2');
  const withdrawn = sum(db, 'amount', "withdrawals where status = 'paid'");
  expect(held + inPackets).toBe(deposited - withdrawn);
  expect(deposited).toBeGreaterThan(0);
  expect(db.all('select * from wallets where available < 0 or frozen < 0')).toEqual([]);

  // One row more than successes would mean that a repeat was carried out twice, one less that a
  // success was lost with the server.
  const records = (table: string) => db.get<{ count: number }>(`select count(*) as count from ${table}`)?.count;
  expect([records('transfers'), records('packets'), records('withdrawals')]).toEqual([
    paid.transfer,
    paid['packet/send'],
    paid['withdraw/apply'],
  ]);

  // Adds up the bills in the order they were written: 5000 in and 1000 put on hold leaves 4000,
  // and the withdraw_done bill that follows must still say 4000.
  for (const { userID } of people) {
    let balance = 0;
    const bills = db.all<{ type: string; amount: number; balanceAfter: number }>(
      'select type, amount, balanceAfter from bills where userID = ? order by n',
      userID,
    );
    for (const { type, amount, balanceAfter } of bills) {
      // that money had left when it was put on hold
      if (type !== 'withdraw_done') balance += amount;
      expect(balanceAfter).toBe(balance);
    }
  }
});
