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

/** Nobody can keep such an account by handing something over to it. */
export const isLeaving = (db: Db, userID: string): boolean => pendingDeletion(db, userID) !== undefined;
