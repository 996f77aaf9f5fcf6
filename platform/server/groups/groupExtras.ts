/*
 * Keeps one row per group with its leave setting and invite link. The row is created when
 * `extrasOf` is first called for the group; `disallowsLeave` and `behindInviteLink` only read, and
 * a group without a row counts as one with both switched off.
 */
import { newToken } from '@platform/server/account/secrets';
import type { Db } from '@platform/server/database';

/** What a group has beyond its record on the IM side. */
export const groupTables = `
  create table if not exists groupExtras (
    groupID text primary key,
    disallowLeave integer not null default 0,
    linkToken text not null unique,
    linkEnabled integer not null default 0
  ) strict;
`;

export interface GroupExtras {
  groupID: string;
  disallowLeave: 0 | 1;
  linkToken: string;
  linkEnabled: 0 | 1;
}

const findExtras = (db: Db, groupID: string) =>
  db.get<GroupExtras>('select * from groupExtras where groupID = ?', groupID);

/** Whether plain members have to stay. */
export const disallowsLeave = (db: Db, groupID: string) => findExtras(db, groupID)?.disallowLeave === 1;

export function extrasOf(db: Db, groupID: string): GroupExtras {
  // A fresh token is made on every call, but `or ignore` drops it when the row exists, so a group
  // keeps its link.
  db.run('insert or ignore into groupExtras (groupID, linkToken) values (?, ?)', groupID, newToken());
  const extras = findExtras(db, groupID);
  if (!extras) throw new Error('The settings of a group were not stored');
  return extras;
}

export function enableInviteLink(db: Db, groupID: string): GroupExtras {
  const extras = extrasOf(db, groupID);
  db.run('update groupExtras set linkEnabled = 1 where groupID = ?', groupID);
  // `extras` was read before the update, so the copy has to carry the new flag.
  return { ...extras, linkEnabled: 1 };
}

export const behindInviteLink = (db: Db, token: string) =>
  db.get<GroupExtras>('select * from groupExtras where linkToken = ? and linkEnabled = 1', token);
