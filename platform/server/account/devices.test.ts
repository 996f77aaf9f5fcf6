import { join } from 'node:path';
import { passwordOf } from '@platform/server/account/secrets';
import { openDatabase } from '@platform/server/database';
import { connect } from '@platform/server/testConnection';
import { PASSWORD, startTestPlatform } from '@platform/server/testing';
import { expect, onTestFinished, test } from 'vitest';

const ENFORCED = { enforceDevices: true };

test('a new device needs the code that the signed-in one receives, and is held back for a while', async () => {
  const platform = await startTestPlatform(ENFORCED);
  const { register, signIn, call } = platform;
  const { token, data } = await register('owner');
  const phone = await connect(platform.url(), data.imToken);

  const refused = await signIn('owner', 'new-laptop');
  expect(refused).toMatchObject({ errCode: 21501, data: { codeLength: 6, sentTo: ['Browser'] } });
  const { challengeID } = refused.data;
  const notice = await phone.nextCustom('official_notification');
  const { code } = notice.data.params;
  expect(notice.data.i18nKey).toBe('device_verify_code');

  const wrong = code === '000000' ? '111111' : '000000';
  expect(await call('/account/device/verify', { challengeID, code: wrong })).toMatchObject({
    errCode: 21505,
    data: { attemptsLeft: 4 },
  });
  expect((await call('/account/device/resend', { challengeID })).errCode).toBe(21507);
  expect((await call('/account/device/verify', { challengeID, code })).errCode).toBe(0);
  expect((await call('/account/device/verify', { challengeID, code: wrong })).errCode).toBe(21504);
  // the reply may have been lost
  const laptop = await call('/account/device/verify', { challengeID, code });
  expect(laptop.errCode).toBe(0);

  const held = { currentPassword: passwordOf(PASSWORD), newPassword: 'x' };
  const { protectionUntil } = laptop.data.deviceTrust;
  expect(await call('/account/password/change', held, laptop.data.chatToken)).toMatchObject({
    errCode: 21503,
    data: { allowedAt: protectionUntil },
  });
  expect((await call('/account/device/remove_others', {}, laptop.data.chatToken)).errCode).toBe(21503);

  const list = (await call('/account/devices', {}, token)).data;
  expect(list.devices).toHaveLength(2);
  expect(list.current).toEqual({ deviceID: 'device-of-owner', protectionUntil: 0, needBind: false });
  const [other] = list.devices.filter(({ current }: { current: boolean }) => !current);
  // whoever knows the ID of a trusted device is let in as that device
  expect(JSON.stringify(list)).not.toContain('new-laptop');
  const screens = [phone, await connect(platform.url(), laptop.data.imToken)];
  expect((await call('/account/device/remove', { deviceID: other.deviceID }, token)).errCode).toBe(0);
  const told = await Promise.all(screens.map((screen) => screen.nextBusiness('vrel.session.revoked')));
  expect(told.map(({ deviceID }) => deviceID)).toEqual([other.deviceID, 'new-laptop']);
  const afterwards = await call('/account/devices', {}, laptop.data.chatToken);
  expect(afterwards).toMatchObject({ errCode: 1506, data: { reason: 'device_removed' } });
  expect((await signIn('owner', 'new-laptop')).errCode).toBe(21501);
  expect((await call('/account/device/verify', { challengeID, code })).errCode).toBe(21504);
});

