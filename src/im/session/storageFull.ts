import { toast } from '@/api/toast';
import { fieldsOf } from '@/base/records';
import { t } from '@/i18n/i18n';

export const STORAGE_FULL_TEXT = 'mobile:upgradeStorageFailed';

const TELL_AGAIN_AFTER_MS = 10 * 60_000;

let toldAt = Number.NEGATIVE_INFINITY;

export function isStorageFull(error: unknown): boolean {
  const { name, message, errMsg } = fieldsOf(error);
  return [name, message, errMsg].some((text) => /disk is full|QuotaExceeded/.test(String(text)));
}

/** The core tries again and again to store what has arrived: the person is told once in a while. */
export function tellWhenStorageIsFull(failure: unknown): void {
  if (!isStorageFull(failure) || Date.now() - toldAt < TELL_AGAIN_AFTER_MS) return;
  toldAt = Date.now();
  toast.error(t(STORAGE_FULL_TEXT));
}
