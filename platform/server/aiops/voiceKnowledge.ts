import type { ExamplePair, ReplyLanguage } from '@/aiops/reply/replyConfig';
import { ABOUT_QUESTIONS, type About, BEYOND, NEGATION } from './voicePhrases';

/** What somebody can answer from what the operator has written down. */
export interface Knowledge {
  examples: ExamplePair[];
  /** what it tells about itself when it is asked */
  about: Partial<Record<About, string>>;
  /** facts, one a line */
  notes: string;
  /** what it must not go beyond */
  boundary: string;
}

export function languageOf(text: string): ReplyLanguage {
  if (/\p{Script=Hangul}/u.test(text)) return 'ko';
  if (/[\p{Script=Hiragana}\p{Script=Katakana}]/u.test(text)) return 'ja';
  return /\p{Script=Han}/u.test(text) ? 'zh' : 'en';
}

const COMMON_WORDS = /^(about|does|from|have|people|that|they|this|what|when|where|will|with|your)$/;

/** Words of some length, and pairs of characters where words are not set apart. */
function termsOf(text: string): Set<string> {
  const words = text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];
  return new Set(
    words.flatMap((word) => {
      if (languageOf(word) === 'en') return word.length > 3 && !COMMON_WORDS.test(word) ? [word] : [];
      const chars = Array.from(word);
      return chars.slice(1).map((char, index) => `${chars[index]}${char}`);
    }),
  );
}

const countShared = (text: string, terms: ReadonlySet<string>): number =>
  [...termsOf(text)].filter((term) => terms.has(term)).length;

export const clausesOf = (text: string): string[] => text.split(/[.,;!?\n。，、；！？]|\b(?:and|but)\b/);

/** What was taught, told, noted or ruled out; undefined for everything else that people write. */
export function knownAnswer({ examples, about, notes, boundary }: Knowledge, heard: string): string | undefined {
  const heardTerms = termsOf(heard);
  const example = examples.find(({ user, ai }) => {
    const terms = termsOf(user).size;
    return ai.trim() !== '' && terms > 0 && countShared(user, heardTerms) >= terms * 0.7;
  });
  if (example) return example.ai.trim();
  const asked = (Object.keys(ABOUT_QUESTIONS) as About[]).find(
    (topic) => about[topic]?.trim() && ABOUT_QUESTIONS[topic].test(heard),
  );
  if (asked) return about[asked]?.trim();
  if (!/[?？]|吗|呢/.test(heard)) return undefined;
  const facts = notes.split('\n').map((fact) => ({ fact: fact.trim(), shared: countShared(fact, heardTerms) }));
  const [best] = facts.filter(({ shared }) => shared > 0).sort((a, b) => b.shared - a.shared);
  if (best) return best.fact;
  const isBeyond = clausesOf(boundary).some((clause) => NEGATION.test(clause) && countShared(clause, heardTerms) > 0);
  return isBeyond ? BEYOND[languageOf(heard)] : undefined;
}