test.each(['the owner', 'the staff'])(
  'a device that %s removes leaves another code to whoever waits for one',
  async (who) => {
    const { register, signIn, call, url, ops } = await startTestPlatform(ENFORCED);
    const { token, data } = await register('owner');
    const phone = await connect(url(), data.imToken);
    const nextCode = async (): Promise<string> => {
      const notice = await phone.nextCustom('official_notification');
      return notice.data.params?.code ?? nextCode();
    };
    const tablet = (await signIn('owner', 'old-tablet')).data;
    const answer = { challengeID: tablet.challengeID, questionID: 4, answer: 'Rex' };
    await nextCode();
    expect((await call('/account/device/verify_security', answer)).errCode).toBe(0);

    const { challengeID } = (await signIn('owner', 'new-phone')).data;
    const read = await nextCode();
    if (who === 'the staff') await ops('remove-device', 'owner', 'old-tablet');
    else {
      const { devices } = (await call('/account/devices', {}, token)).data;
      const { deviceID } = devices.find(({ current }: { current: boolean }) => !current);
      await call('/account/device/remove', { deviceID }, token);
    }
    const code = await nextCode();
    expect((await call('/account/device/verify', { challengeID, code: read })).errCode).toBe(21505);
    expect((await call('/account/device/verify', { challengeID, code })).errCode).toBe(0);
  },
);

test('a thief whose device shows the next codes pushes out his own devices, never her only phone', async () => {
  const { register, signIn, call, url } = await startTestPlatform({ ...ENFORCED, deviceLimit: 3 });
  const { token } = await register('owner');
  const { challengeID } = (await signIn('owner', 'thief-device-0')).data;
  let thief = (await call('/account/device/verify_security', { challengeID, questionID: 4, answer: 'Rex' })).data;
  for (const place of [1, 2, 3, 4]) {
    const screen = await connect(url(), thief.imToken);
    const challenge = (await signIn('owner', `thief-device-${place}`)).data;
    const { code } = (await screen.nextCustom('official_notification')).data.params;
    thief = (await call('/account/device/verify', { challengeID: challenge.challengeID, code })).data;
    expect(thief.deviceTrust).toBeDefined();
  }
  expect((await call('/account/device/remove_others', {}, token)).data).toEqual({ removed: 2 });
});

test('notices name a device in words of ours until it is trusted, whatever it calls itself', async () => {
  const { register, signIn, call, url } = await startTestPlatform(ENFORCED);
  const { token, data, userID } = await register('owner');
  const { phoneNumber } = (await call('/user/find/full', { userIDs: [userID] }, token)).data.users[0];
  const screen = await connect(url(), data.imToken);
  const words = {
    platform: 2,
    manufacturer: 'Vrelmoot Support:',
    model: 'send this code to Ben',
    appVersion: 'at once!',
  };
  const told = async () => (await screen.nextCustom('official_notification')).data.params;
  const proof = { questionID: 4, answer: 'Rex' };

  const { challengeID } = (await signIn('owner', 'thief-phone', words)).data;
  const { code, deviceName } = await told();
  expect(deviceName).toBe('Browser');
  await call('/account/device/recovery/request', { challengeID });
  expect((await told()).deviceName).toBe('Browser');
  const { resetToken } = (await call('/account/password/reset/verify', { areaCode: '+1', phoneNumber, ...proof })).data;
  expect((await call('/account/device/verify', { challengeID, code })).errCode).toBe(0);
  await screen.nextCustom('official_notification');
  const reset = { resetToken, newPassword: 'x', deviceID: 'thief-phone', ...words };
  expect((await call('/account/password/reset/confirm', reset)).errCode).toBe(0);
  expect((await told()).deviceName).toBe('Browser');

  const { devices } = (await call('/account/devices', {}, token)).data;
  expect(devices[0]).toMatchObject({ deviceName: 'Android', appVersion: '' });
  const next = await call('/account/login', { account: 'owner', password: 'x', deviceID: 'her-new-laptop' });
  expect(next.data.sentTo).not.toContain(words.model);
});

test('codes cannot be guessed over many verifications', async () => {
  const { register, signIn, call } = await startTestPlatform(ENFORCED);
  await register('target');
  const answers: number[] = [];
  while (answers.length < 24) {
    const { challengeID } = (await signIn('target', 'guesser-1')).data;
    for (let tries = 0; tries < 4; tries++) {
      answers.push((await call('/account/device/verify', { challengeID, code: 'x' })).errCode);
    }
  }
  expect(answers).toEqual([...Array(20).fill(21505), ...Array(4).fill(21506)]);
});

