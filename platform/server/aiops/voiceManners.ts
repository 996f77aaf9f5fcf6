/*
 * Reads manners out of a free description and rewrites a finished sentence to suit them. mannersOf
 * gives true, false or nothing for a manner, and inManner treats a missing one differently from
 * false. Its replacements run one after another on the same string, so their order counts.
 */
import type { ReplyLanguage } from '@/aiops/reply/replyConfig';
import { clausesOf } from './voiceKnowledge';
import { EMOJIS, MANNERS, type Manner, NEGATION } from './voicePhrases';

/** true for a manner, false for its opposite */
type Manners = Partial<Record<Manner, boolean>>;

/** What a description of somebody's way of talking says about it. */
export const mannersOf = (description: string): Manners =>
  Object.fromEntries(
    clausesOf(description).flatMap((clause) =>
      MANNERS.flatMap(([manner, words, opposite]) => {
        const isNamed = words.test(clause);
        // A negation turns the finding round: "not formal" gives true !== true, so false, and "not
        // casual" gives false !== true, so true. When two clauses name the same manner, the later
        // one wins.
        return isNamed || opposite?.test(clause) ? [[manner, isNamed !== NEGATION.test(clause)]] : [];
      }),
    ),
  );

export const isSpaced = (language: ReplyLanguage) => language === 'en' || language === 'ko';

const SHORT_FORMS: readonly (readonly [RegExp, string])[] = [
  [/\bI am\b(?= \w)/g, "I'm"],
  [/\b(it|that|what|who) is\b(?= \w)/gi, "$1's"],
  [/\b(you|they|we) are\b(?= \w)/gi, "$1're"],
  [/\b(I|you|we) will\b(?= \w)/gi, "$1'll"],
  [/\b(do|does|did|have|would|could) not\b/gi, "$1n't"],
];

/** The same sentences as somebody with these manners writes them. */
export function inManner(language: ReplyLanguage, text: string, { formal, lively, typos, emoji }: Manners): string {
  let words = text;
  if (language === 'en' && !formal) for (const [full, short] of SHORT_FORMS) words = words.replace(full, short);
  if (language === 'zh' && formal) words = words.replace(/你(?!们)/g, '您');
  if (lively) words = words.replace(/\.$/, '!').replace(/。$/, '！');
  if (lively === false) words = words.replaceAll('!', '.').replaceAll('！', '。');
  // Comes after the calming step, so "Great!" that is neither lively nor formal becomes "Great."
  // and then "Great".
  if (formal === false) words = words.replace(/[.。]$/, '');
  // Swaps the third and fourth letters of the first run of five or more, as in "thank" to "thnak".
  if (typos && isSpaced(language)) words = words.replace(/(\p{L}{2})(\p{L})(\p{L})(?=\p{L})/u, '$1$3$2');
  if (typos && !isSpaced(language)) words = words.replace(/(\p{L})(?=\P{L}*$)/u, '$1$1');
  return emoji ? `${words}${isSpaced(language) ? ' ' : ''}${EMOJIS[text.length % EMOJIS.length]}` : words;
}
