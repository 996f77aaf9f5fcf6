import i18next, { type InitOptions, type Module } from 'i18next';
import { initReactI18next } from 'react-i18next';
import {
  type AppLocale,
  effectiveLanguage,
  isLocaleFollowingSystem,
  onLocaleChoice,
  setDocumentLanguage,
  setLocaleFollowSystem,
  setStoredLocale,
  syncDocumentLanguage,
  systemLocale,
} from './localePreference';
import { loadPack, loadSignInPack, packLoader } from './packLoader';

export type LocalePreference = 'follow' | AppLocale;

/** The flat texts; their keys hold dots and are found as whole strings. */
export const MOBILE_NS = 'mobile';

export const i18n = i18next.createInstance();

export type TextValues = Record<string, unknown>;

/** A text of the default namespace; `ns` in the values names another one. The key, while there is no text. */
export const t = (key: string, values?: TextValues): string => String(i18n.t(key, { ...values })) || key;
export const tMobile = (key: string, values?: TextValues): string => t(key, { ...values, ns: MOBILE_NS });

/** Shows the language that another tab or the system has chosen. */
async function followChoice(): Promise<void> {
  const language = effectiveLanguage();
  await loadPack(language);
  if (language === effectiveLanguage() && language !== i18n.language) await i18n.changeLanguage(language);
}

/** Completes when the texts are there, and also when they could not be loaded. */
export function initI18n(options: InitOptions, plugins: Module[]): Promise<void> {
  for (const plugin of plugins) i18n.use(plugin);
  i18n.use(initReactI18next);
  const completion = i18n.init({ ...options, interpolation: { escapeValue: false } }).then(
    () => syncDocumentLanguage(i18n.language),
    (error: unknown) => console.error('i18n init error', error),
  );
  i18n.on('languageChanged', syncDocumentLanguage);
  const follow = () => void followChoice().catch(() => {});
  window.addEventListener('languagechange', follow);
  onLocaleChoice(follow);
  return completion;
}

/** The language of which only the texts of the sign-in screens are here. */
let partialLanguage: string | undefined;

async function startTexts(onlySignIn: boolean): Promise<void> {
  const lng = effectiveLanguage();
  // without the small pack the loader brings the whole one
  const signInPack = onlySignIn ? await loadSignInPack(lng).catch(() => undefined) : undefined;
  if (signInPack) partialLanguage = lng;
  await initI18n(
    {
      lng,
      fallbackLng: false,
      load: 'currentOnly',
      ns: ['translation', MOBILE_NS],
      defaultNS: 'translation',
      // what is on the screen follows when the rest of the texts comes
      react: { useSuspense: false, bindI18nStore: 'added' },
      ...(signInPack && { resources: { [lng]: { ...signInPack } }, partialBundledLanguages: true }),
    },
    [packLoader],
  );
}

let started: Promise<void> | undefined;

/** Starts the texts of the page once; every call gives the same completion. */
export function getI18n({ onlySignIn = false } = {}): Promise<void> {
  started ??= startTexts(onlySignIn);
  return started;
}

/** Brings the texts of everything behind the sign-in. Rejects when they cannot be fetched. */
export async function completeTexts(): Promise<void> {
  await getI18n();
  const language = partialLanguage;
  if (!language) return;
  const pack = await loadPack(language);
  if (language !== partialLanguage) return;
  partialLanguage = undefined;
  for (const namespace of ['translation', MOBILE_NS] as const) {
    i18n.addResourceBundle(language, namespace, pack[namespace], true, true);
  }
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
