import type { Db } from '@platform/server/database';
import { Refusal } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import type { ImSession, RefusedSession } from '@platform/server/ports';
import { DAY_MS } from '@/base/durations';
import { deviceHandle, newID, newToken, tokenHash } from './secrets';
import type { UserRow } from './users';

/** Unused for so long a session runs out; one that has ended tells a device for as long why it did. */
export const SESSION_LIFE_MS = 90 * DAY_MS;
/** How often a session in use is written down as used. */
const RENEW_MS = 30_000;

export const sessionTables = `
  create table if not exists sessions (
    sessionID text primary key,
    userID text not null,
    deviceID text not null,
    platform integer not null,
    chatHash text not null unique,
    imHash text not null unique,
    ip text not null,
    createdAt integer not null,
    lastSeenAt integer not null,
    expiresAt integer not null,
    endedAt integer not null default 0,
    endReason text not null default ''
  ) strict;
  create index if not exists sessionsByUser on sessions (userID, endedAt);
`;

export interface Session {
  sessionID: string;
  userID: string;
  deviceID: string;
  platform: number;
  ip: string;
  createdAt: number;
  lastSeenAt: number;
  expiresAt: number;
  endedAt: number;
  endReason: EndReason;
}

/** What the devices are told; '' ends a session without a word. */
type EndReason =
  '' | 'device_removed' | 'password_changed' | 'account_deletion' | 'account_banned' | 'tenant_suspended';

const COLUMNS = 'sessionID, userID, deviceID, platform, ip, createdAt, lastSeenAt, expiresAt, endedAt, endReason';

/** A device that was off hears what holds now: a suspension may be over, a deletion called off. */
function presentReason(db: Db, { userID, endReason }: Session): EndReason {
  const user = db.get<{ isSuspended: 0 | 1; isTenantSuspended: 0 | 1; isLeaving: 0 | 1 }>(
    `select state = 'suspended' as isSuspended, t.suspended as isTenantSuspended,
       state = 'deleted' or exists (select 1 from deletions d where d.userID = u.userID) as isLeaving
     from users u join tenants t on t.tenantID = u.tenantID where u.userID = ?`,
    userID,
  );
  const isOver =
    (endReason === 'account_banned' && !user?.isSuspended) ||
    (endReason === 'tenant_suspended' && !user?.isTenantSuspended) ||
    (endReason === 'account_deletion' && user?.isLeaving === 0);
  return isOver ? '' : endReason;
}

/** Undefined while the session is open. */
function refusalOf(db: Db, session: Session | undefined): RefusedSession | undefined {
  if (!session) return { errCode: 1503 };
  const { endReason, deviceID, endedAt, expiresAt } = session;
  const reason = endReason && presentReason(db, session);
  const why = reason ? { reason, deviceID } : {};
  if (reason === 'account_banned') return { errCode: 20012, ...why };
  if (reason === 'tenant_suspended') return { errCode: 20027, ...why };
  if (endedAt > 0) return { errCode: 1506, ...why };
  return expiresAt <= Date.now() ? { errCode: 1501 } : undefined;
}

/** The refusal says why, as the signal does: an app that was closed often asks before it hears one. */
const signInAgain = ({ errCode, reason }: RefusedSession) =>
  new Refusal(errCode, 'Sign in again', reason ? { reason } : {});

function find(db: Db, kind: 'chatHash' | 'imHash', token: string) {
  return token ? db.get<Session>(`select ${COLUMNS} from sessions where ${kind} = ?`, tokenHash(token)) : undefined;
}

export function markSeen(db: Db, sessionID: string, now = Date.now()) {
  const session = db.get<Session>(`select ${COLUMNS} from sessions where sessionID = ? and endedAt = 0`, sessionID);
  if (!session || now - session.lastSeenAt < RENEW_MS) return;
  db.run(
    'update sessions set lastSeenAt = ?, expiresAt = ? where sessionID = ?',
    now,
    now + SESSION_LIFE_MS,
    sessionID,
  );
  db.run(
    'update devices set lastActiveAt = ? where userID = ? and deviceID = ?',
    now,
    session.userID,
    session.deviceID,
  );
}

