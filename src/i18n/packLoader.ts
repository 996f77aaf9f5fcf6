import type { BackendModule } from 'i18next';
import { importWithRecovery } from '@/diagnostics/staleChunk';
import { isChinese } from './localePreference';

/** Rejects when the texts cannot be fetched. */
export const loadPack = (language: string) =>
  isChinese(language)
    ? importWithRecovery(() => import('@/res/lang/pack.zh'))
    : importWithRecovery(() => import('@/res/lang/pack.en'));

/** What the sign-in screens say: a small part of the pack. */
export const loadSignInPack = (language: string) =>
  isChinese(language)
    ? importWithRecovery(() => import('virtual:sign-in-texts/zh'))
    : importWithRecovery(() => import('virtual:sign-in-texts/en'));

/** Loads the texts of a language when they are first needed. */
export const packLoader: BackendModule = {
  type: 'backend',
  init: () => {},
  read(language, namespace, callback) {
    loadPack(language).then(
      (pack) => {
        if (namespace === 'mobile') callback(null, pack.mobile);
        else callback(null, namespace === 'translation' ? pack.translation : {});
      },
      (reason: unknown) => callback(reason instanceof Error ? reason : new Error(String(reason)), true),
    );
  },
};
