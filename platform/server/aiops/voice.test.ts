import { expect, test } from 'vitest';
import { answerOf, type Voice } from './voice';

const voice: Voice = {
  identity: 'Wren',
  character: 'gentle',
  purpose: 'comfort',
  language: { native: 'en', others: [], multilingual: false },
  catchphrase: 'One thing at a time',
  examples: [{ user: 'I cannot sleep', ai: 'Then let us not try for a moment.' }],
  notes: 'The shop opens at nine\nParking is behind the house',
};

test.each([
  ['another character', { character: 'cool' }],
  ['another purpose', { purpose: 'motivate' }],
  ['another catchphrase', { catchphrase: 'The bees agree' }],
  ['another language', { language: { ...voice.language, native: 'zh' } }],
] satisfies [string, Partial<Voice>][])('%s answers in other words', (_, change) => {
  expect(answerOf({ ...voice, ...change }, 'Hello', 0)).not.toBe(answerOf(voice, 'Hello', 0));
});

test('answers do not repeat themselves, and follow what was taught and noted', () => {
  const answers = [0, 1, 2, 3, 4, 5].map((turn) => answerOf(voice, 'Hello', turn));
  expect(new Set(answers).size).toBe(answers.length);
  expect(answerOf(voice, 'I really cannot sleep', 1)).toContain('Then let us not try');
  expect(answerOf(voice, 'Where can I find parking?', 1)).toContain('behind the house');
});

test('speaks the language of the other person only when it can', () => {
  const han = /\p{Script=Han}/u;
  expect(answerOf(voice, '你好', 1)).not.toMatch(han);
  const others = [{ lang: 'zh', level: 'few' }] satisfies Voice['language']['others'];
  expect(answerOf({ ...voice, language: { ...voice.language, others } }, '你好', 1)).toMatch(han);
  expect(answerOf({ ...voice, language: { ...voice.language, multilingual: true } }, '你好', 1)).toMatch(han);
});
