import type { Db } from '@platform/server/database';
import { DAY_MS } from '@/base/durations';

/** Whoever asked for it at a café's computer must not be let in there half a year later. */
export const RECOVERY_LIFE_MS = 7 * DAY_MS;

/** Devices that wait to be let in without a login code. */
export const recoveryTables = `
  create table if not exists recoveries (
    userID text not null, deviceID text not null, requestedAt integer not null, eligibleAt integer not null,
    primary key (userID, deviceID)
  ) strict;
`;

interface Recovery {
  requestedAt: number;
  eligibleAt: number;
}

export const findRecovery = (db: Db, userID: string, deviceID: string) =>
  db.get<Recovery>(
    'select requestedAt, eligibleAt from recoveries where userID = ? and deviceID = ? and requestedAt > ?',
    userID,
    deviceID,
    Date.now() - RECOVERY_LIFE_MS,
  );

export const storeRecovery = (db: Db, userID: string, deviceID: string, { requestedAt, eligibleAt }: Recovery) =>
  void db.run(
    'insert or replace into recoveries (userID, deviceID, requestedAt, eligibleAt) values (?, ?, ?, ?)',
    userID,
    deviceID,
    requestedAt,
    eligibleAt,
  );

/** Of one device, or of all. */
export function endRecoveries(db: Db, userID: string, deviceID?: string): void {
  if (deviceID) db.run('delete from recoveries where userID = ? and deviceID = ?', userID, deviceID);
  else db.run('delete from recoveries where userID = ?', userID);
}
