/*
 * These tests run against a platform where one account's user name is another account's phone
 * number, so a single typed text matches two accounts. Wrong guesses then fill the tallies kept
 * for an account and, from devices that no matching account knows, for the typed text. Each test
 * checks which sign-ins still get through, or which refusal comes back.
 */
import { startTestPlatform } from '@platform/server/testing';
import { expect, test } from 'vitest';

/** Mira's phone number, which somebody else has taken for a user name. */
async function startWithTakenNumber() {
  const platform = await startTestPlatform();
  const { call, register } = platform;
  const mira = await register('mira');
  const { phoneNumber } = (await call('/user/find/full', { userIDs: [mira.userID] }, mira.token)).data.users[0];
  const user = { nickname: 'N', account: phoneNumber, password: 'x', areaCode: '+1', phoneNumber: '2025559999' };
  expect((await register(phoneNumber, { user })).errCode).toBe(0);
  const guess = async (account: string, deviceID: string) =>
    (await call('/account/login', { account, password: 'guess', deviceID })).errCode;
  return { ...platform, mira, phoneNumber, guess };
}

test('whoever takes my number for a user name locks me out neither by wrong passwords nor by the right one', async () => {
  const { signIn, mira, phoneNumber, guess } = await startWithTakenNumber();
  for (let count = 0; count < 6; count++) {
    expect((await signIn(phoneNumber, 'device-of-mira')).data.userID).toBe(mira.userID);
  }
  // No matching account knows this device, so these guesses also fill the tally of the typed text.
  // The sign-in that follows skips that tally, because it comes from a device that Mira's account
  // knows.
  for (let count = 0; count < 5; count++) await guess(phoneNumber, 'burglar-1');
  expect((await signIn(phoneNumber, 'device-of-mira')).data.userID).toBe(mira.userID);
  // the other account is locked, hers takes tries
  expect(await guess(phoneNumber, 'device-of-mira')).toBe(20001);
});

test('an account that somebody has locked by its own number keeps nobody out who shares its name', async () => {
  const { signIn, mira, phoneNumber, guess } = await startWithTakenNumber();
  // This number finds only the other account, and its typed tally goes by the last seven digits,
  // 5559999. Signing in by the shared name must then get past that account's refusal to reach
  // Mira's.
  for (let count = 0; count < 5; count++) await guess('2025559999', 'burglar-1');
  expect((await signIn(phoneNumber, 'her-new-phone')).data.userID).toBe(mira.userID);
});

test.each(['device-of-mira', 'her-new-phone'])(
  'while my account is locked, no right password counts as wrong: %s',
  async (id) => {
    const { signIn, phoneNumber, guess } = await startWithTakenNumber();
    // Guessing by name fills "typed mira", not the tally of the number, so the sign-in by number
    // meets the lock of the account itself.
    for (let count = 0; count < 5; count++) await guess('mira', id);
    expect((await signIn(phoneNumber, id)).errCode).toBe(20024);
  },
);

test('what is locked does not tell which numbers are registered, however they are written', async () => {
  const { call, phoneNumber, guess } = await startWithTakenNumber();
  const answers = async (number: string) => {
    const codes: number[] = [];
    for (let count = 0; count < 5; count++) codes.push(await guess(number, 'curious-1'));
    // With the prefix the last seven digits stay the same: +12025558888 and 2025558888 both count
    // under 5558888, so another spelling brings no fresh tries.
    codes.push(await guess(`+1${number}`, 'curious-1'));
    for (const written of [...Array(5).fill(number), ` ${number}`]) {
      const body = { areaCode: '+1', phoneNumber: written, questionID: 4, answer: 'guess', deviceID: 'curious-1' };
      codes.push((await call('/account/password/reset/verify', body)).errCode);
    }
    return codes;
  };
  expect(await answers(phoneNumber)).toEqual(await answers('2025558888'));
});
