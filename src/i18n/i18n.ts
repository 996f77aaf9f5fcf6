import dayjs from 'dayjs';
import 'dayjs/locale/zh-cn';
import i18next, { type InitOptions, type Module } from 'i18next';
import { initReactI18next } from 'react-i18next';
import {
  type AppLocale,
  effectiveLanguage,
  isChinese,
  isLocaleFollowingSystem,
  setDocumentLanguage,
  setLocaleFollowSystem,
  setStoredLocale,
  syncDocumentLanguage,
  systemLocale,
} from './localePreference';
import { loadPack, packLoader } from './packLoader';

export type LocalePreference = 'follow' | AppLocale;

/** The flat texts; their keys hold dots and are found as whole strings. */
export const MOBILE_NS = 'mobile';

export const i18n = i18next.createInstance();

export type TextValues = Record<string, unknown>;

/** A text of the default namespace; `ns` in the values names another one. The key, while there is no text. */
export const t = (key: string, values?: TextValues): string => String(i18n.t(key, { ...values })) || key;
export const tMobile = (key: string, values?: TextValues): string => t(key, { ...values, ns: MOBILE_NS });

function applyLanguage(language: string): void {
  dayjs.locale(isChinese(language) ? 'zh-cn' : 'en');
  syncDocumentLanguage(language);
}

async function followSystem(): Promise<void> {
  const language = systemLocale();
  await loadPack(language);
  if (isLocaleFollowingSystem()) await i18n.changeLanguage(language);
}

/** Completes when the texts are there, and also when they could not be loaded. */
export function initI18n(options: InitOptions, plugins: Module[]): Promise<void> {
  for (const plugin of plugins) i18n.use(plugin);
  i18n.use(initReactI18next);
  const completion = i18n.init({ ...options, interpolation: { escapeValue: false } }).then(
    () => applyLanguage(i18n.language),
    (error: unknown) => console.error('i18n init error', error),
  );
  i18n.on('languageChanged', applyLanguage);
  window.addEventListener('languagechange', () => {
    if (isLocaleFollowingSystem()) followSystem().catch(() => {});
  });
  return completion;
}

let started: Promise<void> | undefined;

/** Starts the texts of the page once; every call gives the same completion. */
export function getI18n(): Promise<void> {
  started ??= initI18n(
    {
      lng: effectiveLanguage(),
      fallbackLng: false,
      load: 'currentOnly',
      ns: ['translation', MOBILE_NS],
      defaultNS: 'translation',
      react: { useSuspense: false },
    },
    [packLoader],
  );
  return started;
}

export const getLocalePreference = (): LocalePreference => (isLocaleFollowingSystem() ? 'follow' : effectiveLanguage());

let lastChoice = 0;

/** Stores the choice and shows it; gives the language now in effect. Rejects when its texts cannot be fetched. */
export async function setLocalePreference(choice: LocalePreference): Promise<AppLocale> {
  lastChoice += 1;
  const own = lastChoice;
  if (choice === getLocalePreference()) return effectiveLanguage();
  const language = choice === 'follow' ? systemLocale() : choice;
  // Without its texts every screen would show their keys, also at the next start.
  await loadPack(language);
  if (own !== lastChoice) return effectiveLanguage();
  setLocaleFollowSystem(choice === 'follow');
  if (choice !== 'follow') setStoredLocale(choice);
  if (i18n.language !== language) await i18n.changeLanguage(language);
  setDocumentLanguage(language);
  return language;
}
