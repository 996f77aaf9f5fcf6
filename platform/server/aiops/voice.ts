import { type LanguageAbility, PERSONA_TOPICS, type PersonaTopic, type ReplyLanguage } from '@/aiops/reply/replyConfig';
import { ANSWERS, type Character, FIRST_WORDS, MOODS, OPENERS } from './replyPhrases';

/** What decides how somebody talks. */
export interface Voice {
  /** whose voice it is: two of them choose different sentences from the same list */
  identity: string;
  character: string;
  purpose: string;
  language: LanguageAbility;
  catchphrase: string;
  examples: { user: string; ai: string }[];
  /** facts, one a line */
  notes: string;
}

export function languageOf(text: string): ReplyLanguage {
  if (/\p{Script=Hangul}/u.test(text)) return 'ko';
  if (/[\p{Script=Hiragana}\p{Script=Katakana}]/u.test(text)) return 'ja';
  return /\p{Script=Han}/u.test(text) ? 'zh' : 'en';
}

/** A persona answers in the other's language when it speaks it, else in its own. */
function languageFor({ native, others, multilingual }: LanguageAbility, heard: string): ReplyLanguage {
  const theirs = languageOf(heard);
  return heard && (multilingual || others.some(({ lang }) => lang === theirs)) ? theirs : native;
}

const characterOf = (character: string): Character =>
  character === 'lively' || character === 'cool' || character === 'cute' ? character : 'gentle';

function topicOf(purpose: string, heard: string): PersonaTopic {
  const chosen = PERSONA_TOPICS.find((topic) => topic === purpose);
  return chosen ?? MOODS.find(([, words]) => words.test(heard))?.[0] ?? 'casual';
}

function numberOf(text: string): number {
  let value = 7;
  for (const char of text) value = (value * 31 + (char.codePointAt(0) ?? 0)) % 1_000_003;
  return value;
}

const pick = (list: readonly string[], index: number): string => list[index % list.length] ?? '';

/** Words of some length, and pairs of characters where words are not set apart. */
function termsOf(text: string): Set<string> {
  const words = text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];
  return new Set(
    words.flatMap((word) =>
      languageOf(word) === 'en'
        ? word.length > 3
          ? [word]
          : []
        : Array.from(word).map((char, index, chars) => char + (chars[index + 1] ?? '')),
    ),
  );
}

function sharedTerms(a: string, b: string): number {
  const terms = termsOf(b);
  return [...termsOf(a)].filter((term) => terms.has(term)).length;
}

/** What the persona was taught to say to this, or the fact that was asked for. */
function taughtAnswer({ examples, notes }: Voice, heard: string): string | undefined {
  const example = examples.find(({ user, ai }) => {
    const terms = termsOf(user).size;
    return ai.trim() !== '' && terms > 0 && sharedTerms(user, heard) >= terms * 0.7;
  });
  if (example) return example.ai.trim();
  if (!/[?？]|吗|呢/.test(heard)) return undefined;
  const facts = notes.split('\n').map((fact) => ({ fact: fact.trim(), shared: sharedTerms(fact, heard) }));
  const [best] = facts.filter(({ shared }) => shared > 0).sort((a, b) => b.shared - a.shared);
  return best?.fact;
}

/** Scripts without spaces between words need none between sentences. */
function join(language: ReplyLanguage, parts: string[]): string {
  const space = language === 'zh' || language === 'ja' ? '' : ' ';
  return parts.filter(Boolean).join(space);
}

const asSentence = (language: ReplyLanguage, text: string): string => {
  if (!text || /[.!?。！？…~～]$/.test(text)) return text;
  return text + (language === 'zh' || language === 'ja' ? '。' : '.');
};

/** One answer to one message. `turn` counts the answers that this person has had. */
export function answerOf(voice: Voice, heard: string, turn: number): string {
  const taught = taughtAnswer(voice, heard);
  if (taught) return taught;
  const language = languageFor(voice.language, heard);
  const start = numberOf(voice.identity) + turn;
  const opener = pick(OPENERS[language][characterOf(voice.character)], start);
  const words = pick(ANSWERS[language][topicOf(voice.purpose, heard)], start);
  const catchphrase = turn % 2 === 0 ? asSentence(language, voice.catchphrase.trim()) : '';
  return join(language, [opener, words, catchphrase]);
}

/** The beginning of a conversation with somebody who has been silent. */
export function firstWordsOf(voice: Voice, turn: number): string {
  const language = voice.language.native;
  const start = numberOf(voice.identity) + turn;
  return join(language, [
    pick(FIRST_WORDS[language][characterOf(voice.character)], start),
    asSentence(language, voice.catchphrase.trim()),
  ]);
}