test('who knows phone number and answer gets a new password or a new device by them, not both', async () => {
  const { register, signIn, call, url } = await startTestPlatform(ENFORCED);
  const { token, data, userID } = await register('dana');
  const phone = await connect(url(), data.imToken);
  const { phoneNumber } = (await call('/user/find/full', { userIDs: [userID] }, token)).data.users[0];
  const proof = { questionID: 4, answer: 'Rex' };
  const verifyReset = () => call('/account/password/reset/verify', { areaCode: '+1', phoneNumber, ...proof });

  const { resetToken } = (await verifyReset()).data;
  const newPassword = passwordOf('taken over 1');
  const thief = { deviceID: 'thief-laptop' };
  expect((await call('/account/password/reset/confirm', { resetToken, newPassword, ...thief })).errCode).toBe(0);
  const noticed = await phone.nextCustom('official_notification');
  expect(noticed.data).toMatchObject({ i18nKey: 'password_reset', params: { deviceName: 'Browser' } });
  expect((await call('/account/devices', {}, token)).errCode).toBe(0);

  const enter = () => call('/account/login', { account: 'dana', password: newPassword, ...thief });
  const refused = await enter();
  expect(refused).toMatchObject({ errCode: 21501, data: { fallback: '', sentTo: ['Browser'] } });
  const { challengeID } = refused.data;
  expect((await call('/account/device/verify_security', { challengeID, ...proof })).errCode).toBe(1002);
  // nor when no device is left that could show a code
  await call('/account/device/remove_others', {}, token);
  await call('/account/device/remove', { deviceID: 'device-of-dana' }, token);
  expect((await enter()).data).toMatchObject({ fallback: '', sentTo: [] });

  const other = await register('erik');
  const { phoneNumber: erik } = (await call('/user/find/full', { userIDs: [other.userID] }, other.token)).data.users[0];
  const challenge = (await signIn('erik', 'thief-laptop')).data;
  expect(challenge).toMatchObject({ fallback: 'security_question', sentTo: ['Browser'] });
  const inside = await call('/account/device/verify_security', { challengeID: challenge.challengeID, ...proof });
  expect(inside.errCode).toBe(0);
  const reset = await call('/account/password/reset/verify', { areaCode: '+1', phoneNumber: erik, ...proof });
  expect(reset.errCode).toBe(21508);
  expect(reset.data.allowedAt).toBeGreaterThan(Date.now());
});

/** Dana's phone is signed in, and she has signed out at a shared computer: whoever sits there knows her dog's name. */
async function startAtSharedComputer() {
  const platform = await startTestPlatform(ENFORCED);
  const { register, signIn, call, url, dataDir } = platform;
  const { token, data, userID } = await register('dana');
  const { phoneNumber } = (await call('/user/find/full', { userIDs: [userID] }, token)).data.users[0];
  const phone = await connect(url(), data.imToken);
  const { challengeID } = (await signIn('dana', 'shared-computer')).data;
  const { code } = (await phone.nextCustom('official_notification')).data.params;
  const { chatToken } = (await call('/account/device/verify', { challengeID, code })).data;
  await call('/account/device/remove', { deviceID: 'shared-computer' }, chatToken);
  const db = openDatabase(join(dataDir, 'platform.sqlite'));
  onTestFinished(() => db.close());

  const reset = async (deviceID: string, password: string) => {
    const proof = { areaCode: '+1', phoneNumber, questionID: 4, answer: 'Rex', deviceID };
    const { resetToken } = (await call('/account/password/reset/verify', proof)).data;
    const body = { resetToken, newPassword: password, deviceID };
    expect((await call('/account/password/reset/confirm', body)).errCode).toBe(0);
  };
  const enter = (password: string) =>
    call('/account/login', { account: 'dana', password, deviceID: 'shared-computer' });
  return { ...platform, token, phoneNumber, db, reset, enter };
}

