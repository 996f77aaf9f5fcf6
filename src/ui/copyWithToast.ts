import { t, tMobile } from '@/i18n/i18n';
import { copyText } from './copyText';
import { showToast } from './feedback';

/** What every copy button does. */
export async function copyWithToast(text: string) {
  if (await copyText(text)) showToast(tMobile('copySuccessfully'), 'success');
  else showToast(t('toast.copyFailed'), 'error');
}