/** The session and user behind a chat token, or the refusal that ends the app's session. */
export function requireSession(db: Db, chatToken: string): Session & { user: UserRow } {
  const session = find(db, 'chatHash', chatToken);
  const refusal = refusalOf(db, session);
  const user = session && db.get<UserRow>("select * from users where userID = ? and state = 'active'", session.userID);
  if (!session || !user || refusal) throw signInAgain(refusal ?? { errCode: 1506 });
  markSeen(db, session.sessionID);
  return { ...session, user };
}

/** For the moment before a deed that had to wait: the session may have ended since the call began. */
export function requireStillOpen(db: Db, { sessionID }: Pick<Session, 'sessionID'>) {
  const refusal = refusalOf(db, db.get<Session>(`select ${COLUMNS} from sessions where sessionID = ?`, sessionID));
  if (refusal) throw signInAgain(refusal);
}

export function imSession(db: Db, imToken: string): ImSession | RefusedSession {
  const session = find(db, 'imHash', imToken);
  const refusal = refusalOf(db, session);
  if (!session || refusal) return refusal ?? { errCode: 1503 };
  return {
    sessionID: session.sessionID,
    userID: session.userID,
    platformID: session.platform,
    deviceID: session.deviceID,
  };
}

export function requireImSession(db: Db, imToken: string): ImSession {
  const session = imSession(db, imToken);
  if ('errCode' in session) throw signInAgain(session);
  return session;
}

export const openSessions = (db: Db, userID: string, now = Date.now()) =>
  db.all<Session>(`select ${COLUMNS} from sessions where userID = ? and endedAt = 0 and expiresAt > ?`, userID, now);

/** Whether a new password has signed the device out since then, and nobody has signed in there again. */
export const isThrownOut = (db: Db, userID: string, deviceID: string, since: number) => {
  const last = db.get<Session>(
    `select ${COLUMNS} from sessions where userID = ? and deviceID = ? order by createdAt desc`,
    userID,
    deviceID,
  );
  return last?.endReason === 'password_changed' && last.endedAt > since;
};

/** A new pair of tokens, which live and end together. */
export function openSession(db: Db, session: Pick<Session, 'userID' | 'deviceID' | 'platform' | 'ip'>) {
  const chatToken = newToken();
  const imToken = newToken();
  const now = Date.now();
  db.run(
    `insert into sessions (sessionID, userID, deviceID, platform, chatHash, imHash, ip, createdAt, lastSeenAt, expiresAt)
     values (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    newID(),
    session.userID,
    session.deviceID,
    session.platform,
    tokenHash(chatToken),
    tokenHash(imToken),
    session.ip,
    now,
    now,
    now + SESSION_LIFE_MS,
  );
  return { chatToken, imToken };
}

/**
 * Ends sessions of one user. The order matters: the signal carries the explanation that the user sees, so it goes out
 * before the tokens and the connections end. `quiet` is a session that needs no explanation.
 */
export function endSessions(platform: Platform, sessions: Session[], reason: EndReason, quiet?: string) {
  const { db, im } = platform;
  const [first] = sessions;
  if (!first) return;
  const sessionIDs = sessions.map((session) => session.sessionID);
  db.transact(() => {
    const explain = (toSession: (sessionID: string) => boolean, device: { deviceID?: string } = {}) =>
      im.business([first.userID], 'vrel.session.revoked', { reason, ...device }, toSession);
    if (reason === 'device_removed') {
      explain((sessionID) => sessionIDs.includes(sessionID), { deviceID: first.deviceID });
      const device = db.get<{ userID: string; trustedAt: number }>(
        'select userID, trustedAt from devices where userID = ? and deviceID = ?',
        first.userID,
        first.deviceID,
      );
      explain((sessionID) => !sessionIDs.includes(sessionID), { deviceID: device && deviceHandle(device) });
    } else if (reason) explain((sessionID) => sessionID !== quiet);
    for (const { sessionID, deviceID } of sessions) {
      db.run('update devices set signedOut = 1 where userID = ? and deviceID = ?', first.userID, deviceID);
      const endReason = sessionID === quiet ? '' : reason;
      db.run('update sessions set endedAt = ?, endReason = ? where sessionID = ?', Date.now(), endReason, sessionID);
      db.run('delete from pushSubscriptions where sessionID = ?', sessionID);
    }
    db.afterCommit(() => im.closeSessions(sessionIDs));
  });
}

export const endAllSessions = (platform: Platform, userID: string, reason: EndReason, quiet?: string) =>
  endSessions(platform, openSessions(platform.db, userID), reason, quiet);
