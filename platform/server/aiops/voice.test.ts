/*
 * Listens to a voice over sixty turns and counts how often a trait can be heard, instead of fixing
 * whole sentences. This works because answers hold no chance: the same voice, message, turn and
 * list of said answers give the same text. The helpers lay one change over a neutral base voice,
 * so a difference in the counts comes from that change alone.
 */
import { expect, test } from 'vitest';
import { answerOf, type Voice } from './voice';

/**
 * The traits sit in the middle and style and flaws are empty, which leaves room for a change in
 * both directions. The plain "Hello" of the helpers must match none of the knowledge below, since
 * a known answer is returned before any sentence is drawn.
 */
const voice: Voice = {
  identity: 'Wren',
  character: 'gentle',
  purpose: 'casual',
  language: { native: 'en', others: [], multilingual: false },
  traits: { warmth: 3, humor: 3, directness: 3, energy: 3 },
  stage: 'acquaintance',
  style: '',
  flaws: '',
  catchphrase: '',
  examples: [{ user: 'I cannot sleep', ai: 'Then let us not try for a moment.' }],
  about: { age: 'I am 29.', work: 'A night nurse.' },
  notes: 'The shop opens at nine\nParking is behind the house',
  boundary: 'Knows a lot about tea, gives no medical advice',
};

/** Enough answers for everything that this voice can say. */
const TURNS = Array.from({ length: 60 }, (_, turn) => turn);
const answersOf = (change: Partial<Voice>, heard = 'Hello') =>
  TURNS.map((turn) => answerOf({ ...voice, ...change }, heard, turn));
/**
 * Counts answers, not matches within them. The patterns must have no g flag, or `test` would start
 * the next answer where the last match ended.
 */
const countOf = (words: RegExp, change: Partial<Voice>, heard?: string) =>
  answersOf(change, heard).filter((answer) => words.test(answer)).length;
/**
 * The spread in `answersOf` replaces `traits` as a whole, so the other three are carried over
 * here.
 */
const traits = (change: Partial<Voice['traits']>) => ({ traits: { ...voice.traits, ...change } });
const inChinese = { language: { ...voice.language, native: 'zh' } } satisfies Partial<Voice>;

// The last change of each row must make the pattern more frequent than the one before it.
// Directness therefore runs from 5 to 1: hedges have the weight 5 minus directness, so 0 against
// 4. For talkativeness, energy 1 draws 15 asides in sixty turns and energy 5 draws 120, before
// repeats within an answer are dropped.
test.each([
  ['warmth', /good to hear from you/, traits({ warmth: 1 }), traits({ warmth: 5 })],
  ['humor', /My cat disagrees/, traits({ humor: 1 }), traits({ humor: 5 })],
  ['directness', /Just a thought/, traits({ directness: 5 }), traits({ directness: 1 })],
  ['talkativeness', /([.?!].*){4}/, traits({ energy: 1 }), traits({ energy: 5 })],
  ['short sentences', /([.?!].*){3}/, { style: 'Short and calm' }, { style: 'Long and detailed' }],
  ['emojis', /\p{Extended_Pictographic}/u, { style: 'Uses no emojis' }, { style: 'Many emojis' }],
  ['exclamation marks', /!/, { style: 'No exclamation marks', character: 'lively' }, { style: 'Cheerful' }],
  ['short forms', /I'm/, { style: 'Formal' }, {}],
  ['formality in Chinese', /您/, { ...inChinese, stage: 'close' }, { ...inChinese, stage: 'stranger' }],
  ['relationship', /my dear/, { stage: 'stranger' }, { stage: 'close' }],
  ['flaws', /that took me a while/, { flaws: 'Worries too early' }, { flaws: 'Forgets to answer' }],
  ['typos', /Thnak/, {}, { flaws: 'Makes typos' }],
  ['character', /Noted/, {}, { character: 'cool' }],
  ['purpose', /ten minutes/, {}, { purpose: 'motivate' }],
  ['catchphrase', /The bees agree\./, {}, { catchphrase: 'The bees agree' }],
] satisfies [string, RegExp, Partial<Voice>, Partial<Voice>][])('%s can be heard', (_, words, less, more) => {
  // Strictly greater also fails at zero against zero, for instance when the phrase has gone from
  // the lists.
  expect(countOf(words, more)).toBeGreaterThan(countOf(words, less));
});

test('one step of a slider is enough', () => {
  for (const trait of ['warmth', 'humor', 'directness', 'energy'] as const) {
    const steps = [1, 2, 3, 4, 5].map((level) => answersOf(traits({ [trait]: level })).join('\n'));
    expect(new Set(steps).size, trait).toBe(steps.length);
  }
});

test.each([
  ['I really cannot sleep', 'Then let us not try for a moment.'],
  ['How old are you?', 'I am 29.'],
  ['What do you do?', 'A night nurse.'],
  ['Where can I find parking?', 'Parking is behind the house'],
  ['Can I have some medical advice?', 'I had better say nothing about that, I would only guess.'],
])('what the operator wrote down answers "%s"', (heard, answer) => {
  // The turn has no influence here, and no opener or aside is added to a known answer.
  expect(answerOf(voice, heard, 1)).toBe(answer);
});

test('two of them never say the same to somebody', () => {
  const said = answersOf({}).slice(0, 6);
  // At turn 0 the first six of the twelve candidates are exactly those already said, so the answer
  // has to come from a later one.
  for (const turn of TURNS) expect(said).not.toContain(answerOf(voice, 'Hello', turn, said));
});

test('speaks the language of the other person only when it can, and as well as it can', () => {
  const han = /\p{Script=Han}/u;
  // `multilingual` stays false in the base voice; true would count as fluent and hide the level
  // given here.
  const knows = (level: 'fluent' | 'few') => ({
    language: { ...voice.language, others: [{ lang: 'zh' as const, level }] },
  });
  expect(countOf(han, {}, '你好')).toBe(0);
  expect(countOf(han, knows('few'), '你好')).toBe(TURNS.length);
  expect(countOf(han, { language: { ...voice.language, multilingual: true } }, '你好')).toBe(TURNS.length);
  const lengthOf = (level: 'fluent' | 'few') => answersOf(knows(level), '你好').join('').length;
  // With "few" the answer ends after the opener, while "fluent" goes on with the sentence for the
  // purpose and the asides.
  expect(lengthOf('few')).toBeLessThan(lengthOf('fluent') / 2);
});
