import { t, tMobile } from '@/i18n/i18n';
import { copyText } from './copyText';
import { showToast } from './feedback';

/** What every copy button does; the key is that of a mobile text. */
export async function copyWithToast(text: string, copiedKey = 'copySuccessfully'): Promise<void> {
  if (await copyText(text)) showToast(tMobile(copiedKey), 'success');
  else showToast(t('toast.copyFailed'), 'error');
}
