/*
 * Carries out what the staff decide about an organisation's application. A decision takes the
 * person's newest application in the expected state, moves it on and notifies the owner; approval
 * and removal then rewrite the badge on the users row. All of this runs in one transaction, so
 * when no application is in that state the refusal leaves badge and rows untouched.
 */
import { sendNotice } from '@platform/server/account/notices';
import { badRequest } from '@platform/server/http/refusal';
import { publishPerson } from '@platform/server/people/publicProfile';
import type { Platform } from '@platform/server/platform';
import { forgetEarlier } from './verification';

const STATUS_LINK = 'vrel://settings/verification';

function decide(platform: Platform, userID: string, from: 'pending' | 'approved', to: string, reason: string): string {
  const { db } = platform;
  const row = db.get<{ applicationID: string; orgName: string }>(
    'select applicationID, orgName from verifications where userID = ? and state = ? order by submittedAt desc limit 1',
    userID,
    from,
  );
  if (!row) throw badRequest(from === 'pending' ? 'No application waits' : 'There is no badge');
  db.run(
    'update verifications set state = ?, rejectReason = ?, reviewedAt = ? where applicationID = ?',
    to,
    reason,
    Date.now(),
    row.applicationID,
  );
  const params = reason ? { reason } : undefined;
  sendNotice(platform, userID, { i18nKey: `verification.notify.${to}`, params, link: STATUS_LINK });
  return row.orgName;
}

/**
 * An empty name takes the badge away and sets verifiedAt to 0. The nickname of this moment is
 * stored with it, because the badge speaks for that name only.
 */
function setBadge(platform: Platform, userID: string, orgName: string): void {
  platform.db.run(
    'update users set verifiedOrgName = ?, verifiedAt = ?, verifiedNickname = nickname where userID = ?',
    orgName,
    orgName ? Date.now() : 0,
    userID,
  );
  publishPerson(platform, userID);
}

/** What the staff decide about an organisation; its owner is told. */
export const reviews = {
  approve: (platform: Platform, userID: string) =>
    platform.db.transact(() => {
      // decide runs first, as the argument, so setBadge gets the name from the application and not
      // from the caller.
      setBadge(platform, userID, decide(platform, userID, 'pending', 'approved', ''));
      forgetEarlier(platform, userID);
    }),
  reject: (platform: Platform, userID: string, reason: string) =>
    platform.db.transact(() => decide(platform, userID, 'pending', 'rejected', reason)),
  revoke: (platform: Platform, userID: string, reason: string) =>
    platform.db.transact(() => {
      decide(platform, userID, 'approved', 'revoked', reason);
      setBadge(platform, userID, '');
    }),
};
