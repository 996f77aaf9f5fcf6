/*
 * Gives staff commands to a started test platform over HTTP, with the key from its data folder,
 * and then looks at what the app gets to see: error codes, frames on the connection and sign-ins.
 * Each test prepares a platform of its own.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { passwordOf } from '@platform/server/account/secrets';
import { connect } from '@platform/server/testConnection';
import { PASSWORD, startTestPlatform } from '@platform/server/testing';
import { expect, test } from 'vitest';
import { findRunningServer, readOpsAccess } from './opsRoute';

async function prepare(settings = {}) {
  const platform = await startTestPlatform(settings);
  // The key is read anew at each call unless a test passes another one. Only the errCode comes
  // back, 0 for a command that was carried out.
  const ops = async (command: string, words: string[], key = readOpsAccess(platform.dataDir).key) => {
    const response = await fetch(`${platform.url()}/ops`, {
      method: 'POST',
      headers: { token: key },
      body: JSON.stringify({ command, words }),
    });
    return ((await response.json()) as { errCode: number }).errCode;
  };
  return { ...platform, ops };
}

test('a suspended account hears why before its connection ends, and comes back when restored', async () => {
  const { register, signIn, call, ops, url } = await prepare();
  const { data, token } = await register('noisy');
  const screen = await connect(url(), data.imToken);
  expect(await ops('suspend', ['noisy'], 'guessed')).toBe(1002);
  // Every object inherits a constructor, so this name would be found if the route looked beyond
  // the table's own entries.
  expect(await ops('constructor', [])).toBe(1001);
  expect(await ops('suspend', ['noisy'])).toBe(0);
  // Takes whichever of the two frames comes first. If the connection said bye before giving the
  // reason, the comparison below would fail.
  const order = await screen.next((frame) =>
    frame.t === 'bye' || frame.k === 'OnRecvCustomBusinessMessage' ? frame : undefined,
  );
  expect(order.d).toEqual({ key: 'vrel.session.revoked', data: { reason: 'account_banned' } });
  await screen.next((frame) => (frame.t === 'bye' ? true : undefined));
  // While the suspension lasts, the old token and a new sign-in are refused with the same code.
  expect((await call('/account/devices', {}, token)).errCode).toBe(20012);
  expect((await signIn('noisy')).errCode).toBe(20012);
  await ops('restore', ['noisy']);
  // a phone that was off all the time
  expect((await call('/account/devices', {}, token)).errCode).toBe(1506);
  expect((await signIn('noisy')).errCode).toBe(0);
});

test('somebody who may not post Moments is told so, until that is taken back', async () => {
  const { register, call, ops } = await prepare();
  const { token } = await register('spammer');
  const post = async (requestID: string) =>
    (await call('/moment/publish', { content: 'Cheap tea', requestID }, token)).errCode;
  await ops('forbid-moments', ['spammer']);
  expect(await post('first')).toBe(20306);
  await ops('allow-moments', ['spammer']);
  expect(await post('second')).toBe(0);
});

test('who must change the password can do that first, even from a device that just signed in', async () => {
  const { register, signIn, call, ops } = await prepare({ enforceDevices: true });
  const { token } = await register('fresh1');
  // With its device removed, the account has to answer a security question at the next sign-in,
  // which is the path tested here.
  await call('/account/device/remove', { deviceID: 'device-of-fresh1' }, token);
  await ops('force-password-change', ['fresh1']);
  const { challengeID } = (await signIn('fresh1', 'unknown-device')).data;
  const { data } = await call('/account/device/verify_security', { challengeID, questionID: 4, answer: 'Rex' });
  expect(data).toMatchObject({ mustChangePassword: true });
  expect(data.deviceTrust).toBeUndefined();
  // Until the password is changed, the new token is refused for ordinary calls, while the list of
  // devices stays open to it.
  expect((await call('/user/find/full', { userIDs: [] }, data.chatToken)).errCode).toBe(20904);
  expect((await call('/account/devices', {}, data.chatToken)).errCode).toBe(0);
  const change = { currentPassword: passwordOf(PASSWORD), newPassword: passwordOf('mine now 1') };
  // The current password given as the new one must not count as a change. It is tried first, while
  // the change is still due.
  const same = { ...change, newPassword: change.currentPassword };
  expect((await call('/account/password/change', same, data.chatToken)).errCode).toBe(1001);
  expect((await call('/account/password/change', change, data.chatToken)).errCode).toBe(0);
});

test('a second start on the same data finds the server that runs, and only while it runs', async () => {
  const { dataDir, url, restart } = await prepare();
  expect(await findRunningServer(dataDir)).toBe(url());
  // Keeps what the first server wrote, to put it back after the restart. The folder then looks as
  // if left behind by a server that has ended: its key no longer fits, so none is found.
  const before = readFileSync(join(dataDir, 'ops.json'));
  await restart();
  writeFileSync(join(dataDir, 'ops.json'), before);
  expect(await findRunningServer(dataDir)).toBeNull();
});
