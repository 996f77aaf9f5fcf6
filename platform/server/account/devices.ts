import type { Db } from '@platform/server/database';
import { Refusal } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import { HOUR_MS } from '@/base/durations';
import { ANDROID, clientKindOf, type DeviceFacts, platformNameOf } from './deviceFacts';
import { sendNotice } from './notices';
import { endRecoveries } from './recoveries';
import { deviceHandle } from './secrets';
import { endSessions, openSessions, type Session } from './sessions';

/** Addresses of a local network have no place that could be named; the real service looks them up. */
export const REGION = '';

export const deviceTables = `
  create table if not exists devices (
    userID text not null,
    deviceID text not null,
    deviceName text not null,
    platform integer not null,
    appVersion text not null,
    lastActiveAt integer not null,
    trustedAt integer not null,
    protectionUntil integer not null default 0,
    signedOut integer not null default 0,
    primary key (userID, deviceID)
  ) strict;
  create index if not exists devicesByID on devices (deviceID);
`;

interface TrustedDevice {
  userID: string;
  deviceID: string;
  deviceName: string;
  platform: number;
  appVersion: string;
  lastActiveAt: number;
  /** another one for each device of an account */
  trustedAt: number;
  /** Until then the device may not change what protects the account; 0 = free. */
  protectionUntil: number;
  signedOut: 0 | 1;
}

const isHeldBack = ({ protectionUntil }: TrustedDevice) => protectionUntil > Date.now();

/** What a device calls itself may be a thief's message to the owner: until it is free only its kind is named. */
const withSafeName = (device: TrustedDevice): TrustedDevice =>
  device.platform === ANDROID && isHeldBack(device)
    ? { ...device, deviceName: platformNameOf(device.platform) }
    : device;

/** most recently used first */
export const trustedDevices = (db: Db, userID: string) =>
  db.all<TrustedDevice>('select * from devices where userID = ? order by lastActiveAt desc', userID).map(withSafeName);

export const findDevice = (db: Db, userID: string, deviceID: string) =>
  db.get<TrustedDevice>('select * from devices where userID = ? and deviceID = ?', userID, deviceID);

/** Whose wrong tries count together: strangers must not lock out the owner on a device that the account trusts. */
export const triedBy = (db: Db, userID: string, deviceID = '') =>
  findDevice(db, userID, deviceID) ? `${userID} ${deviceID}` : userID;

/** Those that can show a login code now. */
export const signedInDevices = (db: Db, userID: string) => {
  const signedIn = new Set(openSessions(db, userID).map((session) => session.deviceID));
  return trustedDevices(db, userID).filter((device) => signedIn.has(device.deviceID));
};

/**
 * The device that was idle longest, when one more would be too many. Those that are held back go first: a thief who has
 * got in by one of them would push out the owner with the next.
 */
export function deviceToEvict({ db, settings }: Platform, userID: string, deviceID: string) {
  const trusted = trustedDevices(db, userID);
  const isOver = trusted.length >= settings.deviceLimit && !trusted.some((device) => device.deviceID === deviceID);
  return settings.enforceDevices && isOver ? (trusted.findLast(isHeldBack) ?? trusted.at(-1)) : undefined;
}

export interface DeviceTrust {
  trustedAt: number;
  protectionUntil: number;
}

/**
 * Notes a sign-in from a device. One that joins others is held back for some hours, so that a thief of the password
 * cannot lock the owner out; `free` spares those whose owner has just proved more than that.
 */
export function trustDevice(platform: Platform, userID: string, device: DeviceFacts, name: string, free: boolean) {
  const { db, settings } = platform;
  const now = Date.now();
  const known = findDevice(db, userID, device.deviceID);
  if (known) {
    db.run(
      `update devices set deviceName = ?, platform = ?, appVersion = ?, lastActiveAt = ?, signedOut = 0,
       protectionUntil = iif(?, 0, protectionUntil) where userID = ? and deviceID = ?`,
      name,
      device.platform,
      device.appVersion,
      now,
      free ? 1 : 0,
      userID,
      device.deviceID,
    );
    return;
  }
  const others = trustedDevices(db, userID);
  const evicted = deviceToEvict(platform, userID, device.deviceID);
  if (evicted) removeDevice(platform, userID, evicted.deviceID);
  const protectionUntil =
    free || others.length === 0 || !settings.enforceDevices ? 0 : now + settings.freshHours * HOUR_MS;
  db.run(
    `insert into devices (userID, deviceID, deviceName, platform, appVersion, lastActiveAt, trustedAt, protectionUntil)
     values (?, ?, ?, ?, ?, ?, ?, ?)`,
    userID,
    device.deviceID,
    name,
    device.platform,
    device.appVersion,
    now,
    Math.max(now, ...others.map((other) => other.trustedAt + 1)),
    protectionUntil,
  );
  if (others.length > 0) sendNotice(platform, userID, { i18nKey: 'login_new_device' });
}

export function deviceTrustOf(db: Db, userID: string, deviceID: string): DeviceTrust | undefined {
  const device = findDevice(db, userID, deviceID);
  if (!device || !isHeldBack(device)) return undefined;
  return { trustedAt: device.trustedAt, protectionUntil: device.protectionUntil };
}

/** Refuses what a device that signed in recently may not do yet. */
export function requireSettledDevice(db: Db, { userID, deviceID }: Session) {
  const trust = deviceTrustOf(db, userID, deviceID);
  if (trust) throw new Refusal(21503, 'This device signed in recently', { allowedAt: trust.protectionUntil });
}

/** Out of the list and signed out; its next sign-in is that of an unknown device. */
export function removeDevice(platform: Platform, userID: string, deviceID: string) {
  const { db } = platform;
  const sessions = openSessions(db, userID).filter((session) => session.deviceID === deviceID);
  db.transact(() => {
    endSessions(platform, sessions, 'device_removed');
    db.run('delete from devices where userID = ? and deviceID = ?', userID, deviceID);
    endRecoveries(db, userID, deviceID);
    // it may have read the login codes on their way: whoever waits for one has another sent
    db.run("update challenges set codeHash = '' where userID = ?", userID);
  });
}

export function removeIdleDevices(platform: Platform, now = Date.now()) {
  const limit = now - platform.settings.inactiveDays * 24 * HOUR_MS;
  const idle = platform.db.all<TrustedDevice>('select * from devices where lastActiveAt < ?', limit);
  for (const { userID, deviceID } of idle) removeDevice(platform, userID, deviceID);
}

export const deviceRow = (device: TrustedDevice, currentID: string) => ({
  deviceID: device.deviceID === currentID ? currentID : deviceHandle(device),
  deviceName: device.deviceName,
  platform: platformNameOf(device.platform),
  clientKind: clientKindOf(device.platform),
  appVersion: device.appVersion,
  lastRegion: REGION,
  lastActiveAt: device.lastActiveAt,
  trustedAt: device.trustedAt,
  current: device.deviceID === currentID,
  signedOut: device.signedOut === 1,
});