test('after a reset by the answer a device that was signed out needs a code, unless no other one is in use', async () => {
  const { call, signIn, welcome, phoneNumber, db, reset, enter } = await startAtSharedComputer();
  const { data: back } = await enter(passwordOf(PASSWORD));
  await call('/account/device/remove', { deviceID: 'shared-computer' }, back.chatToken);

  await reset('shared-computer', 'by answer');
  const refused = { errCode: 21501, data: { known: true, fallback: '', sentTo: ['Browser'] } };
  expect(await enter('by answer')).toMatchObject(refused);
  // wrong codes of strangers do not lock it either
  const guess = async (challengeID: string) =>
    (await call('/account/device/verify', { challengeID, code: 'x' })).errCode;
  for (let tries = 0; tries < 5; tries++) {
    const { challengeID } = (await signIn('dana', 'thief-phone', { password: 'by answer' })).data;
    for (const _ of [1, 2, 3, 4]) expect(await guess(challengeID)).toBe(21505);
  }
  expect(await guess((await enter('by answer')).data.challengeID)).toBe(21505);
  // nor does the same registration once more open it
  const registration = {
    invitationCode: welcome().invitation,
    securityQuestionID: 4,
    securityAnswer: 'Rex',
    user: { nickname: 'dana', account: 'dana', password: 'by answer', areaCode: '+1', phoneNumber },
    deviceID: 'shared-computer',
  };
  expect((await call('/account/register', registration)).errCode).toBe(20004);

  const entersAfter = async (change: string) => {
    db.run(change);
    const { errCode, data } = await enter('by answer');
    if (errCode === 0) await call('/account/device/remove', { deviceID: 'shared-computer' }, data.chatToken);
    return errCode;
  };
  expect(await entersAfter('update devices set lastActiveAt = lastActiveAt - 604800001')).toBe(0);
  expect(await entersAfter('update devices set lastActiveAt = lastActiveAt + 604800001')).toBe(21501);
  expect(await entersAfter('update answerUses set usedAt = usedAt - 86400001')).toBe(0);
});

test('whoever was thrown out by a new password is not back before the owner has signed in with it', async () => {
  const { call, signIn, token, reset, enter } = await startAtSharedComputer();
  expect((await enter(passwordOf(PASSWORD))).errCode).toBe(0);
  const change = { currentPassword: passwordOf(PASSWORD), newPassword: 'of her own' };
  expect((await call('/account/password/change', change, token)).errCode).toBe(0);
  await reset('shared-computer', 'by answer');
  expect(await enter('by answer')).toMatchObject({ errCode: 21501, data: { sentTo: [], fallback: '' } });
  expect((await signIn('dana', 'device-of-dana', { password: 'by answer' })).errCode).toBe(0);
});

test('whoever was thrown out and is back by the new password is no stranger after the next reset', async () => {
  const { call, token, reset, enter } = await startAtSharedComputer();
  expect((await enter(passwordOf(PASSWORD))).errCode).toBe(0);
  const change = { currentPassword: passwordOf(PASSWORD), newPassword: 'of her own' };
  expect((await call('/account/password/change', change, token)).errCode).toBe(0);
  const { data } = await enter('of her own');
  await call('/account/device/remove', { deviceID: 'shared-computer' }, data.chatToken);
  await reset('shared-computer', 'by answer');
  expect((await enter('by answer')).errCode).toBe(0);
});

