import type { Endpoints } from '@platform/server/http/endpoints';
import { badRequest, notAllowed, Refusal } from '@platform/server/http/refusal';
import { nicknameField } from '@platform/server/names';
import type { Platform } from '@platform/server/platform';
import { z } from 'zod';
import { deletionBlockers, requestDeletion } from './deletion';
import { type DeviceFacts, deviceFields, platformField } from './deviceFacts';
import { requireSettledDevice } from './devices';
import { COUNTED_AS_GUEST, createGuestCalls } from './guests';
import { isAccountName, requirePhone } from './names';
import { requireOwnPassword } from './passwords';
import { register } from './registration';
import { hashAnswer, hasSecurityQuestion, requireAnswer, SECURITY_QUESTIONS, storeAnswer } from './security';
import { endAllSessions, requireStillOpen } from './sessions';
import { signIn } from './signIn';
import { findByPhone, findUser, isAccountTaken } from './users';

const nothing = z.object({});
/** The app sends a digest of the password, never its text. */
export const passwordField = z.string().min(1).max(256);
export const entryFields = { ...deviceFields, platform: platformField };

const loginBody = z.object({
  ...entryFields,
  account: z.string().trim().min(1).max(64),
  password: passwordField,
  withdrawDeletion: z.boolean().default(false),
});

const registerBody = z.object({
  ...entryFields,
  invitationCode: z.string().max(64),
  securityQuestionID: z.number().int(),
  securityAnswer: z.string().max(1000),
  user: z.object({
    nickname: nicknameField,
    account: z.string().trim(),
    password: passwordField,
    areaCode: z.string(),
    phoneNumber: z.string(),
  }),
});

const securityBody = z.object({
  areaCode: z.string(),
  phoneNumber: z.string(),
  questionID: z.number().int(),
  answer: z.string().max(1000),
});

export const deviceOf = (body: DeviceFacts): DeviceFacts => ({
  deviceID: body.deviceID,
  appVersion: body.appVersion,
  manufacturer: body.manufacturer,
  model: body.model,
  osVersion: body.osVersion,
  platform: body.platform,
});

export const ACCOUNT_BUDGET = [[300, 60_000, 20005]] as const;

export function addAccountEndpoints(platform: Platform, { open, user }: Endpoints) {
  const { db } = platform;
  const budget = ACCOUNT_BUDGET;
  const asGuest = createGuestCalls(platform);

  open(
    '/account/login',
    loginBody,
    asGuest(({ withdrawDeletion, ...body }, visitor) =>
      signIn(platform, body, { device: deviceOf(body), withdrawDeletion }, visitor),
    ),
    { budget: COUNTED_AS_GUEST },
  );

  open(
    '/account/register',
    registerBody,
    asGuest((body, visitor) => register(platform, body, deviceOf(body), visitor)),
    { budget: COUNTED_AS_GUEST },
  );

  open(
    '/account/check_username',
    z.object({ account: z.string().trim() }),
    ({ account }) => ({ available: isAccountName(account) && !isAccountTaken(db, account) }),
    { budget },
  );

  open('/account/security_questions', nothing, () => ({ questions: SECURITY_QUESTIONS }), { budget });

  user(
    '/account/security/bind',
    securityBody,
    async ({ areaCode, phoneNumber, questionID, answer }, { userID, session }) => {
      // both together reset the password: whoever holds a session only must neither set nor replace them
      requireSettledDevice(db, session);
      if (findUser(db, userID)?.phoneNumber && hasSecurityQuestion(db, userID)) {
        // All is done when this is what was set a moment ago, and only the reply got lost.
        await requireAnswer(db, { userID, tries: `${userID} ${session.deviceID}` }, questionID, answer);
        if (phoneNumber && findByPhone(db, areaCode, phoneNumber)?.userID !== userID) {
          throw notAllowed('Phone number and question are set');
        }
        return;
      }
      const answerHash = await hashAnswer(questionID, answer);
      db.transact(() => {
        requireStillOpen(db, session);
        const isPhoneMissing = findUser(db, userID)?.phoneNumber === '';
        if (hasSecurityQuestion(db, userID) && !isPhoneMissing) throw notAllowed('Phone number and question are set');
        if (isPhoneMissing) {
          const number = requirePhone(areaCode, phoneNumber);
          if (findByPhone(db, areaCode, number)) throw new Refusal(20022, 'This phone number is registered');
          db.run('update users set areaCode = ?, phoneNumber = ? where userID = ?', areaCode, number, userID);
        }
        storeAnswer(db, userID, questionID, answerHash);
      });
    },
    { budget },
  );

  const blockersOf = (userID: string) => {
    const row = findUser(db, userID);
    if (!row) throw badRequest('No such user');
    return deletionBlockers(platform, row);
  };

  user('/account/deletion/precheck', nothing, (_, { userID }) => {
    const blockers = blockersOf(userID);
    const { deletionCoolOffDays: coolOffDays, deletionDeadlineDays: deadlineDays } = platform.settings;
    return { eligible: blockers.length === 0, blockers, coolOffDays, deadlineDays };
  });

  user('/account/deletion/apply', z.object({ password: passwordField }), async ({ password }, { userID, session }) => {
    requireSettledDevice(db, session);
    await requireOwnPassword(db, session, password);
    return db.transact(() => {
      if (blockersOf(userID).length > 0) throw new Refusal(21303, 'Something stands in the way');
      const times = requestDeletion(platform, userID);
      endAllSessions(platform, userID, 'account_deletion');
      return times;
    });
  });
}
