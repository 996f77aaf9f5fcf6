import { join } from 'node:path';
import { passwordOf } from '@platform/server/account/secrets';
import { openDatabase } from '@platform/server/database';
import { IM_NAMING_COLUMNS } from '@platform/server/im/accounts';
import { PASSWORD, startTestPlatform } from '@platform/server/testing';
import { KEPT_WALLET_TABLES } from '@platform/server/wallet/walletTables';
import { expect, onTestFinished, test } from 'vitest';
import { NAMING_COLUMNS, PERSONAL_TABLES } from './deletion';

const secret = passwordOf(PASSWORD);

test('registers with an invitation, signs in by name or phone number, and stays registered after a restart', async () => {
  const platform = await startTestPlatform();
  const { call, signIn, register } = platform;
  const mira = await register('Mira');
  expect(mira).toMatchObject({ errCode: 0, data: { needSecuritySetup: false, mustChangePassword: false } });
  expect(await call('/account/check_username', { account: 'mira' })).toMatchObject({ data: { available: false } });

  await platform.restart();
  expect((await signIn('MIRA')).data.userID).toBe(mira.userID);
  const me = (await call('/user/find/full', { userIDs: [mira.userID] }, (await signIn('Mira')).data.chatToken)).data
    .users[0];
  expect(me).toMatchObject({ nickname: 'Mira', areaCode: '+1' });
  expect((await signIn(`+1${me.phoneNumber}`, 'phone-device')).data.userID).toBe(mira.userID);
  expect((await signIn(me.phoneNumber, 'phone-device')).data.userID).toBe(mira.userID);
});

test.each([
  ['a taken name', { account: 'Taken1' }, {}, 20004],
  ['a malformed name', { account: 'a b' }, {}, 1001],
  ['the name of the system', { nickname: ' SuperAdmin ' }, {}, 1001],
  ['an invisible nickname', { nickname: '\u200b\u3164' }, {}, 1001],
  ['a nickname that turns the text around', { nickname: 'abc\u202e' }, {}, 1001],
  ['a short phone number', { areaCode: '+86', phoneNumber: '12345' }, {}, 20016],
  ['an unknown invitation', {}, { invitationCode: 'nonsense' }, 20011],
  ['an unknown question', {}, { securityQuestionID: 99 }, 20017],
  ['a device without an ID', {}, { deviceID: '' }, 1001],
])('refuses to register %s', async (_, user, more, errCode) => {
  const { register, call, welcome } = await startTestPlatform();
  await register('taken1');
  const body = {
    invitationCode: welcome().invitation,
    securityQuestionID: 1,
    securityAnswer: 'x',
    deviceID: 'some-device',
    user: { nickname: 'Nora', account: 'nora', password: secret, areaCode: '+1', phoneNumber: '5550100', ...user },
    ...more,
  };
  expect((await call('/account/register', body)).errCode).toBe(errCode);
  expect((await call('/account/check_username', { account: 'nora' })).data.available).toBe(true);
});

test('a registration that comes again from the same device is the same account', async () => {
  const { call, welcome } = await startTestPlatform();
  const { invitation: invitationCode } = welcome();
  const user = { nickname: 'Nora', account: 'nora', password: secret, areaCode: '+1', phoneNumber: '2025550100' };
  const register = (changes: object = {}, deviceID = 'some-device') => {
    const body = {
      invitationCode,
      securityQuestionID: 1,
      securityAnswer: 'x',
      deviceID,
      user: { ...user, ...changes },
    };
    return call('/account/register', body);
  };
  // as a browser does whose connection breaks while the server is still at work
  const [first, second] = await Promise.all([register(), register()]);
  const third = await register();
  expect([second.data.userID, third.data.userID]).toEqual([first.data.userID, first.data.userID]);
  expect((await call('/account/devices', {}, third.data.chatToken)).errCode).toBe(0);
  expect((await register({ password: 'other' })).errCode).toBe(20004);
  expect((await register({ phoneNumber: '2025550101' })).errCode).toBe(20004);
  expect((await register({}, 'other-device')).errCode).toBe(20004);
});

