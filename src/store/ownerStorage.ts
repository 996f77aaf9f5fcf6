import { parseRecord } from '@/base/records';
import { readLocal, writeLocal } from '@/base/storage';

/* What is kept of one user's chats, and goes with them. */
export const PACKET_STATES_PREFIX = 'vrel_packet_status_v1:';
export const TRANSFERS_PREFIX = 'vrel_transfer_truth_v1:';
export const GROUP_NAMES_PREFIX = 'vrel:groupnames:';
export const UNREAD_MARKS_PREFIX = 'vq.unreadMarks.';
export const UNSTORED_TEXTS_PREFIX = 'vrel:unstoredtexts:';
export const BUILT_MEDIA_PREFIX = 'vrel:builtmedia:';
/** Payments without an answer: in a database, and in local storage where there is none. */
export const OPEN_PAYMENTS_DATABASE = 'vrelmoot-open-payments';
export const OPEN_PAYMENTS_KEY = 'vq.openPayments';

/** Records that outlive the page; what cannot be read or written counts as empty. */
export const readOwnerRecords = (prefix: string, userID: string): Record<string, unknown> =>
  parseRecord(readLocal(prefix + userID)) ?? {};

export const writeOwnerRecords = (prefix: string, userID: string, records: object): void =>
  void writeLocal(prefix + userID, JSON.stringify(records));
