import type { Db } from '@platform/server/database';

export const deletionTables = `
  create table if not exists deletions (
    userID text primary key, createdAt integer not null, coolOffEndsAt integer not null, deadlineAt integer not null
  ) strict;
`;

export interface DeletionTimes {
  createdAt: number;
  coolOffEndsAt: number;
  deadlineAt: number;
}

export const pendingDeletion = (db: Db, userID: string) =>
  db.get<DeletionTimes>('select createdAt, coolOffEndsAt, deadlineAt from deletions where userID = ?', userID);

/** Whether anything may be done by or with an account: neither it nor its service is suspended, and it is not being deleted. */
export const isActiveAccount = (db: Db, userID: string): boolean =>
  db.get(
    `select 1 from users u join tenants t on t.tenantID = u.tenantID where u.userID = ?1 and u.state = 'active'
     and t.suspended = 0 and not exists (select 1 from deletions where userID = ?1)`,
    userID,
  ) !== undefined;