test('locks an account for a while after five wrong passwords, even for guesses sent together', async () => {
  const { register, call, signIn } = await startTestPlatform();
  await register('guarded');
  const guess = (password: string) => call('/account/login', { account: 'guarded', password, deviceID: 'burglar-1' });
  const codes = (await Promise.all(Array.from({ length: 8 }, (_, index) => guess(`guess ${index}`)))).map(
    (a) => a.errCode,
  );
  expect(codes.filter((code) => code === 20001)).toHaveLength(5);
  const locked = await signIn('guarded', 'burglar-2');
  expect(locked.errCode).toBe(20024);
  expect(locked.data.retryAfterSec).toBeGreaterThan(0);
});

test('a stranger who guesses wrong locks nobody out on a device that the account trusts', async () => {
  const { register, call, signIn } = await startTestPlatform();
  const { token, userID } = await register('dana');
  const { phoneNumber } = (await call('/user/find/full', { userIDs: [userID] }, token)).data.users[0];
  const answerWith = (answer: string, deviceID: string) =>
    call('/account/password/reset/verify', { areaCode: '+1', phoneNumber, questionID: 4, answer, deviceID });
  for (let count = 0; count < 5; count++) {
    await call('/account/login', { account: 'dana', password: 'guess', deviceID: 'burglar-1' });
    await answerWith('guess', 'burglar-1');
  }
  expect((await answerWith('Rex', 'burglar-1')).errCode).toBe(20019);
  expect((await answerWith('Rex', 'device-of-dana')).errCode).toBe(0);
  const { chatToken } = (await signIn('dana')).data;
  const setPin = { loginPassword: secret, password: '280417' };
  expect((await call('/wallet/paypwd/set', setPin, chatToken)).errCode).toBe(0);
  const change = { currentPassword: secret, newPassword: passwordOf('new 1') };
  expect((await call('/account/password/change', change, chatToken)).errCode).toBe(0);
});

test('a burst of sign-ins keeps nobody else at the address out, on a known phone or a new one', async () => {
  const { register, call, signIn } = await startTestPlatform();
  await register('colleague');
  const guess = (index: number) =>
    call('/account/login', { account: 'nobody', password: 'guess', deviceID: `burglar-${index % 150}` });
  const burst = await Promise.all(Array.from({ length: 400 }, (_, index) => guess(index)));
  expect(burst.some(({ errCode }) => errCode === 20005)).toBe(true);
  expect((await signIn('colleague')).errCode).toBe(0);
  expect((await signIn('colleague', 'her-new-phone')).errCode).toBe(0);
});

test('a machine that asks without end does not keep a new phone at its address out', async () => {
  const { register, call, signIn } = await startTestPlatform();
  await register('colleague');
  let refused = 0;
  let asked = 0;
  const ask = async () => {
    asked += 1;
    const { errCode } = await call('/account/login', {
      account: 'nobody',
      password: 'x',
      deviceID: `machine-${asked}`,
    });
    if (errCode === 20005) refused += 1;
  };
  const calls: Promise<void>[] = [];
  const flood = setInterval(() => calls.push(ask()), 20);
  try {
    await expect.poll(() => refused).toBeGreaterThan(20);
    const first = await signIn('colleague', 'her-new-phone');
    expect(first.errCode && (await signIn('colleague', 'her-new-phone')).errCode).toBe(0);
  } finally {
    clearInterval(flood);
    await Promise.all(calls);
  }
});

test('whoever has no invitation does not hear which phone numbers are registered', async () => {
  const { register, call, welcome } = await startTestPlatform();
  const { userID, token } = await register('listed');
  const { phoneNumber } = (await call('/user/find/full', { userIDs: [userID] }, token)).data.users[0];
  const ask = async (number: string, invitationCode: string) => {
    const user = { nickname: 'N', account: 'newcomer', password: secret, areaCode: '+1', phoneNumber: number };
    const question = { securityQuestionID: 1, securityAnswer: 'x' };
    return (await call('/account/register', { ...question, invitationCode, user, deviceID: 'some-device' })).errCode;
  };
  expect([await ask(phoneNumber, 'made up'), await ask('5550199', 'made up')]).toEqual([20011, 20011]);
  expect(await ask(phoneNumber, welcome().invitation)).toBe(20003);
});

