/*
 * Runs pairs of a text and a search through containsWords, which folds both sides alike, so an
 * accent may stand on either.
 */
import { expect, test } from 'vitest';
import { containsWords } from './searchFold';

// The lone accent folds to nothing, so foldForSearch gives it back as it is; an empty search would
// match every text.
test.each([
  ['Zoë', 'zoe', true],
  ['Zoe', 'Zoë', true],
  ['Lange Straße', 'strasse', true],
  ['Łódź', 'lodz', true],
  ['it isn’t', "isn't", true],
  ['“so”', '"so"', true],
  ['２３ Uhr', '23', true],
  ['٢٣ ساعة', '23', true],
  ['light\u00adhouse', 'lighthouse', true],
  ['Yes… no', 'yes...', true],
  ['ΟΔΟΣ', 'οδοσ', true],
  ['İstanbul', 'istanbul', true],
  ['가방', '가', true],
  ['각', '가', false],
  ['कि', 'का', false],
  ['ガ', 'カ', false],
  ['anything', '\u0301', false],
  ['❤️', '❤', true],
])('"%s", searched for "%s": %s', (text, words, expected) => {
  expect(containsWords(text, words)).toBe(expected);
});
