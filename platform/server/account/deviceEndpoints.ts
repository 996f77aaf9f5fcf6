import type { Endpoints, Visitor } from '@platform/server/http/endpoints';
import { badRequest, notAllowed } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import { z } from 'zod';
import { ACCOUNT_BUDGET, deviceOf } from './accountEndpoints';
import { endChallenges, renewCodes, requestRecovery, requireChallenge, requireCode, resendCode } from './challenges';
import { type DeviceFacts, deviceFields, deviceNameOf } from './deviceFacts';
import {
  deviceRow,
  deviceTrustOf,
  findDevice,
  removeDevice,
  requireSettledDevice,
  trustDevice,
  trustedDevices,
} from './devices';
import { COUNTED_AS_GUEST, createGuestCalls } from './guests';
import { endRecoveries } from './recoveries';
import { findSpent, noteSpent } from './repeats';
import { deviceHandle, isDeviceHandle } from './secrets';
import { noteAnswerUse, requireAnswer } from './security';
import { endSessions, imSession } from './sessions';
import { enter } from './signIn';

const challengeField = z.string().max(64);
/** Longer than any code. */
const SECURITY_ANSWER = 'passed by the security answer';

export function addDeviceEndpoints(platform: Platform, { open, user }: Endpoints) {
  const { db, settings } = platform;
  const forced = { budget: ACCOUNT_BUDGET, whenForced: true };
  const asGuest = createGuestCalls(platform);

  /** The device is the one that started the challenge, whoever sends the code. */
  const pass = (challenge: ReturnType<typeof requireChallenge>, code: string, visitor: Visitor) => {
    const { challengeID, userID } = challenge;
    const entry = {
      device: JSON.parse(challenge.device) as DeviceFacts,
      withdrawDeletion: !!challenge.withdrawDeletion,
    };
    return db.transact(() => {
      if (code === SECURITY_ANSWER) noteAnswerUse(db, userID, 'device');
      noteSpent(db, `${challengeID} ${code}`, { userID, data: JSON.stringify(entry) });
      return enter(platform, userID, entry, visitor);
    });
  };

  /** New tokens for a device that has passed a moment ago and did not hear of it; null for any other. */
  const passAgain = (challengeID: string, code: string, visitor: Visitor) => {
    const spent = findSpent(db, `${challengeID} ${code}`);
    const entry = spent && (JSON.parse(spent.data) as Parameters<typeof enter>[2]);
    const isSignedIn = entry && findDevice(db, spent.userID, entry.device.deviceID)?.signedOut === 0;
    return isSignedIn ? enter(platform, spent.userID, entry, visitor) : null;
  };

  open(
    '/account/device/verify',
    z.object({ challengeID: challengeField, code: z.string().max(16) }),
    asGuest(
      ({ challengeID, code }, visitor) =>
        passAgain(challengeID, code, visitor) ?? pass(requireCode(db, challengeID, code), code, visitor),
    ),
    { budget: COUNTED_AS_GUEST },
  );

  open(
    '/account/device/verify_security',
    z.object({ challengeID: challengeField, questionID: z.number().int(), answer: z.string().max(1000) }),
    asGuest(async ({ challengeID, questionID, answer }, visitor) => {
      // whoever came here knows the password: strangers, who only know the number, are counted apart
      const requireAnswerOf = (userID: string) =>
        requireAnswer(db, { userID, tries: `${userID} with the password` }, questionID, answer);
      const spent = findSpent(db, `${challengeID} ${SECURITY_ANSWER}`);
      if (spent) {
        await requireAnswerOf(spent.userID);
        const reply = passAgain(challengeID, SECURITY_ANSWER, visitor);
        if (reply) return reply;
      }
      const { userID, fallback } = requireChallenge(db, challengeID);
      if (fallback !== 'security_question') throw notAllowed('The answer does not help here');
      await requireAnswerOf(userID);
      return pass(requireChallenge(db, challengeID), SECURITY_ANSWER, visitor);
    }),
    { budget: COUNTED_AS_GUEST },
  );

  open(
    '/account/device/resend',
    z.object({ challengeID: challengeField }),
    asGuest(({ challengeID }) => resendCode(platform, challengeID)),
    { budget: COUNTED_AS_GUEST },
  );

  open(
    '/account/device/recovery/request',
    z.object({ challengeID: challengeField }),
    asGuest(({ challengeID }) => requestRecovery(platform, challengeID)),
    { budget: COUNTED_AS_GUEST },
  );

  user(
    '/account/devices',
    z.object({}),
    (_, { userID, session }) => {
      const needBind = !findDevice(db, userID, session.deviceID);
      const protectionUntil = deviceTrustOf(db, userID, session.deviceID)?.protectionUntil ?? 0;
      return {
        current: { deviceID: needBind ? '' : session.deviceID, protectionUntil, needBind },
        devices: trustedDevices(db, userID).map((device) => deviceRow(device, session.deviceID)),
        limit: settings.deviceLimit,
        freshHours: settings.freshHours,
        inactiveDays: settings.inactiveDays,
        enforce: settings.enforceDevices,
        needBind,
      };
    },
    forced,
  );

  user(
    '/account/device/remove',
    z.object({ deviceID: z.string().max(64) }),
    ({ deviceID }, { userID, session }) => {
      const { deviceID: ownID } = session;
      const named = trustedDevices(db, userID).find((device) => deviceHandle(device) === deviceID);
      // others are named by their handles: any other ID is one that this device was given after its sign-in
      if (deviceID === ownID || named?.deviceID === ownID || !isDeviceHandle(deviceID)) {
        endSessions(platform, [session], '');
        return {};
      }
      if (!findDevice(db, userID, session.deviceID)) throw badRequest('This session must be bound first');
      requireSettledDevice(db, session);
      if (named) removeDevice(platform, userID, named.deviceID);
      renewCodes(platform, userID);
      return {};
    },
    forced,
  );

  user(
    '/account/device/remove_others',
    z.object({}),
    (_, { userID, session }) => {
      if (!findDevice(db, userID, session.deviceID)) throw badRequest('This session must be bound first');
      requireSettledDevice(db, session);
      const others = trustedDevices(db, userID).filter((device) => device.deviceID !== session.deviceID);
      db.transact(() => {
        for (const { deviceID } of others) removeDevice(platform, userID, deviceID);
        // nor does one come in that only waits for its code or its time
        endChallenges(db, userID);
        endRecoveries(db, userID);
      });
      return { removed: others.length };
    },
    forced,
  );

  user(
    '/account/device/bind',
    z.object({ ...deviceFields, imToken: z.string().max(256) }),
    ({ imToken, ...body }, { userID, session, userAgent }) => {
      const other = imSession(db, imToken);
      if (!('sessionID' in other) || other.sessionID !== session.sessionID) throw notAllowed('These tokens differ');
      const { deviceID } = body;
      db.transact(() => {
        // an installation that lost its ID keeps its place in the list under the new one
        if (deviceID !== session.deviceID) {
          requireSettledDevice(db, session);
          if (findDevice(db, userID, deviceID)) throw badRequest('This session belongs to another device');
          db.run(
            'update devices set deviceID = ? where userID = ? and deviceID = ?',
            deviceID,
            userID,
            session.deviceID,
          );
          db.run('update sessions set deviceID = ? where sessionID = ?', deviceID, session.sessionID);
        }
        const device = deviceOf({ ...body, platform: session.platform });
        trustDevice(platform, userID, device, deviceNameOf(device, userAgent), false);
      });
    },
    forced,
  );
}
