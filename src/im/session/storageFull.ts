/*
 * Recognises a full disk or an exceeded storage quota by the error's name or text.
 */
import { fieldsOf } from '@/base/records';

export const STORAGE_FULL_TEXT = 'mobile:upgradeStorageFailed';

export function isStorageFull(error: unknown): boolean {
  const { name, message, errMsg } = fieldsOf(error);
  return [name, message, errMsg].some((text) => /disk is full|QuotaExceeded/.test(String(text)));
}
