/** The `i18nKey` of the official notice that tells why an account cannot be deleted. */
export const ACCOUNT_DELETION_REJECTED = 'account_deletion_rejected';

/** What stands in the way of a deletion, by the server's code. */
export const DELETION_BLOCKER_KEYS: Readonly<Record<string, string>> = {
  wallet_balance: 'accountDeletion.blocker.walletBalance',
  wallet_pending: 'accountDeletion.blocker.walletPending',
  red_packet_active: 'accountDeletion.blocker.redPacket',
  group_owner: 'accountDeletion.blocker.groupOwnerShort',
  operator_account: 'accountDeletion.blocker.operator',
};

interface DeletionBlockers {
  reason: string;
  codes: string[];
}

export function parseDeletionBlockers(notice: { params?: unknown }): DeletionBlockers {
  const params = typeof notice.params === 'object' && notice.params !== null ? notice.params : {};
  const { reason, codes } = params as { reason?: unknown; codes?: unknown };
  return {
    reason: typeof reason === 'string' ? reason.trim() : '',
    codes: Array.isArray(codes) ? codes.filter((code): code is string => typeof code === 'string') : [],
  };
}
