import { tMobile } from '@/i18n/i18n';
import { groupErrorKey } from '@/store/groupErrors';
import { showToast } from '@/ui/feedback';

/** Says in one clear text why something with a group did not work. */
export function showGroupFailure(action: string, error: unknown, fallback?: string): void {
  console.warn(`[groups] ${action} failed`, error);
  showToast(tMobile(groupErrorKey(error, fallback)), 'error');
}
