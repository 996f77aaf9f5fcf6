/*
 * Registers the three calls that replace an account's password: one for a signed-in user who gives
 * the present password, and a pair for a guest who answers a security question. In the pair, the
 * first call exchanges a right answer for a short-lived token, and the second exchanges that token
 * for the new password. Both ways end in the same storing step inside a transaction, which also
 * clears the state tied to the old password.
 */
import type { Endpoints } from '@platform/server/http/endpoints';
import { badRequest, notAllowed, Refusal } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import { z } from 'zod';
import { nationalNumber } from '@/format/phone';
import { ACCOUNT_BUDGET, entryFields, passwordField } from './accountEndpoints';
import { endChallenges, isOwnersDevice } from './challenges';
import { browserNameOf, deviceFields } from './deviceFacts';
import { REGION, requireSettledDevice, triedBy } from './devices';
import { COUNTED_AS_GUEST, createGuestCalls } from './guests';
import { sendNotice } from './notices';
import { forgiveTries, requireOwnPassword } from './passwords';
import { endRecoveries } from './recoveries';
import { findSpent, forgetSpent, noteSpent } from './repeats';
import { hashSecret, isSecret, newToken, tokenHash } from './secrets';
import { noteAnswerUse, requireAnswer, requireAnswerOpens } from './security';
import { endAllSessions } from './sessions';
import { findByPhone, findUser } from './users';

/**
 * 10 * 60,000 = 600,000 ms, so a token issued at time t is refused from t + 600,000 on.
 */
const RESET_LIFE_MS = 10 * 60_000;

export const resetTables = `
  create table if not exists resetTokens (
    tokenHash text primary key, userID text not null, expiresAt integer not null
  ) strict;
`;

export function addPasswordEndpoints(platform: Platform, { open, user }: Endpoints) {
  const { db } = platform;
  // Both reset calls share this one instance, so a guest's turn or waiting room is common to them.
  const asGuest = createGuestCalls(platform);

  /** A new password also calls off whatever a stranger may have begun with the old one. */
  const storePassword = (userID: string, pwHash: string) => {
    // Both callers run these steps in a transaction, so that a failure cannot leave a new password
    // beside old tokens.
    db.run('update users set pwHash = ?, mustChangePassword = 0 where userID = ?', pwHash, userID);
    // Includes the token being redeemed, which is what makes it work only once.
    db.run('delete from resetTokens where userID = ?', userID);
    forgetSpent(db, userID);
    endChallenges(db, userID);
    forgiveTries(db, userID);
  };

  const ownerOf = (resetToken: string): string => {
    const row = db.get<{ userID: string; expiresAt: number }>(
      'select userID, expiresAt from resetTokens where tokenHash = ?',
      tokenHash(resetToken),
    );
    // A missing row and an expired one get the same refusal.
    if (!row || row.expiresAt <= Date.now()) throw new Refusal(20020, 'Verify again');
    return row.userID;
  };

  user(
    '/account/password/change',
    z.object({ userID: z.string().optional(), currentPassword: passwordField, newPassword: passwordField }),
    async (body, { userID, session }) => {
      if (body.userID && body.userID !== userID) throw notAllowed("Somebody else's password");
      // An account that must change its password may do so even from a device that is still held
      // back.
      if (!findUser(db, userID)?.mustChangePassword) requireSettledDevice(db, session);
      // Hashed before the present password is checked, so that no await lies between that check
      // and the transaction.
      const pwHash = await hashSecret(body.newPassword);
      await requireOwnPassword(db, session, body.currentPassword);
      if (body.newPassword === body.currentPassword) throw badRequest('This is the present password');
      db.transact(() => {
        storePassword(userID, pwHash);
        endRecoveries(db, userID);
        endAllSessions(platform, userID, 'password_changed', session.sessionID);
      });
    },
    { budget: ACCOUNT_BUDGET, whenForced: true },
  );

  open(
    '/account/password/reset/verify',
    z.object({
      areaCode: z.string().max(8),
      phoneNumber: z.string().max(32),
      questionID: z.number().int(),
      answer: z.string().max(1000),
      deviceID: deviceFields.deviceID.optional(),
    }),
    asGuest(async ({ areaCode, phoneNumber, questionID, answer, deviceID }) => {
      const userID = findByPhone(db, areaCode, phoneNumber)?.userID;
      // Wrong answers count per device if the account knows it, as in "u1 d1", otherwise per
      // account; a number without an account counts under itself.
      const tries = userID ? triedBy(db, userID, deviceID) : areaCode + nationalNumber(areaCode, phoneNumber);
      await requireAnswer(db, { userID, tries }, questionID, answer);
      if (userID) requireAnswerOpens(db, userID, 'password');
      const resetToken = newToken();
      // Only the hash is stored; the token itself exists just in the reply.
      db.run(
        'insert into resetTokens (tokenHash, userID, expiresAt) values (?, ?, ?)',
        tokenHash(resetToken),
        userID ?? '',
        Date.now() + RESET_LIFE_MS,
      );
      return { resetToken };
    }),
    { budget: COUNTED_AS_GUEST },
  );

  open(
    '/account/password/reset/confirm',
    z.object({ ...entryFields, resetToken: z.string().max(256), newPassword: passwordField }),
    asGuest(async (body, visitor) => {
      const spent = findSpent(db, body.resetToken);
      if (spent) {
        // A repeat of a confirmation that already succeeded, with the same password, ends quietly
        // as a success.
        if (await isSecret(body.newPassword, findUser(db, spent.userID)?.pwHash ?? '')) return;
        // With another password the call goes on, but the first use deleted the token, so
        // `ownerOf` refuses it.
        forgetSpent(db, spent.userID);
      }
      const pwHash = await hashSecret(body.newPassword);
      const user = findUser(db, ownerOf(body.resetToken));
      // the password that somebody else gave or has seen must go, also on this way
      if (user?.mustChangePassword && (await isSecret(body.newPassword, user.pwHash))) {
        throw badRequest('This is the present password');
      }
      db.transact(() => {
        // Looked up again because the hashing above waits: a parallel confirmation may have used
        // the token meanwhile, or it may have expired.
        const userID = ownerOf(body.resetToken);
        noteAnswerUse(db, userID, 'password');
        storePassword(userID, pwHash);
        // who resets it anywhere else must not keep a device out that waits: that may be the owner's
        if (isOwnersDevice(db, userID, body.deviceID)) endRecoveries(db, userID);
        // Must follow `storePassword`, which forgets the spent tokens of this user.
        noteSpent(db, body.resetToken, { userID, data: '' });
        // the devices stay signed in: only there can somebody object whose answer others know
        const deviceName = browserNameOf(visitor.userAgent);
        sendNotice(platform, userID, { i18nKey: 'password_reset', params: { deviceName, region: REGION } });
      });
    }),
    { budget: COUNTED_AS_GUEST },
  );
}
