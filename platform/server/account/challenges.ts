import type { Db } from '@platform/server/database';
import { Refusal } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import { DAY_MS, HOUR_MS } from '@/base/durations';
import type { DeviceFacts } from './deviceFacts';
import { deviceToEvict, deviceTrustOf, findDevice, REGION, signedInDevices, triedBy, trustedDevices } from './devices';
import { CODE_GUARD, countFailure, forgiveFailures } from './failures';
import { sendNotice } from './notices';
import { findRecovery, storeRecovery } from './recoveries';
import { newCode, newID, tokenHash } from './secrets';
import { answerAllowedAt, hasSecurityQuestion, mayAnswerOpen } from './security';
import { isThrownOut } from './sessions';

const CODE_LENGTH = 6;
const TRIES = 5;
/** Whoever has not used a device for so long, such as an old tablet in a drawer, may not have it at hand. */
const AT_HAND_MS = 7 * DAY_MS;

export const challengeTables = `
  create table if not exists challenges (
    challengeID text primary key,
    userID text not null,
    device text not null,
    deviceName text not null,
    withdrawDeletion integer not null,
    codeHash text not null,
    triesLeft integer not null,
    sentAt integer not null,
    expiresAt integer not null,
    fallback text not null
  ) strict;
`;

interface ChallengeRow {
  challengeID: string;
  userID: string;
  /** JSON text of the `DeviceFacts` */
  device: string;
  deviceName: string;
  withdrawDeletion: 0 | 1;
  codeHash: string;
  triesLeft: number;
  sentAt: number;
  expiresAt: number;
  fallback: '' | 'security_question';
}

/**
 * Others may know the security answer: for a day the password that it has set opens no device that was signed out, as
 * long as the owner has another one at hand. A new password signs out all of them: the owner needs a moment to be back.
 */
function needsCodeAfterReset(db: Db, userID: string, deviceID: string) {
  if (mayAnswerOpen(db, userID, 'device')) return false;
  const signedIn = signedInDevices(db, userID);
  if (signedIn.some((device) => device.deviceID === deviceID)) return false;
  const now = Date.now();
  return (
    signedIn.some(({ lastActiveAt }) => lastActiveAt > now - AT_HAND_MS) ||
    isThrownOut(db, userID, deviceID, now - DAY_MS)
  );
}

const isOpenTo = (db: Db, userID: string, deviceID: string) =>
  findDevice(db, userID, deviceID) !== undefined && !needsCodeAfterReset(db, userID, deviceID);

/** Whether what is done there speaks for the owner: the account is open to the device, and has been for a while. */
export const isOwnersDevice = (db: Db, userID: string, deviceID: string) =>
  isOpenTo(db, userID, deviceID) && !deviceTrustOf(db, userID, deviceID);

/** Signs in without a code: known, the first of its account, or waited for long enough. */
export function mayEnter({ db, settings }: Platform, userID: string, deviceID: string) {
  if (!settings.enforceDevices || isOpenTo(db, userID, deviceID)) return true;
  // an account without a device is open to the first one, unless the answer has just set its password
  if (trustedDevices(db, userID).length === 0 && mayAnswerOpen(db, userID, 'device')) return true;
  const recovery = findRecovery(db, userID, deviceID);
  return recovery !== undefined && recovery.eligibleAt <= Date.now();
}

/** The account has to part with a device first, by the security answer or on one of its devices. */
function deviceLimit({ db, settings }: Platform, challenge: Pick<ChallengeRow, 'userID' | 'challengeID' | 'fallback'>) {
  const { userID, challengeID, fallback } = challenge;
  const devices = trustedDevices(db, userID).map(({ deviceName, lastActiveAt }) => ({ deviceName, lastActiveAt }));
  return new Refusal(21502, 'Too many devices', { challengeID, limit: settings.deviceLimit, devices, fallback });
}

const codeHashOf = (challengeID: string, code: string) => tokenHash(`${challengeID} ${code}`);

function sendCode(platform: Platform, challenge: Pick<ChallengeRow, 'challengeID' | 'userID' | 'deviceName'>) {
  const { db, settings } = platform;
  const code = newCode(CODE_LENGTH);
  const now = Date.now();
  const expiresAt = now + settings.codeLifeMs;
  db.run(
    'update challenges set codeHash = ?, sentAt = ?, expiresAt = ? where challengeID = ?',
    codeHashOf(challenge.challengeID, code),
    now,
    expiresAt,
    challenge.challengeID,
  );
  sendNotice(platform, challenge.userID, {
    i18nKey: 'device_verify_code',
    params: { code, deviceName: challenge.deviceName, region: REGION, requestedAt: now, expiresAt },
  });
}

/** After a device was removed, which took the codes with it that it may have read: whoever waits for one gets another. */
export function renewCodes(platform: Platform, userID: string) {
  const { db } = platform;
  if (signedInDevices(db, userID).length === 0) return;
  const waiting = db.all<ChallengeRow>(
    "select * from challenges where userID = ? and codeHash = '' and triesLeft > 0 and expiresAt > ?",
    userID,
    Date.now(),
  );
  db.transact(() => {
    for (const challenge of waiting) sendCode(platform, challenge);
  });
}

