import { connect } from '@platform/server/testConnection';
import { startTestPlatform } from '@platform/server/testing';
import { expect, test } from 'vitest';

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
  expect((await call('/client_config/get', {})).errCode).toBe(0);
});

test('who asks is known by the token alone', async () => {
  const { register, call } = await startTestPlatform();
  const [ann, bea] = [await register('anna'), await register('beate')];
  expect((await call('/user/update', { nickname: 'x' })).errCode).toBe(1503);
  expect((await call('/user/update', { userID: bea.userID, nickname: 'stolen' }, ann.token)).errCode).toBe(1001);
  expect((await call('/user/update', { role: 'admin' }, ann.token)).errCode).toBe(1001);
  expect((await call('/user/update', { ex: '{"vrelDeleted":true}' }, ann.token)).errCode).toBe(1001);
  for (const path of ['/user/online_status', '/user/online_subscribe', '/manager/user/ip_info', '/user/edit_msg']) {
    expect((await call(path, { userIDs: [bea.userID], userID: bea.userID }, ann.token)).errCode).toBe(1002);
  }
  const { users } = (await call('/user/find/full', { userIDs: [ann.userID, bea.userID] }, ann.token)).data;
  expect(users.map((user: object) => 'phoneNumber' in user)).toEqual(
    users.map((user: { userID: string }) => user.userID === ann.userID),
  );
});

test('a changed profile reaches friends, and a status that has run out reads 0', async () => {
  const platform = await startTestPlatform({ demoData: true, demoPassword: 'quiet-lake-42' });
  const { call, signIn } = platform;
  const [alice, ben] = [(await signIn('alice')).data, (await signIn('ben')).data];
  const screen = await connect(platform.url(), ben.imToken);
  await call('/user/update', { nickname: 'Alice M', status: 2, statusExpireAt: Date.now() + 400 }, alice.chatToken);
  expect(await screen.nextBusiness('vrel.user.status_changed')).toMatchObject({ userID: alice.userID, status: 2 });
  const friend = await screen.next((frame) => (frame.k === 'OnFriendInfoChanged' ? frame.d : undefined));
  expect(friend).toMatchObject({ userID: alice.userID, nickname: 'Alice M' });
  const status = async () =>
    (await call('/user/find/full', { userIDs: [alice.userID] }, ben.chatToken)).data.users[0].status;
  await expect.poll(status).toBe(0);
});
