import { fieldsOf, isRecord } from '@/base/records';
import {
  LANGUAGE_LEVELS,
  type LanguageAbility,
  type LanguageLevel,
  REPLY_LANGUAGES,
  type ReplyLanguage,
} from './replyConfig';

const languageIn = (value: unknown): ReplyLanguage | undefined => REPLY_LANGUAGES.find((known) => known === value);

/** Older configurations have one language, or "auto", in place of the ability. */
export function normalizeLanguageAbility(value: unknown, legacy?: unknown): LanguageAbility {
  if (!isRecord(value)) {
    const language = languageIn(legacy);
    return { native: language ?? 'zh', others: [], multilingual: language === undefined };
  }
  const native = languageIn(value.native) ?? 'zh';
  const others: LanguageAbility['others'] = [];
  for (const entry of Array.isArray(value.others) ? value.others : []) {
    const { lang, level } = fieldsOf(entry);
    const language = languageIn(lang);
    if (!language || language === native || others.some((other) => other.lang === language)) continue;
    others.push({ lang: language, level: LANGUAGE_LEVELS.find((known) => known === level) ?? 'basic' });
  }
  return { native, others, multilingual: value.multilingual === true };
}

export const wireLanguage = ({ native, multilingual }: LanguageAbility): string => (multilingual ? 'auto' : native);

export const sameLanguageAbility = (a: LanguageAbility, b: LanguageAbility): boolean =>
  a.native === b.native &&
  a.multilingual === b.multilingual &&
  a.others.length === b.others.length &&
  a.others.every(({ lang, level }, index) => b.others[index]?.lang === lang && b.others[index]?.level === level);

export const addableLanguages = ({ native, others }: LanguageAbility): ReplyLanguage[] =>
  REPLY_LANGUAGES.filter((lang) => lang !== native && !others.some((other) => other.lang === lang));

export const setNativeLanguage = (ability: LanguageAbility, native: ReplyLanguage): LanguageAbility => ({
  ...ability,
  native,
  others: ability.others.filter(({ lang }) => lang !== native),
});

export const addOtherLanguage = (ability: LanguageAbility, lang: ReplyLanguage): LanguageAbility =>
  addableLanguages(ability).includes(lang)
    ? { ...ability, others: [...ability.others, { lang, level: 'basic' }] }
    : ability;

export const setOtherLanguageLevel = (
  ability: LanguageAbility,
  index: number,
  level: LanguageLevel,
): LanguageAbility => ({
  ...ability,
  others: ability.others.map((other, place) => (place === index ? { ...other, level } : other)),
});

export const removeOtherLanguage = (ability: LanguageAbility, index: number): LanguageAbility => ({
  ...ability,
  others: ability.others.filter((_, place) => place !== index),
});
