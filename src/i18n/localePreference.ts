import { onLocalChange, readLocal, removeLocal, writeLocal } from '@/base/storage';

export type AppLocale = 'zh-CN' | 'en-US';

/** The page's first scripts read the same keys. */
const LOCALE_KEY = 'IM_LOCALE';
const FOLLOW_KEY = 'IM_LOCALE_FOLLOW_SYSTEM';

/** Keys of the `mobile` texts that name a choice. */
export const LOCALE_LABEL_KEYS = {
  follow: 'followSystem',
  'zh-CN': 'chinese',
  'en-US': 'english',
} as const;

export const isChinese = (language: string | undefined) => /^zh/i.test(language ?? '');
const toAppLocale = (chinese: boolean): AppLocale => (chinese ? 'zh-CN' : 'en-US');

/** The system counts as Chinese when any of its preferred languages is. */
export function systemLocale(): AppLocale {
  const { languages = [], language = '' } = globalThis.navigator ?? {};
  return toAppLocale((languages.length > 0 ? languages : [language]).some(isChinese));
}

export const isLocaleFollowingSystem = () => readLocal(FOLLOW_KEY) !== '0' || !readLocal(LOCALE_KEY);

export function setLocaleFollowSystem(follow: boolean): void {
  if (follow) removeLocal(FOLLOW_KEY);
  else writeLocal(FOLLOW_KEY, '0');
}

/** The chosen language, else the system's. */
const getStoredLocale = (): string =>
  isLocaleFollowingSystem() ? systemLocale() : (readLocal(LOCALE_KEY) ?? systemLocale());

export const setStoredLocale = (locale: string) => void writeLocal(LOCALE_KEY, locale);

export const effectiveLanguage = (): AppLocale => toAppLocale(isChinese(getStoredLocale()));

/** Runs whenever another language may have been chosen, here or in another tab. */
export function onLocaleChoice(run: () => void): void {
  onLocalChange(() => FOLLOW_KEY, run);
  onLocalChange(() => LOCALE_KEY, run);
}

/** Sets the language attribute of the page for any language text. */
export function syncDocumentLanguage(language: string | undefined): void {
  document.documentElement.lang = isChinese(language) ? 'zh-CN' : 'en';
}

export const setDocumentLanguage = (language: AppLocale = effectiveLanguage()) => syncDocumentLanguage(language);
