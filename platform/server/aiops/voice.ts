import {
  type LanguageAbility,
  type LanguageLevel,
  PERSONA_TOPICS,
  type PersonaTopic,
  type PersonaTraits,
  type ReplyLanguage,
} from '@/aiops/reply/replyConfig';
import { ANSWERS, type Character, FIRST_WORDS, MOODS, OPENERS } from './replyPhrases';
import { type Knowledge, knownAnswer, languageOf } from './voiceKnowledge';
import { inManner, isSpaced, mannersOf } from './voiceManners';
import { FLAWS, TOUCHES } from './voicePhrases';

/** What decides how somebody talks. */
export interface Voice extends Knowledge {
  /** whose voice it is: two of them choose different sentences from the same list */
  identity: string;
  character: string;
  purpose: string;
  language: LanguageAbility;
  traits: PersonaTraits;
  /** "stranger", "acquaintance" or "close" */
  stage: string;
  /** the way of talking and the flaws, in the operator's words */
  style: string;
  flaws: string;
  catchphrase: string;
}

/** A persona answers in the other's language when it speaks it, else in its own. */
function languageFor({ native, others, multilingual }: LanguageAbility, heard: string): [ReplyLanguage, LanguageLevel] {
  const theirs = languageOf(heard);
  const level = multilingual ? 'fluent' : others.find(({ lang }) => lang === theirs)?.level;
  return heard && level ? [theirs, level] : [native, 'fluent'];
}

const characterOf = (character: string): Character =>
  character === 'lively' || character === 'cool' || character === 'cute' ? character : 'gentle';

const moodOf = (heard: string): PersonaTopic => MOODS.find(([, words]) => words.test(heard))?.[0] ?? 'casual';

function numberOf(text: string): number {
  let value = 7;
  for (const char of text) value = (value * 31 + (char.codePointAt(0) ?? 0)) % 1_000_003;
  return value;
}

/** How many answers are thought of to find one that was not said yet. */
const CHOICES = 12;

/** What is said besides the answer itself, by how talkative somebody is. */
const ASIDES_A_TURN = [0.25, 0.5, 1, 1.5, 2];

/** A prime above the length of every list: its multiples reach each entry before one comes again. */
const STRIDE = 101;

const pick = (list: readonly string[], index: number): string => list[index % list.length] ?? '';

/** The more weight some lines have, the more often one of them is picked. */
const weighted = (...kinds: [weight: number, lines: readonly string[]][]): string[] =>
  kinds.flatMap(([weight, lines]) => Array.from({ length: lines.length && weight }, (_, index) => pick(lines, index)));

/** Scripts without spaces between words need none between sentences. The catchphrase stays as the operator wrote it. */
function compose(voice: Voice, language: ReplyLanguage, parts: string[], catchphrase: boolean): string {
  const [space, stop] = isSpaced(language) ? [' ', '.'] : ['', '。'];
  const manners = {
    ...(voice.stage === 'stranger' && { formal: true }),
    ...mannersOf(`${voice.style}\n${voice.flaws}`),
  };
  const own = catchphrase ? voice.catchphrase.trim() : '';
  return [
    inManner(language, parts.filter(Boolean).join(space), manners),
    own && !/[.!?。！？…~～]$/.test(own) ? own + stop : own,
  ]
    .filter(Boolean)
    .join(space);
}

/** One of the many answers that the settings allow. */
function drawAnswer(voice: Voice, heard: string, turn: number): string {
  const { warmth, humor, directness, energy } = voice.traits;
  const [language, level] = languageFor(voice.language, heard);
  const touches = TOUCHES[language];
  const topic = PERSONA_TOPICS.find((known) => known === voice.purpose) ?? moodOf(heard);
  const place = numberOf(voice.identity) + turn * STRIDE;
  const greetings = OPENERS[language][characterOf(voice.character)];
  if (level === 'few') return compose(voice, language, [pick(greetings, place)], false);

  const opener = pick(
    weighted(
      [4, greetings],
      [2, voice.stage === 'stranger' || voice.stage === 'close' ? touches[voice.stage] : []],
      [5 - directness, touches.indirect],
      [directness - 1, ['']],
    ),
    place,
  );
  const words = pick(ANSWERS[language][topic], place);
  const { brief, questions } = mannersOf(voice.style);
  const flaws = FLAWS.filter(([flaw]) => flaw.test(voice.flaws)).map(([, said]) => said[language]);
  const asides = weighted(
    [warmth - 1, touches.warmth],
    // whoever is sad wants no jokes
    [moodOf(heard) === 'comfort' ? 0 : humor - 1, touches.humor],
    // the last one is for flaws that are not listed
    [2, flaws.slice(0, Math.max(1, flaws.length - 1))],
    [questions && !/[?？]$/.test(words) ? 4 : 0, touches.question],
  );
  const rate = (ASIDES_A_TURN[energy - 1] ?? 1) * (brief ? 0.5 : 1) + (brief === false ? 0.5 : 0);
  const count = level === 'basic' ? 0 : Math.floor(rate * (turn + 1)) - Math.floor(rate * turn);
  const said = Array.from({ length: count }, (_, index) => pick(asides, place + index * STRIDE));
  return compose(voice, language, [opener, words, ...new Set(said)], turn % 2 === 0);
}

/**
 * One answer to one message. `turn` counts the answers that this person has had from this voice, `said` holds what they
 * have heard lately, also from others: no two of them say the same.
 */
export function answerOf(voice: Voice, heard: string, turn: number, said: readonly string[] = []): string {
  const known = knownAnswer(voice, heard);
  if (known) return known;
  const next = Array.from({ length: CHOICES }, (_, index) => drawAnswer(voice, heard, turn + index));
  return next.find((answer) => !said.includes(answer)) ?? drawAnswer(voice, heard, turn);
}

/** The beginning of a conversation with somebody who has been silent; `heard` is what they wrote last. */
export function firstWordsOf(voice: Voice, heard: string, turn: number): string {
  const [language] = languageFor(voice.language, heard);
  const greeting = pick(FIRST_WORDS[language][characterOf(voice.character)], numberOf(voice.identity) + turn);
  return compose(voice, language, [greeting], true);
}
