import dayjs from 'dayjs';
import 'dayjs/locale/zh-cn';
import { i18n } from './i18n';
import { isChinese } from './localePreference';

const followLanguage = (language: string) => void dayjs.locale(isChinese(language) ? 'zh-cn' : 'en');

/** The date library speaks the app's language from now on. */
export function startDateLocale(): () => void {
  followLanguage(i18n.language);
  i18n.on('languageChanged', followLanguage);
  return () => i18n.off('languageChanged', followLanguage);
}
