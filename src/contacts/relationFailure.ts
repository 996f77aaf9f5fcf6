import { tMobile } from '@/i18n/i18n';
import { groupErrorKey } from '@/store/groupErrors';
import { showToast } from '@/ui/feedback';

interface FailureTexts {
  /** for a failure without a text of its own */
  fallback?: string;
  /** texts that this action words in its own way */
  overrides?: Readonly<Record<number, string>>;
}

/** Says in one clear text why something with a person or a group did not work. */
export function showRelationFailure(action: string, error: unknown, { fallback, overrides }: FailureTexts = {}): void {
  console.warn(`[contacts] ${action} failed`, error);
  showToast(tMobile(groupErrorKey(error, fallback, overrides)), 'error');
}
