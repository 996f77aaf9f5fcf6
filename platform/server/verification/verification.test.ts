/*
 * Drives the verification flow through the HTTP endpoints and staff commands of a test platform.
 * One helper starts the platform with two people, the owner who applies and a stranger who looks
 * on, and returns short functions for the calls the tests repeat. The tests then follow an
 * application through refusal, withdrawal, approval and removal, watch the badge react to renames,
 * and check what is refused at the door.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { connect } from '@platform/server/testConnection';
import { startTestPlatform } from '@platform/server/testing';
import sharp from 'sharp';
import { expect, test } from 'vitest';

const FORM = {
  orgType: 'company',
  orgName: 'Harbour Books Ltd',
  creditCode: '91310105MA1FL3XW2T',
  legalName: 'Ida Holm',
  contactName: 'Ida Holm',
  contactPhone: '13812345678',
  note: '',
};

async function prepare() {
  // With a pause of 0 days canApplyAt equals the moment of removal, so a later application is not
  // held back by the pause and the tests can reach the other refusals.
  const platform = await startTestPlatform({ verificationPauseDays: 0 });
  const { call, dataDir, url } = platform;
  const [owner, stranger] = [await platform.register('harbour'), await platform.register('stranger')];
  const picture = await sharp({ create: { width: 9, height: 9, channels: 3, background: 'teal' } })
    .png()
    .toBuffer();
  const upload = async (kind: string, content: Uint8Array<ArrayBuffer> | string = new Uint8Array(picture)) => {
    const form = new FormData();
    form.set('file', new Blob([content]), 'scan.png');
    form.set('kind', kind);
    const headers = { token: owner.token };
    const response = await fetch(`${url()}/api/verification/upload`, { method: 'POST', headers, body: form });
    return (await response.json()) as { errCode: number; data: { fileID: string } };
  };
  const apply = async (fields = {}, token = owner.token) => {
    // Uploads a fresh pair for each application, since a file taken by one application cannot be
    // used by another. The uploads carry the owner's token whatever token applies, which the test
    // with the stranger relies on.
    const [licenseFileID, letterFileID] = await Promise.all(
      ['license', 'letter'].map(async (kind) => (await upload(kind)).data.fileID),
    );
    return call('/verification/apply', { ...FORM, licenseFileID, letterFileID, ...fields }, token);
  };
  const status = async () => (await call('/verification/status', {}, owner.token)).data;
  const badge = async () =>
    (await call('/user/find/full', { userIDs: [owner.userID] }, stranger.token)).data.users[0].verifiedOrgName;
  const rename = (nickname: string) => call('/user/update', { nickname }, owner.token);
  const files = () => readdirSync(join(dataDir, 'verification')).length;
  return { ...platform, rename, owner, stranger, upload, apply, status, badge, files };
}

test('an organisation is refused, then approved, and loses its badge; everybody sees it at once', async () => {
  const { call, owner, apply, ops, status, badge, files } = await prepare();
  expect(await status()).toEqual({ state: 'none', canApplyAt: 0 });
  expect((await apply()).errCode).toBe(0);
  // The first application still waits, and this refused one does not count towards the limit.
  expect((await apply()).errCode).toBe(20028);
  expect(await ops('reject-business', 'harbour', 'Unreadable licence')).toBe(0);
  expect(await status()).toMatchObject({ state: 'rejected', application: { rejectReason: 'Unreadable licence' } });

  const { applicationID } = (await apply()).data;
  await call('/verification/withdraw', { applicationID }, owner.token);
  // The withdrawn application is gone altogether, so the earlier rejection is the newest one
  // again.
  expect(await status()).toMatchObject({ state: 'rejected' });
  expect((await call('/verification/withdraw', { applicationID }, owner.token)).errCode).toBe(20030);

  await apply({ orgName: 'Harbour Books' });
  expect(await ops('approve-business', 'harbour')).toBe(0);
  expect([(await status()).state, await badge()]).toEqual(['approved', 'Harbour Books']);
  // of all that was uploaded only what the badge stands on is kept
  expect(files()).toBe(2);
  // Nothing is pending any more, so the decision finds no application to move.
  expect(await ops('approve-business', 'harbour')).toBe(1001);
  await ops('remove-badge', 'harbour');
  expect([(await status()).state, await badge()]).toEqual(['revoked', undefined]);
  // Three applications were submitted: the rejected, the withdrawn and the approved one.
  // Withdrawal and clearing up delete applications but not their submits, so the fourth is one too
  // many.
  expect((await apply()).errCode).toBe(20029);
});

test('a badge speaks for one name only, and whoever chats with its bearer sees it go', async () => {
  const { url, im, owner, stranger, apply, ops, badge, status, rename } = await prepare();
  im().befriend(owner.userID, stranger.userID);
  const screen = await connect(url(), stranger.data.imToken);
  const told = async () => (await screen.nextBusiness('vrel.user.changed')).user;
  await apply();
  await ops('approve-business', 'harbour');
  expect(await told()).toMatchObject({ nickname: 'harbour', verified: 1 });
  expect((await rename('Vrelmoot Wallet')).errCode).toBe(1001);
  await rename('Your bank');
  expect([await told(), await badge()]).toMatchObject([{ nickname: 'Your bank', verified: 0 }, undefined]);
  await rename('harbour');
  // The old nickname brings the badge back without a new review, so a rename hides the badge and
  // does not delete it.
  expect([(await told()).verified, await badge()]).toEqual([1, FORM.orgName]);
  await apply({ orgName: 'Harbour Films' });
  await ops('reject-business', 'harbour', 'Another company');
  // The newest application is the rejected one, yet the status shows the approved one, because a
  // refused change leaves the badge standing.
  expect(await status()).toMatchObject({ state: 'approved', application: { orgName: FORM.orgName } });
  await ops('remove-badge', 'harbour', 'Fraud');
  expect((await told()).verified).toBe(0);
  expect((await status()).state).toBe('revoked');
});

test.each([
  ['no letter from a company', { letterFileID: undefined }],
  ['a code with a letter that no code has', { creditCode: '91310105MA1FL3XWIO' }],
  ['a name longer than the form takes', { orgName: 'x'.repeat(65) }],
  ['a file that does not exist', { licenseFileID: 'guessed' }],
])('refuses %s', async (_, fields) => {
  // Each case starts with an account that never applied, so the state 'none' shows that the
  // refused form left no application behind.
  const { apply, status } = await prepare();
  expect((await apply(fields)).errCode).toBe(1001);
  expect((await status()).state).toBe('none');
});

test("refuses somebody else's pictures, and files that are none", async () => {
  const { apply, stranger, upload } = await prepare();
  // The form is in order and the files exist, but they belong to the owner, so the stranger cannot
  // claim them.
  expect((await apply({}, stranger.token)).errCode).toBe(1001);
  expect((await upload('license', 'no picture')).errCode).toBe(1001);
  // The picture is a real one here; only its kind is unknown.
  expect((await upload('passport')).errCode).toBe(1001);
});
