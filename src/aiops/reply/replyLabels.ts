import type { TFunction } from 'i18next';
import type { LanguageAbility, LanguageLevel, ReplyLanguage } from './replyConfig';

const keyIn = (keys: Record<string, string>, value: string, otherwise: string) => keys[value] ?? otherwise;

export const genderLabelKey = (gender: string) =>
  keyIn({ female: 'uirAdminAiGenderFemale', male: 'uirAdminAiGenderMale' }, gender, 'uirAdminAiGenderUnset');

const CHARACTER_KEYS = { gentle: 'aiGentle', lively: 'aiLively', cool: 'aiCool', cute: 'aiCute' };
export const characterLabelKey = (character: string) => keyIn(CHARACTER_KEYS, character, 'uirAdminAiUnset');

const STAGE_KEYS = { acquaintance: 'uirAiReplyPersonaStageAcquaintance', close: 'uirAiReplyPersonaStageClose' };
export const relationStageLabelKey = (stage: string) => keyIn(STAGE_KEYS, stage, 'uirAiReplyPersonaStageStranger');

const capitalized = (text: string) => text.charAt(0).toUpperCase() + text.slice(1);

export const replyLanguageLabelKey = (lang: ReplyLanguage) => `uirAiReplyLanguage${capitalized(lang)}`;
export const languageLevelLabelKey = (level: LanguageLevel) => `uirAiReplyLanguageLevel${capitalized(level)}`;
export const languageLevelHintKey = (level: LanguageLevel) => `${languageLevelLabelKey(level)}Hint`;
export const descriptionKeyOf = (key: string) => `${key}Desc`;

export function languageSummaryText(t: TFunction, { native, others, multilingual }: LanguageAbility): string {
  if (multilingual) return t('uirAiReplyLanguageMultilingualSummary');
  const lang = t(replyLanguageLabelKey(native));
  return others.length === 0
    ? t('uirAiReplyLanguageNativeOnlySummary', { lang })
    : t('uirAiReplyLanguageWithOthersSummary', { lang, n: others.length });
}
