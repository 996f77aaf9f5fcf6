/*
 * Plays strangers, signed-in users and friends against a running platform and checks what each of
 * them may do, see or cost the server. Each test starts a platform of its own, so limits used up
 * or rows written in one do not reach the next. Most checks go through `call`, which takes a path,
 * a body and perhaps a token, and compare the `errCode`: 1001 for a bad request, 1002 for one that
 * is not allowed, 1503 where no valid token came along. Tests about news to others first connect a
 * device, then make the change over HTTP and read what arrives.
 */
import { once } from 'node:events';
import { chmodSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { openDatabase } from '@platform/server/database';
import { connect } from '@platform/server/testConnection';
import { startTestPlatform } from '@platform/server/testing';
import { expect, onTestFinished, test } from 'vitest';
import { WebSocket } from 'ws';

test.each([
  ['/account/login', '{"account":'],
  ['/account/login', '[]'],
  ['/account/login', 'null'],
  ['/account/login', { account: { $ne: '' }, password: 1 }],
  ['/account/check_username', { account: ['alice'] }],
  ['/perf/startup/report', { did: 'x', items: [{ rid: 7 }] }],
])('%s refuses a malformed body and goes on', async (path, body) => {
  const { call } = await startTestPlatform();
  expect((await call(path, body)).errCode).toBe(1001);
  // The same server has to answer a proper call afterwards: a bad body costs its sender a refusal
  // and nobody else anything.
  expect((await call('/client_config/get', {})).errCode).toBe(0);
});

test('strangers neither have long bodies read nor talk on without a hello, and their reports do not pile up', async () => {
  const { call, url, dataDir } = await startTestPlatform();
  // At 100,000 characters this is over the 65,536 bytes of GUEST_JSON_LIMIT but far below the
  // 2,097,152 of JSON_LIMIT, so its length is refused only where the guest limit applies.
  const body = { did: 'x', items: [], more: 'x'.repeat(100_000) };
  expect((await call('/perf/startup/report', body)).errCode).toBe(1001);
  // not even looked at: the token comes first
  expect((await call('/user/update', '{'.repeat(1_000_000), 'made up')).errCode).toBe(1503);

  for (const path of ['/ws', '/ws/room']) {
    const socket = new WebSocket(`${url().replace('http', 'ws')}${path}`);
    // the rest of it is still on its way
    socket.on('error', () => {});
    await once(socket, 'open');
    // A million bytes against the 4096 that a connection may send before its hello.
    socket.send('x'.repeat(1_000_000));
    const [code] = await once(socket, 'close');
    // `terminate` drops the connection without a close frame, which the client reports as 1006; an
    // orderly goodbye would show another code.
    expect(code).toBe(1006);
  }

  const db = openDatabase(join(dataDir, 'platform.sqlite'));
  onTestFinished(() => db.close());
  // Writes 6000 distinct old rows straight into the table, timed from about 100 to 94 seconds ago,
  // so all are older than the report that follows.
  db.run(
    `with recursive n(i) as (select 1 union all select i + 1 from n where i < 6000)
     insert into startups select 'old' || i, 'x', '{}', 1, ? + i from n`,
    Date.now() - 100_000,
  );
  await call('/perf/startup/report', { did: 'x', items: [{ rid: 'new', done: true }] });
  // Without clearing there would be 6001 rows; 5001 means that the one report made a thousand go.
  expect(db.get('select count(*) as count from startups')).toEqual({ count: 5001 });
});

test('a data folder that stood open to others is closed to them', async () => {
  const { dataDir, restart } = await startTestPlatform();
  chmodSync(dataDir, 0o755);
  await restart();
  // The mask leaves only the permission bits, since `mode` holds the file type as well.
  expect(statSync(dataDir).mode & 0o777).toBe(0o700);
});

test('who asks is known by the token alone', async () => {
  const { register, call } = await startTestPlatform();
  const [ann, bea] = [await register('anna'), await register('beate')];
  expect((await call('/user/update', { nickname: 'x' })).errCode).toBe(1503);
  // With a valid token, naming somebody else in the body is an error and not merely ignored; the
  // same goes for the role and for the mark in `ex`.
  expect((await call('/user/update', { userID: bea.userID, nickname: 'stolen' }, ann.token)).errCode).toBe(1001);
  expect((await call('/user/update', { role: 'admin' }, ann.token)).errCode).toBe(1001);
  expect((await call('/user/update', { ex: '{"vrelDeleted":true}' }, ann.token)).errCode).toBe(1001);
  for (const path of ['/user/online_status', '/user/online_subscribe', '/manager/user/ip_info', '/user/edit_msg']) {
    expect((await call(path, { userIDs: [bea.userID], userID: bea.userID }, ann.token)).errCode).toBe(1002);
  }
  const { users } = (await call('/user/find/full', { userIDs: [ann.userID, bea.userID] }, ann.token)).data;
  // Compares whether the key is there at all, person by person, so the order in which the users
  // come back does not matter.
  expect(users.map((user: object) => 'phoneNumber' in user)).toEqual(
    users.map((user: { userID: string }) => user.userID === ann.userID),
  );
});

test('a changed profile reaches friends, and a status that has run out reads 0', async () => {
  const platform = await startTestPlatform({ demoData: true, demoPassword: 'quiet-lake-42' });
  const { call, signIn } = platform;
  const [alice, ben] = [(await signIn('alice')).data, (await signIn('ben')).data];
  // Ben has to be connected before the change, as the test waits for the news on this connection.
  const screen = await connect(platform.url(), ben.imToken);
  await call('/user/update', { nickname: 'Alice M', status: 2, statusExpireAt: Date.now() + 400 }, alice.chatToken);
  expect(await screen.nextBusiness('vrel.user.status_changed')).toMatchObject({ userID: alice.userID, status: 2 });
  const friend = await screen.next((frame) => (frame.k === 'OnFriendInfoChanged' ? frame.d : undefined));
  expect(friend).toMatchObject({ userID: alice.userID, nickname: 'Alice M' });
  const status = async () =>
    (await call('/user/find/full', { userIDs: [alice.userID] }, ben.chatToken)).data.users[0].status;
  // Asks again and again, because the status runs out only 400 ms after the update was put
  // together.
  await expect.poll(status).toBe(0);
});

test('whoever is blocked, or no friend any more, does not see what she is doing', async () => {
  const { register, call, im, url } = await startTestPlatform();
  const ann = await register('anna');
  const befriend = async (name: string) => {
    const friend = await register(name);
    im().befriend(ann.userID, friend.userID);
    const screen = await connect(url(), friend.data.imToken);
    // Takes the next two signals in the order they came, then looks ann up, so it covers both what
    // is sent to a person and what that person can fetch.
    const sees = async () => {
      const signals = [await screen.nextSignal(), await screen.nextSignal()].map(({ key, data }) => [
        key,
        data.user?.status,
      ]);
      const { users } = (await call('/user/find/full', { userIDs: [ann.userID] }, friend.token)).data;
      return [...signals, users[0].status];
    };
    return { userID: friend.userID, sees };
  };
  const [blocked, former, friend] = [await befriend('bert'), await befriend('casp'), await befriend('dana')];
  im().request(ann.userID, 'addBlack', { toUserID: blocked.userID });
  im().request(ann.userID, 'deleteFriend', former.userID);
  for (const change of [{ status: 2 }, { signature: 'Reading' }]) await call('/user/update', change, ann.token);
  const changed = 'vrel.user.changed';
  // Two signals are read because a friend gets the status signal in second place: one sent to
  // these two by mistake would show up there. They read 0, the same as for a status that has run
  // out.
  for (const { sees } of [blocked, former]) expect(await sees()).toEqual([[changed, 0], [changed, 0], 0]);
  expect(await friend.sees()).toEqual([[changed, 2], ['vrel.user.status_changed', undefined], 2]);
});

test('whoever was made to ask for people that do not exist can still block the one who did it', async () => {
  const { register, call, url } = await startTestPlatform();
  const [ann, liar] = [await register('anna'), await register('bert')];
  const userIDs = Array.from({ length: 100 }, (_, index) => `${1_000_000_000 + index}`);
  const lookUp = async () => (await call('/user/find/full', { userIDs }, ann.token)).errCode;
  // The first look-up of 100 unknown IDs is answered and the second refused, so ann is already
  // being held back when she blocks bert.
  expect([await lookUp(), await lookUp()]).toEqual([0, 20005]);
  const device = await connect(url(), ann.data.imToken);
  expect(await device.request('addBlack', { toUserID: liar.userID })).not.toHaveProperty('err');
});
