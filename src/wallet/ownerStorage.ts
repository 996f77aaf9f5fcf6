import { parseRecord } from '@/base/records';
import { readLocal, writeLocal } from '@/base/storage';

/** Records of one signed-in user that outlive the page; what cannot be read or written counts as empty. */
export const readOwnerRecords = (prefix: string, userID: string): Record<string, unknown> =>
  parseRecord(readLocal(prefix + userID)) ?? {};

export const writeOwnerRecords = (prefix: string, userID: string, records: object): void =>
  void writeLocal(prefix + userID, JSON.stringify(records));
