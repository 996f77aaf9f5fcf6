/*
 * Lets a person in with name and password and hands out the tokens of a new session. signIn checks
 * the password, the state of account and tenant and a pending deletion, then asks mayEnter about
 * the device. A device that may not enter gets the challenge thrown as an error; otherwise control
 * goes on to enter. enter needs no password, only a userID, so it repeats the state checks itself
 * and does its work in one transaction.
 */
import type { Visitor } from '@platform/server/http/endpoints';
import { Refusal } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import { endChallenges, mayEnter, startChallenge } from './challenges';
import { requireNoDeletion, withdrawDeletion } from './deletion';
import { browserNameOf, type DeviceFacts, deviceNameOf } from './deviceFacts';
import { type DeviceTrust, deviceTrustOf, trustDevice } from './devices';
import { findByPassword } from './passwords';
import { endRecoveries } from './recoveries';
import { hasSecurityQuestion } from './security';
import { endSessions, openSession, openSessions } from './sessions';
import { findUser, type UserRow } from './users';

export interface LoginReply {
  chatToken: string;
  imToken: string;
  userID: string;
  role?: 'admin';
  tenantID: string;
  mustChangePassword: boolean;
  needSecuritySetup: boolean;
  deviceTrust?: DeviceTrust;
  deletionWithdrawn: boolean;
}

/**
 * The account's own state is looked at first, so a suspended user of a suspended tenant gets
 * 20012, not 20027. A tenantID without a row in tenants passes.
 */
function requireOpenAccount({ db }: Platform, user: UserRow) {
  if (user.state === 'suspended') throw new Refusal(20012, 'This account is suspended');
  const tenant = db.get<{ suspended: number }>('select suspended from tenants where tenantID = ?', user.tenantID);
  if (tenant?.suspended) throw new Refusal(20027, 'This service is suspended');
}

interface Entry {
  device: DeviceFacts;
  withdrawDeletion: boolean;
  /** no waiting time for this device */
  free?: boolean;
}

/** The end of every way in: the device is trusted, an older session of it ends, new tokens begin. */
export function enter(platform: Platform, userID: string, entry: Entry, visitor: Visitor): LoginReply {
  const { db } = platform;
  const { device } = entry;
  return db.transact(() => {
    const user = findUser(db, userID);
    // findUser leaves out deleted accounts, so one that was deleted after the password check ends
    // here.
    if (!user) throw new Refusal(20001, 'Wrong name or password');
    requireOpenAccount(platform, user);
    requireNoDeletion(db, userID, entry.withdrawDeletion);
    const deletionWithdrawn = withdrawDeletion(db, userID);

    // The list has to be read before openSession: the new session bears the same deviceID and
    // would otherwise be ended at once.
    const older = openSessions(db, userID).filter((session) => session.deviceID === device.deviceID);
    endSessions(platform, older, '');
    // Somebody who still has to change the password is let off the waiting time too, even when the
    // entry doesn't ask for it.
    const free = entry.free === true || user.mustChangePassword === 1;
    trustDevice(platform, userID, device, deviceNameOf(device, visitor.userAgent), free);
    endChallenges(db, userID);
    endRecoveries(db, userID, device.deviceID);
    const tokens = openSession(db, { userID, deviceID: device.deviceID, platform: device.platform, ip: visitor.ip });
    const deviceTrust = deviceTrustOf(db, userID, device.deviceID);
    return {
      ...tokens,
      userID,
      ...(user.role === 'admin' && { role: 'admin' as const }),
      tenantID: user.tenantID,
      mustChangePassword: user.mustChangePassword === 1,
      // a device that is held back cannot do it yet
      needSecuritySetup: !deviceTrust && (user.phoneNumber === '' || !hasSecurityQuestion(db, userID)),
      ...(deviceTrust && { deviceTrust }),
      deletionWithdrawn,
    };
  });
}

export async function signIn(
  platform: Platform,
  credentials: { account: string; password: string },
  entry: Entry,
  visitor: Visitor,
): Promise<LoginReply> {
  const { device } = entry;
  const user = await findByPassword(platform.db, credentials.account, credentials.password, device.deviceID);
  // These refusals come after the password check, so the state of an account is told only to
  // someone who knows its password.
  requireOpenAccount(platform, user);
  requireNoDeletion(platform.db, user.userID, entry.withdrawDeletion);
  if (!mayEnter(platform, user.userID, device.deviceID)) {
    const name = browserNameOf(visitor.userAgent);
    throw startChallenge(platform, user.userID, device, name, entry.withdrawDeletion);
  }
  return enter(platform, user.userID, entry, visitor);
}