/** Sends a code to the account's other devices and answers with the refusal that tells the new device so. */
export function startChallenge(
  platform: Platform,
  userID: string,
  device: DeviceFacts,
  deviceName: string,
  withdrawDeletion: boolean,
): Refusal {
  const { db, settings } = platform;
  const challengeID = newID();
  const now = Date.now();
  const targets = signedInDevices(db, userID);
  const evicted = deviceToEvict(platform, userID, device.deviceID);
  const isFull = evicted !== undefined && !settings.evictDevices;
  const fallback = hasSecurityQuestion(db, userID) && mayAnswerOpen(db, userID, 'device') ? 'security_question' : '';

  db.transact(() => {
    db.run('delete from challenges where userID = ? and (expiresAt < ? or triesLeft = 0)', userID, now);
    db.run(
      `insert into challenges (challengeID, userID, device, deviceName, withdrawDeletion, codeHash, triesLeft, sentAt, expiresAt, fallback)
       values (?, ?, ?, ?, ?, '', ?, ?, ?, ?)`,
      challengeID,
      userID,
      JSON.stringify(device),
      deviceName,
      withdrawDeletion ? 1 : 0,
      TRIES,
      now,
      now + settings.codeLifeMs,
      fallback,
    );
    if (targets.length > 0 && !isFull) sendCode(platform, { challengeID, userID, deviceName });
  });

  if (isFull) return deviceLimit(platform, { userID, challengeID, fallback });
  return new Refusal(21501, 'This device must be verified', {
    challengeID,
    known: findDevice(db, userID, device.deviceID) !== undefined,
    sentTo: targets.map((target) => target.deviceName),
    codeLength: CODE_LENGTH,
    resendAfterSec: Math.ceil(settings.codeResendMs / 1000),
    fallback,
    ...(evicted && { limit: { limit: settings.deviceLimit, evict: { deviceName: evicted.deviceName } } }),
    recovery: {
      available: true,
      waitHours: settings.recoveryWaitMs / HOUR_MS,
      ...findRecovery(db, userID, device.deviceID),
    },
  });
}

export function requireChallenge(db: Db, challengeID: string): ChallengeRow {
  const challenge = db.get<ChallengeRow>('select * from challenges where challengeID = ?', challengeID);
  if (!challenge || challenge.expiresAt <= Date.now()) throw new Refusal(21504, 'This verification has ended');
  if (challenge.triesLeft <= 0) throw new Refusal(21506, 'No tries left');
  return challenge;
}

export function requireCode(db: Db, challengeID: string, code: string): ChallengeRow {
  const challenge = requireChallenge(db, challengeID);
  const { deviceID } = JSON.parse(challenge.device) as DeviceFacts;
  const tries = `code ${triedBy(db, challenge.userID, deviceID)}`;
  countFailure(db, tries, CODE_GUARD);
  if (challenge.codeHash === codeHashOf(challengeID, code)) {
    forgiveFailures(db, tries);
    return challenge;
  }
  const attemptsLeft = challenge.triesLeft - 1;
  db.run('update challenges set triesLeft = ? where challengeID = ?', attemptsLeft, challengeID);
  if (attemptsLeft === 0) throw new Refusal(21506, 'No tries left');
  throw new Refusal(21505, 'Wrong code', { attemptsLeft });
}

export const endChallenges = (db: Db, userID: string) => void db.run('delete from challenges where userID = ?', userID);

export function resendCode(platform: Platform, challengeID: string) {
  const challenge = requireChallenge(platform.db, challengeID);
  const { deviceID } = JSON.parse(challenge.device) as DeviceFacts;
  if (!platform.settings.evictDevices && deviceToEvict(platform, challenge.userID, deviceID)) {
    throw deviceLimit(platform, challenge);
  }
  requirePause(platform, challenge.sentAt);
  const targets = signedInDevices(platform.db, challenge.userID);
  platform.db.transact(() => sendCode(platform, challenge));
  return {
    resendAfterSec: Math.ceil(platform.settings.codeResendMs / 1000),
    sentTo: targets.map((target) => target.deviceName),
  };
}

function requirePause({ settings }: Platform, lastAt: number) {
  const waitMs = lastAt + settings.codeResendMs - Date.now();
  if (waitMs > 0) throw new Refusal(21507, 'Too soon', { retryAfterSec: Math.ceil(waitMs / 1000) });
}

/** For somebody who has no other device at hand: the account is told, and may object there by a new password. */
export function requestRecovery(platform: Platform, challengeID: string) {
  const { db, settings } = platform;
  const { userID, device, deviceName } = requireChallenge(db, challengeID);
  const { deviceID } = JSON.parse(device) as DeviceFacts;
  const waitHours = settings.recoveryWaitMs / HOUR_MS;
  const earlier = findRecovery(db, userID, deviceID);
  if (earlier) return { waitHours, ...earlier };
  const requestedAt = Date.now();
  const waitedAt = requestedAt + settings.recoveryWaitMs;
  // by then a device that the account knows needs no code anyway
  const freeAt = findDevice(db, userID, deviceID) ? answerAllowedAt(db, userID, 'device') : waitedAt;
  const recovery = { requestedAt, eligibleAt: Math.min(waitedAt, freeAt) };
  db.transact(() => {
    storeRecovery(db, userID, deviceID, recovery);
    sendNotice(platform, userID, {
      i18nKey: 'device_recovery_requested',
      params: { deviceName, region: REGION, eligibleAt: recovery.eligibleAt },
    });
  });
  return { waitHours, ...recovery };
}
