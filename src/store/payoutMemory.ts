/*
 * Keeps one withdrawal account in local storage together with the user it belongs to, so
 * recallPayoutAccount() gives it back to that user alone.
 */
import { readLocal, writeLocal } from '@/base/storage';
import { selfUserID } from './useUserStore';

const PAYOUT_KEY = 'vq.lastPayout';

interface StoredPayout {
  userID: string;
  accountID: string;
}

/** The address of the signed-in user's last withdrawal, '' when there is none. */
export function recallPayoutAccount(): string {
  try {
    const stored = JSON.parse(readLocal(PAYOUT_KEY) ?? 'null') as Partial<StoredPayout> | null;
    // An empty stored userID is refused first, so it can't match an empty selfUserID().
    const isOwn = Boolean(stored?.userID) && stored?.userID === selfUserID();
    return isOwn && typeof stored?.accountID === 'string' ? stored.accountID : '';
  } catch {
    return '';
  }
}

export function rememberPayoutAccount(accountID: string): void {
  const userID = selfUserID();
  if (userID) writeLocal(PAYOUT_KEY, JSON.stringify({ userID, accountID } satisfies StoredPayout));
}