test('what was being compared when it ended opens nothing any more', async () => {
  const { register, call, signIn } = await startTestPlatform();
  const { token } = await register('racer');
  const thief = (await signIn('racer', 'thief-laptop')).data.chatToken;
  const { devices } = (await call('/account/devices', {}, token)).data;
  const { deviceID } = devices.find(({ current }: { current: boolean }) => !current);
  const change = { currentPassword: secret, newPassword: passwordOf('new 1') };
  const [changedByThief, removed] = await Promise.all([
    call('/account/password/change', change, thief),
    call('/account/device/remove', { deviceID }, token),
  ]);
  expect([changedByThief.errCode, removed.errCode]).toEqual([1506, 0]);

  const [changed, ...entered] = await Promise.all([
    call('/account/password/change', change, token),
    ...['phone', 'tablet', 'laptop'].map((device) => signIn('racer', `thief-${device}`)),
  ]);
  expect(changed.errCode).toBe(0);
  for (const { data } of entered) expect((await call('/account/devices', {}, data.chatToken)).errCode).not.toBe(0);
});

test("signing in to an account of one's own does not forgive wrong passwords at another one", async () => {
  const { register, call, signIn } = await startTestPlatform();
  const victim = await register('victim');
  const { phoneNumber } = (await call('/user/find/full', { userIDs: [victim.userID] }, victim.token)).data.users[0];
  await call('/account/password/change', { currentPassword: secret, newPassword: 'other' }, victim.token);
  // a user name may look like somebody's phone number
  await register(phoneNumber);
  const guess = () => call('/account/login', { account: phoneNumber, password: 'guess', deviceID: 'burglar-1' });
  for (let count = 0; count < 4; count++) await guess();
  await signIn(phoneNumber);
  await guess();
  const owner = { account: 'victim', password: 'other', deviceID: 'burglar-2' };
  expect((await call('/account/login', owner)).errCode).toBe(20024);
});

test('whoever holds a session only cannot replace the answer that resets the password', async () => {
  const { register, call } = await startTestPlatform();
  const { token } = await register('settled');
  const answer = { areaCode: '', phoneNumber: '', questionID: 1, answer: 'mine now' };
  expect((await call('/account/security/bind', answer, token)).errCode).toBe(20018);
  // as it was set: the reply to the first time may have been lost
  const same = { ...answer, questionID: 4, answer: 'Rex' };
  expect((await call('/account/security/bind', same, token)).errCode).toBe(0);
  const otherPhone = { ...same, areaCode: '+1', phoneNumber: '2025559999' };
  expect((await call('/account/security/bind', otherPhone, token)).errCode).toBe(1002);
});

test('a new password ends the other sessions and replaces the old one', async () => {
  const { register, call, signIn } = await startTestPlatform();
  const { token, userID } = await register('changer');
  const other = (await signIn('changer', 'second-device')).data;
  const change = (body: object) => call('/account/password/change', body, token);
  expect((await change({ userID, currentPassword: 'wrong', newPassword: 'new' })).errCode).toBe(20001);
  expect((await change({ userID: '10000', currentPassword: secret, newPassword: 'new' })).errCode).toBe(1002);
  expect((await change({ userID, currentPassword: secret, newPassword: 'new' })).errCode).toBe(0);
  expect((await call('/account/devices', {}, other.chatToken)).errCode).toBe(1506);
  expect((await call('/im/user/get_users_info', { userIDs: [userID] }, other.imToken)).errCode).toBe(1506);
  expect((await signIn('changer')).errCode).toBe(20001);
  const again = (await signIn('changer', undefined, { password: 'new' })).data;
  const { devices } = (await call('/account/devices', {}, again.chatToken)).data;
  const isSignedOut = devices.map(({ current, signedOut }: Record<string, boolean>) => [current, signedOut]);
  expect(isSignedOut).toEqual([
    [true, false],
    [false, true],
  ]);
});