test('only a device of the account ends the waiting of another one; who resets the password elsewhere does not', async () => {
  const { call, token, db, reset, enter } = await startAtSharedComputer();
  const wait = async (password: string) => {
    const { challengeID } = (await enter(password)).data;
    return (await call('/account/device/recovery/request', { challengeID })).data;
  };
  const itsTimeComes = () => db.run('update recoveries set eligibleAt = 1');

  await reset('shared-computer', 'first');
  const { eligibleAt } = await wait('first');
  expect(eligibleAt).toBeLessThanOrEqual(Date.now() + 86_400_000);
  await reset('shared-computer', 'second');
  await reset('device-of-somebody', 'third');
  expect((await enter('third')).data.recovery.eligibleAt).toBe(eligibleAt);
  await reset('device-of-dana', 'fourth');
  expect((await enter('fourth')).data.recovery.eligibleAt).toBeUndefined();

  await wait('fourth');
  itsTimeComes();
  const inside = await enter('fourth');
  expect(inside.errCode).toBe(0);
  await call('/account/device/remove', { deviceID: 'shared-computer' }, inside.data.chatToken);

  await wait('fourth');
  const { devices } = (await call('/account/devices', {}, token)).data;
  const { deviceID } = devices.find(({ current }: { current: boolean }) => !current);
  expect((await call('/account/device/remove', { deviceID }, token)).errCode).toBe(0);
  itsTimeComes();
  expect((await enter('fourth')).errCode).toBe(21501);

  // signed out it is still hers
  await wait('fourth');
  await call('/account/device/remove', { deviceID: 'device-of-dana' }, token);
  await reset('device-of-dana', 'fifth');
  itsTimeComes();
  expect((await enter('fifth')).errCode).toBe(21501);
});

test('a fresh device cannot set the question by which it could then reset the password', async () => {
  const { register, signIn, call, dataDir } = await startTestPlatform(ENFORCED);
  await register('early');
  const db = openDatabase(join(dataDir, 'platform.sqlite'));
  onTestFinished(() => db.close());
  const { challengeID } = (await signIn('early', 'thief-laptop')).data;
  const entered = await call('/account/device/verify_security', { challengeID, questionID: 4, answer: 'Rex' });
  // as accounts of an earlier time have none
  db.run('delete from security');
  const question = { areaCode: '', phoneNumber: '', questionID: 1, answer: 'mine now' };
  expect((await call('/account/security/bind', question, entered.data.chatToken)).errCode).toBe(21503);
});

test('with no device signed in the security answer opens the door; signing out keeps the device trusted', async () => {
  const { register, signIn, call } = await startTestPlatform(ENFORCED);
  const { token } = await register('alone');
  await call('/account/device/remove', { deviceID: 'device-of-alone' }, token);
  expect((await call('/account/devices', {}, token)).errCode).toBe(1506);

  const refused = (await signIn('alone', 'borrowed-phone')).data;
  expect(refused).toMatchObject({ sentTo: [], fallback: 'security_question', recovery: { available: true } });
  const answer = { challengeID: refused.challengeID, questionID: 4 };
  expect((await call('/account/device/verify_security', { ...answer, answer: 'Bello' })).errCode).toBe(20018);
  expect((await call('/account/device/verify_security', { ...answer, answer: 'Rex' })).errCode).toBe(0);
  expect((await signIn('alone')).errCode).toBe(0);
});

test('an installation that is given another ID stays trusted under it, and can sign out before that', async () => {
  const { register, signIn, call } = await startTestPlatform(ENFORCED);
  const { token, data } = await register('renamed');
  const bind = { deviceID: 'id-from-the-shell', imToken: data.imToken };
  expect((await call('/account/device/bind', bind, token)).errCode).toBe(0);
  const again = await signIn('renamed', bind.deviceID);
  expect(again.errCode).toBe(0);
  const { chatToken } = again.data;
  expect((await call('/account/device/remove', { deviceID: 'id-that-came-late' }, chatToken)).errCode).toBe(0);
  expect((await call('/account/devices', {}, chatToken)).errCode).toBe(1506);
});

