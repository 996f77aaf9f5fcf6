/*
 * Keeps the applications of organisations, their uploaded pictures and the count of recent
 * submits. An upload starts loose, with no application; applying claims it, and withdrawal,
 * approval of a later application or age removes it again. The status is worked out from the rows
 * at each call, and applying relies on that same status to refuse. Changes to rows happen inside
 * transactions, while pictures on disk are deleted only after the commit.
 */
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { newID } from '@platform/server/account/secrets';
import type { Db } from '@platform/server/database';
import { badRequest, Refusal } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import type { ApplicationFacts } from '@/auth/verification/verificationForm';
import { DAY_MS } from '@/base/durations';

/**
 * Submits allowed within the sliding window below; the fourth within 30 days is refused.
 */
const SUBMITS_MAX = 3;
const SUBMITS_WITHIN_MS = 30 * DAY_MS;
/** A picture that no application has taken is forgotten after this time. */
const KEEP_LOOSE_FILES_MS = DAY_MS;

/**
 * An empty applicationID in verificationFiles marks a loose upload. Submits have a table of their
 * own because applications get deleted on withdrawal and approval, and the limit must still count
 * them.
 */
export const verificationTables = `
  create table if not exists verifications (
    applicationID text primary key,
    userID text not null,
    state text not null,
    orgType text not null,
    orgName text not null,
    creditCode text not null,
    legalName text not null,
    contactName text not null,
    contactPhone text not null,
    note text not null,
    rejectReason text not null default '',
    submittedAt integer not null,
    reviewedAt integer not null default 0
  ) strict;
  create index if not exists verificationsByUser on verifications (userID, submittedAt);
  create table if not exists verificationFiles (
    fileID text primary key, userID text not null, kind text not null, applicationID text not null default '',
    createdAt integer not null
  ) strict;
  create table if not exists verificationSubmits (userID text not null, submittedAt integer not null) strict;
`;

export const VERIFICATION_TABLES = ['verifications', 'verificationFiles', 'verificationSubmits'];

type State = 'pending' | 'rejected' | 'approved' | 'revoked';

interface ApplicationRow extends ApplicationFacts {
  applicationID: string;
  userID: string;
  state: State;
  rejectReason: string;
  submittedAt: number;
  reviewedAt: number;
}

/** Not under "/object/": only whoever reviews the application may see a licence. */
export const verificationFile = ({ dataDir }: Pick<Platform, 'dataDir'>, fileID: string) =>
  join(dataDir, 'verification', fileID);

/**
 * The rowid settles the order of two applications submitted in the same millisecond.
 */
const latestOf = (db: Db, userID: string) =>
  db.get<ApplicationRow>(
    'select * from verifications where userID = ? order by submittedAt desc, rowid desc limit 1',
    userID,
  );

/** After a refused change what was approved before still holds, and so does its end. */
function countingOf(db: Db, userID: string) {
  const latest = latestOf(db, userID);
  // Only a rejection can hide an older decision that still holds; in the other states the newest
  // application is the answer.
  if (latest?.state !== 'rejected') return latest;
  // A removal counts only if it came no earlier than the rejection. With a change rejected at 100
  // and the badge removed at 200 the state is revoked; with the removal at 50 and the rejection at
  // 100 it stays rejected.
  const badge = db.get<ApplicationRow>(
    `select * from verifications where userID = ? and (state = 'approved' or (state = 'revoked' and reviewedAt >= ?))
     order by submittedAt desc limit 1`,
    userID,
    latest.reviewedAt,
  );
  return badge ?? latest;
}

export function verificationStatus({ db, settings }: Platform, userID: string) {
  const row = countingOf(db, userID);
  if (!row) return { state: 'none', canApplyAt: 0 };
  const { userID: _, state, rejectReason, reviewedAt, ...application } = row;
  // The reason and the review time are left out while they are empty or 0. Only a removed badge
  // delays the next application: with a pause of 7 days, canApplyAt is reviewedAt plus 7 days;
  // otherwise 0 means no wait.
  return {
    state,
    application: { ...application, ...(rejectReason && { rejectReason }), ...(reviewedAt && { reviewedAt }) },
    canApplyAt: state === 'revoked' ? reviewedAt + settings.verificationPauseDays * DAY_MS : 0,
  };
}