test('a forgotten password is reset by the security answer, once', async () => {
  const { register, call, signIn } = await startTestPlatform();
  const { token, userID } = await register('forgetful');
  const { phoneNumber } = (await call('/user/find/full', { userIDs: [userID] }, token)).data.users[0];
  const identity = { areaCode: '+1', phoneNumber, questionID: 4 };
  expect((await call('/account/password/reset/verify', { ...identity, answer: 'Bello' })).errCode).toBe(20018);
  expect(
    (await call('/account/password/reset/verify', { ...identity, phoneNumber: '999999', answer: 'Rex' })).errCode,
  ).toBe(20018);
  const devices = ['device-of-forgetful', 'new-phone'];
  const tryOn = async (password: string) =>
    Promise.all(devices.map(async (id) => (await signIn('forgetful', id, { password: passwordOf(password) })).errCode));
  for (let count = 0; count < 5; count++) await tryOn('wrong');
  expect(await tryOn('wrong')).toEqual([20024, 20024]);

  const { resetToken } = (await call('/account/password/reset/verify', { ...identity, answer: ' rEX ' })).data;
  const confirm = (password: string) =>
    call('/account/password/reset/confirm', { resetToken, newPassword: passwordOf(password), deviceID: 'new-phone' });
  expect((await confirm('other')).errCode).toBe(0);
  // the reply may have been lost; another password is another try, and the last one
  expect((await confirm('other')).errCode).toBe(0);
  expect((await confirm('third')).errCode).toBe(20020);
  expect((await confirm('other')).errCode).toBe(20020);
  expect((await signIn('forgetful')).errCode).toBe(20001);
  expect((await call('/account/devices', {}, token)).errCode).toBe(0);
  expect(await tryOn('other')).toEqual([0, 0]);
});

test('an account waits for its deletion, comes back on demand, and is gone when the time is over', async () => {
  const platform = await startTestPlatform({ deletionCoolOffDays: 0 });
  const { register, call, signIn } = platform;
  const { token, userID } = await register('leaver');
  expect((await call('/account/deletion/apply', { password: 'wrong' }, token)).errCode).toBe(20001);
  const times = (await call('/account/deletion/apply', { password: secret }, token)).data;
  expect(await signIn('leaver')).toMatchObject({ errCode: 21301, data: times });
  const back = await signIn('leaver', 'device-of-leaver', { withdrawDeletion: true });
  expect(back.data.deletionWithdrawn).toBe(true);

  await call('/account/deletion/apply', { password: secret }, back.data.chatToken);
  const db = openDatabase(join(platform.dataDir, 'platform.sqlite'));
  onTestFinished(() => db.close());
  db.run('update users set verifiedNickname = nickname');
  await platform.restart();
  expect(JSON.stringify(db.get('select * from users where userID = ?', userID))).not.toContain('leaver');
  expect((await signIn('leaver')).errCode).toBe(20001);
  // a device that was off hears why, and keeps no chats
  const told = { errCode: 1506, data: { reason: 'account_deletion' } };
  expect(await call('/account/devices', {}, back.data.chatToken)).toMatchObject(told);
  const other = await register('witness');
  expect((await call('/user/find/full', { userIDs: [userID] }, other.token)).data.users).toEqual([]);
  expect((await call('/account/check_username', { account: 'leaver' })).data.available).toBe(true);
});

test('whatever is stored for a person goes with the account, or is known to stay', async () => {
  const { dataDir } = await startTestPlatform();
  const db = openDatabase(join(dataDir, 'platform.sqlite'));
  const tables = db.all<{ name: string }>(
    `select name from sqlite_master where type = 'table' and name not like 'im\\_%' escape '\\'
     and exists (select 1 from pragma_table_info(sqlite_master.name) where name = 'userID')`,
  );
  const columns = db.all<{ place: string }>(
    `select sqlite_master.name || '.' || columns.name as place from sqlite_master, pragma_table_info(sqlite_master.name) columns
     where sqlite_master.type = 'table' and columns.name glob '*ID'
     and (columns.name != 'userID' or sqlite_master.name like 'im\\_%' escape '\\')`,
  );
  db.close();
  const known = [...PERSONAL_TABLES, ...KEPT_WALLET_TABLES, 'users', 'sessions'];
  expect(tables.map(({ name }) => name).sort()).toEqual(known.sort());
  // A column with another ID: does it name a thing, or a person?
  const things =
    /\.(account|application|call|challenge|channel|clientMsg|comment|conversation|device|file|group|message|moment|order|pack|packet|platform|question|quote|request|serverMsg|session|sticker|template|tenant|transfer|upload)ID$/;
  const people = columns.map(({ place }) => place).filter((place) => !things.test(place));
  expect(people.sort()).toEqual([...NAMING_COLUMNS, ...IM_NAMING_COLUMNS].sort());
});
