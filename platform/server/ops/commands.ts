/*
 * Turns the words typed after a staff command into changes of the database and calls to the
 * account, wallet and verification code. The route looks a command up by name and calls its run
 * inside one transaction without waiting for a promise, so the work here is synchronous. Words
 * come by position and may be missing, hence the defaults. What cannot be done is refused by
 * throwing, and the account is looked up before anything is written for it.
 */
import { renewCodes } from '@platform/server/account/challenges';
import { removeDevice } from '@platform/server/account/devices';
import { sendNotice } from '@platform/server/account/notices';
import { endAllSessions } from '@platform/server/account/sessions';
import { findByAccount, type UserRow } from '@platform/server/account/users';
import { badRequest } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import { reviews } from '@platform/server/verification/reviews';
import { reviewDeposits } from '@platform/server/wallet/deposits';
import { reviewWithdrawals } from '@platform/server/wallet/withdrawals';

type Command = (platform: Platform, words: string[]) => void;

const EVERYBODY = 'everybody';

/**
 * Takes the first match and throws when there is none, so callers can use the row without a check.
 * A missing word is looked up as ''.
 */
function requireAccount({ db }: Platform, account = ''): UserRow {
  const [user] = findByAccount(db, account);
  if (!user) throw badRequest(`No account "${account}"`);
  return user;
}

const allPeople = ({ db }: Platform) =>
  db.all<UserRow>("select * from users where kind = 'person' and state <> 'deleted'");

/**
 * For everybody the mark is set on the tenants and no user's state changes. So whoever was
 * suspended alone stays suspended after "restore everybody" and needs a restore of their own.
 */
function setSuspended(platform: Platform, account: string | undefined, suspended: boolean) {
  const { db } = platform;
  if (account === EVERYBODY) {
    db.run('update tenants set suspended = ?', suspended ? 1 : 0);
    if (suspended) for (const { userID } of allPeople(platform)) endAllSessions(platform, userID, 'tenant_suspended');
    return;
  }
  const { userID } = requireAccount(platform, account);
  db.run('update users set state = ? where userID = ?', suspended ? 'suspended' : 'active', userID);
  // Restoring brings no session back: they ended with the suspension, and the person signs in
  // again.
  if (suspended) endAllSessions(platform, userID, 'account_banned');
}

/**
 * The account is looked up while the arguments are put together, so an unknown one throws before
 * the update runs.
 */
const setMayPostMoments = (platform: Platform, account: string | undefined, mayPost: boolean) =>
  void platform.db.run(
    'update users set mayPostMoments = ? where userID = ?',
    mayPost ? 1 : 0,
    requireAccount(platform, account).userID,
  );

/** Decides about all deposits and withdrawals of a person that wait. */
function reviewMoney(platform: Platform, account: string | undefined, refusedFor?: string) {
  const { userID } = requireAccount(platform, account);
  // Added rather than joined with ||, so that withdrawals are reviewed even where deposits were
  // found: 2 and 1 give 3. Only a sum of 0 is refused.
  const reviewed = reviewDeposits(platform, userID, refusedFor) + reviewWithdrawals(platform, userID, refusedFor);
  if (reviewed === 0) throw badRequest('Nothing waits for a review');
}

/** What only the staff of a service can bring about. */
export const COMMANDS: Record<string, { usage: string; run: Command }> = {
  suspend: {
    usage: '<account | everybody>',
    run: (platform, [account]) => setSuspended(platform, account, true),
  },
  restore: {
    usage: '<account | everybody>',
    run: (platform, [account]) => setSuspended(platform, account, false),
  },
  'forbid-moments': {
    usage: '<account>',
    run: (platform, [account]) => setMayPostMoments(platform, account, false),
  },
  'allow-moments': {
    usage: '<account>',
    run: (platform, [account]) => setMayPostMoments(platform, account, true),
  },
  'force-password-change': {
    usage: '<account>',
    run: (platform, [account]) => {
      const { userID } = requireAccount(platform, account);
      // Only marks the account; the password itself stays as it is until the person changes it.
      platform.db.run('update users set mustChangePassword = 1 where userID = ?', userID);
      // the app asks for the new password at the next sign-in
      endAllSessions(platform, userID, '');
    },
  },
  'remove-device': {
    usage: '<account> <device ID>',
    run: (platform, [account, deviceID = '']) => {
      const { userID } = requireAccount(platform, account);
      removeDevice(platform, userID, deviceID);
      renewCodes(platform, userID);
    },
  },
  approve: {
    usage: '<account>',
    run: (platform, [account]) => reviewMoney(platform, account),
  },
  reject: {
    usage: '<account> [reason]',
    // Always hands over a string, '' without a reason, whereas approve leaves it undefined. A
    // reason of several words needs quotes in the shell: reject alice no papers passes on just
    // "no".
    run: (platform, [account, reason = '']) => reviewMoney(platform, account, reason),
  },
  'approve-business': {
    usage: '<account>',
    run: (platform, [account]) => void reviews.approve(platform, requireAccount(platform, account).userID),
  },
  'reject-business': {
    usage: '<account> <reason>',
    run: (platform, [account, reason = '']) => {
      if (!reason) throw badRequest('A refusal needs a reason');
      reviews.reject(platform, requireAccount(platform, account).userID, reason);
    },
  },
  'remove-badge': {
    usage: '<account> [reason]',
    run: (platform, [account, reason = '']) =>
      reviews.revoke(platform, requireAccount(platform, account).userID, reason),
  },
  'backup-restored': {
    usage: '(the devices read everything anew)',
    run: ({ im }) => im.startAnew(),
  },
  notice: {
    usage: '<account | everybody> <title> <text>',
    // Title and text are one word each, so both need quotes when they contain spaces: notice alice
    // Hello Come back sends only "Come" as the text.
    run: (platform, [account, title = '', content = '']) => {
      if (!title || !content) throw badRequest('A notice needs a title and a text');
      const readers = account === EVERYBODY ? allPeople(platform) : [requireAccount(platform, account)];
      // The staff type one text, so it stands under both languages.
      const locales = { en: { title, content }, 'zh-CN': { title, content } };
      for (const { userID } of readers) sendNotice(platform, userID, { locales, defaultLocale: 'en' });
    },
  },
};