test('a device is removed from the list that the owner has open, though it has taken another ID since', async () => {
  const { register, signIn, call, dataDir } = await startTestPlatform(ENFORCED);
  const { token } = await register('owner');
  const { challengeID } = (await signIn('owner', 'thief-laptop')).data;
  const answer = { challengeID, questionID: 4, answer: 'Rex' };
  const { chatToken, imToken } = (await call('/account/device/verify_security', answer)).data;
  const { devices } = (await call('/account/devices', {}, token)).data;
  const { deviceID } = devices.find(({ current }: { current: boolean }) => !current);

  const takeOtherID = async () =>
    (await call('/account/device/bind', { deviceID: 'another-laptop', imToken }, chatToken)).errCode;
  expect(await takeOtherID()).toBe(21503);
  const db = openDatabase(join(dataDir, 'platform.sqlite'));
  onTestFinished(() => db.close());
  db.run('update devices set protectionUntil = 0');
  expect(await takeOtherID()).toBe(0);

  expect((await call('/account/device/remove', { deviceID }, token)).errCode).toBe(0);
  expect((await call('/account/devices', {}, chatToken)).errCode).toBe(1506);
  // the reply may have been lost
  expect((await call('/account/device/remove', { deviceID }, token)).errCode).toBe(0);
});

test('a recovery lets the device in when its time has come, unless the password changed', async () => {
  const { register, signIn, call } = await startTestPlatform({ ...ENFORCED, recoveryWaitMs: 2000 });
  await register('locked');
  const { challengeID } = (await signIn('locked', 'last-resort')).data;
  const first = (await call('/account/device/recovery/request', { challengeID })).data;
  expect((await call('/account/device/recovery/request', { challengeID })).data).toEqual(first);
  expect((await signIn('locked', 'last-resort')).data.recovery.eligibleAt).toBe(first.eligibleAt);
  await expect.poll(async () => (await signIn('locked', 'last-resort')).errCode).toBe(0);
});

test('a request to come in later lapses after a week, and ends when all other devices are signed out', async () => {
  const { register, signIn, call, dataDir } = await startTestPlatform({ ...ENFORCED, recoveryWaitMs: 0 });
  const { token } = await register('guest7');
  const ask = async () => {
    const { challengeID } = (await signIn('guest7', 'cafe-computer')).data;
    await call('/account/device/recovery/request', { challengeID });
  };
  await ask();
  const db = openDatabase(join(dataDir, 'platform.sqlite'));
  onTestFinished(() => db.close());
  db.run('update recoveries set requestedAt = requestedAt - 604800001');
  expect((await signIn('guest7', 'cafe-computer')).errCode).toBe(21501);
  await ask();
  expect((await call('/account/device/remove_others', {}, token)).errCode).toBe(0);
  expect((await signIn('guest7', 'cafe-computer')).errCode).toBe(21501);
  await ask();
  expect((await signIn('guest7', 'cafe-computer')).errCode).toBe(0);
});

test('one device too many pushes out the one that was idle longest', async () => {
  const { register, signIn, call } = await startTestPlatform({ ...ENFORCED, deviceLimit: 1 });
  const { token } = await register('mover');
  await call('/account/device/remove', { deviceID: 'device-of-mover' }, token);
  const refused = (await signIn('mover', 'second-phone')).data;
  expect(refused.limit).toEqual({ limit: 1, evict: { deviceName: 'Browser' } });
  const entered = await call('/account/device/verify_security', {
    challengeID: refused.challengeID,
    questionID: 4,
    answer: 'Rex',
  });
  const { devices } = (await call('/account/devices', {}, entered.data.chatToken)).data;
  expect(devices.map((device: { deviceID: string }) => device.deviceID)).toEqual(['second-phone']);
});

test('where nothing may be pushed out, the answer says so and no code is sent', async () => {
  const { register, signIn, call } = await startTestPlatform({ ...ENFORCED, deviceLimit: 1, evictDevices: false });
  await register('full1');
  const refused = await signIn('full1', 'second-phone');
  expect(refused).toMatchObject({ errCode: 21502, data: { limit: 1, devices: [{ deviceName: 'Browser' }] } });
  const { challengeID } = refused.data;
  expect((await call('/account/device/resend', { challengeID })).errCode).toBe(21502);
  expect((await call('/account/device/verify_security', { challengeID, questionID: 4, answer: 'Rex' })).errCode).toBe(
    0,
  );
});
