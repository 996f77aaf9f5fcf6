import { plainTyped } from './typed';

/** Signs that keyboards write in several ways; Unicode itself knows most others as equal. */
const QUOTES = /[‘’‚‛′´`ʼ＇]/g;
const DOUBLE_QUOTES = /[“”„‟″«»]/g;
const DASHES = /[‐‑‒–—―−]/g;
/** Accents over letters. Other marks, as of Hindi, make another letter. */
const ACCENTS = /[\u0300-\u036f\ufe0e\ufe0f]/g;

/** Letters that Unicode does not take apart, as keyboards without them write them. */
const OTHER_LETTERS: Record<string, string> = { ß: 'ss', æ: 'ae', œ: 'oe', ø: 'o', ł: 'l', đ: 'd', ı: 'i' };

/** Most texts: lower case is all that they need. */
const ONLY_ASCII = /^[\0-\x7f]*$/;

/**
 * A text as the search compares it: without upper case and accents, and with one form of what keyboards write
 * differently, as "isn't" and "isn’t", "Zoe" and "Zoë", "strasse" and "Straße", "23" and "２３".
 */
export function foldForSearch(text: string): string {
  if (ONLY_ASCII.test(text)) return text.toLowerCase().replaceAll('`', "'");
  const plain = plainTyped(text.replace(QUOTES, "'").replace(DOUBLE_QUOTES, '"').replace(DASHES, '-'));
  const folded = plain
    .normalize('NFKD')
    .toLowerCase()
    .replace(ACCENTS, '')
    .replaceAll('ς', 'σ')
    .normalize('NFC')
    .replace(/[ßæœøłđı]/g, (letter) => OTHER_LETTERS[letter] ?? letter);
  // a single accent: it must not be found everywhere
  return folded || text;
}

/** Whether a person who looks for these words means this text. */
export const containsWords = (text: string, words: string): boolean =>
  foldForSearch(text).includes(foldForSearch(words));