function dropFiles(platform: Platform, files: { fileID: string }[]) {
  const { db } = platform;
  for (const { fileID } of files) db.run('delete from verificationFiles where fileID = ?', fileID);
  // The pictures go only after the commit, because a rollback brings the rows back but could not
  // bring back deleted files. With force, a picture that is already missing is no error.
  db.afterCommit(() => {
    for (const { fileID } of files) rmSync(verificationFile(platform, fileID), { force: true });
  });
}

export function forgetLooseFiles(platform: Platform, now: number) {
  const loose = platform.db.all<{ fileID: string }>(
    "select fileID from verificationFiles where applicationID = '' and createdAt < ?",
    now - KEEP_LOOSE_FILES_MS,
  );
  dropFiles(platform, loose);
}

/** The pictures of licences go with the account. */
export const dropVerificationFiles = (platform: Platform, userID: string) =>
  dropFiles(platform, platform.db.all('select fileID from verificationFiles where userID = ?', userID));

export function applyForVerification(
  platform: Platform,
  userID: string,
  form: ApplicationFacts,
  files: { license: string; letter?: string },
): string {
  const { db } = platform;
  const now = Date.now();
  // Checks and writes share one transaction, so a refusal at any step undoes the files claimed
  // before it and adds nothing to the submits.
  return db.transact(() => {
    const { state, canApplyAt } = verificationStatus(platform, userID);
    if (state === 'pending') throw new Refusal(20028, 'An application waits for its review');
    if (canApplyAt > now) throw new Refusal(20031, 'The badge was removed a short time ago');
    const submits = db.all(
      'select 1 from verificationSubmits where userID = ? and submittedAt > ?',
      userID,
      now - SUBMITS_WITHIN_MS,
    );
    if (submits.length >= SUBMITS_MAX) throw new Refusal(20029, 'Too many applications');

    const applicationID = newID();
    for (const [kind, fileID] of Object.entries(files)) {
      // Claims the file only if it is this person's, of the right kind and still loose. No changed
      // row means one of these failed, and the refusal does not tell which.
      const { changes } = db.run(
        "update verificationFiles set applicationID = ? where fileID = ? and userID = ? and kind = ? and applicationID = ''",
        applicationID,
        fileID,
        userID,
        kind,
      );
      if (changes === 0) throw badRequest('No such file');
    }
    db.run(
      `insert into verifications (applicationID, userID, state, orgType, orgName, creditCode, legalName, contactName,
       contactPhone, note, submittedAt) values (?, ?, 'pending', ?, ?, ?, ?, ?, ?, ?, ?)`,
      applicationID,
      userID,
      form.orgType,
      form.orgName,
      form.creditCode,
      form.legalName,
      form.contactName,
      form.contactPhone,
      form.note,
      now,
    );
    // Stays when the application is withdrawn or cleared away, so that applying and withdrawing in
    // turn does not get round the limit.
    db.run('insert into verificationSubmits (userID, submittedAt) values (?, ?)', userID, now);
    return applicationID;
  });
}

/** Nothing of it is kept; what the account was before holds again. */
export function withdrawApplication(platform: Platform, userID: string, applicationID: string) {
  const { db } = platform;
  db.transact(() => {
    // The state is part of the condition, so an application that was decided in the meantime is
    // not deleted.
    const { changes } = db.run(
      "delete from verifications where applicationID = ? and userID = ? and state = 'pending'",
      applicationID,
      userID,
    );
    if (changes === 0) throw new Refusal(20030, 'No such application waits');
    dropFiles(platform, db.all('select fileID from verificationFiles where applicationID = ?', applicationID));
  });
}

/** Only the application that the badge stands on is kept. */
export function forgetEarlier(platform: Platform, userID: string) {
  const { db } = platform;
  // On approval this is the application just approved, since no newer one can be submitted while
  // it waits.
  const latest = latestOf(db, userID)?.applicationID ?? '';
  db.run('delete from verifications where userID = ? and applicationID <> ?', userID, latest);
  // Loose uploads belong to no application, so they go too and only the pictures of the kept one
  // remain.
  dropFiles(
    platform,
    db.all('select fileID from verificationFiles where userID = ? and applicationID <> ?', userID, latest),
  );
}
