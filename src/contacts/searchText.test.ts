/*
 * Pins down how a keyword is found and cut out of a text, which text of a message counts as the
 * hit, and which keywords may be an account. The highlighting cases go through one helper that
 * puts the hit in brackets, so a whole split can be compared as one string.
 */
import { expect, test } from 'vitest';
import type { ImMessage } from '@/im/types';
import { looksLikeAccountID, messageHitText, messageSnippet, splitAtHit, type TextPart } from './searchText';

/** The found part in brackets. */
const shown = (parts: TextPart[]) => parts.map(({ text, hit }) => (hit ? `[${text}]` : text)).join('');

// The keyword is trimmed first, so ' 水 ' finds 水 and a blank one finds nothing. The expected parts
// keep the original spelling, even where the keyword is written with other accents, quotes or
// digits.
test.each([
  ['Ridge Runners', 'ridge', '[Ridge] Runners'],
  ['a (b) c', '(b)', 'a [(b)] c'],
  ['İstanbul route', 'route', 'İstanbul [route]'],
  ['山高水长', ' 水 ', '山高[水]长'],
  ['Ask Zoë, she isn’t in 23', "Zoe, she isn't in ２３", 'Ask [Zoë, she isn’t in 23]'],
  ['½ ﬁt… Zoe\u0308 asks', 'zoë', '½ ﬁt… [Zoe\u0308] asks'],
  ['nothing here', 'ridge', 'nothing here'],
  ['nothing asked', ' ', 'nothing asked'],
])('%s, searched for "%s"', (text, keyword, expected) => {
  expect(shown(splitAtHit(text, keyword))).toBe(expected);
});

const words = (count: number, word: string) => Array.from({ length: count }, () => word).join('');

// Each side keeps 20 graphemes: 30 letters are cut and get an ellipsis, 20 emoji fit exactly
// though each is several code units long. Without a hit the limit is 2 × 20, so 41 letters become
// 40 and an ellipsis.
test.each([
  ['the hit near the start', 'take\n the ridge home', 'take the [ridge] home'],
  ['much before and after', `${words(30, 'a')}ridge${words(30, 'b')}`, `…${words(20, 'a')}[ridge]${words(20, 'b')}…`],
  ['emoji count as one', `${words(20, '👩‍👩‍👧')}ridge`, `${words(20, '👩‍👩‍👧')}[ridge]`],
  ['no hit', words(41, 'a'), `${words(40, 'a')}…`],
])('a snippet with %s', (_, text, expected) => {
  expect(shown(messageSnippet(text, 'ridge'))).toBe(expected);
});

test('a message that answers another one shows the text that was found', () => {
  const quoteMessage = { textElem: { content: 'take the ridge' } };
  const message = { quoteElem: { text: 'yes', quoteMessage } } as ImMessage;
  // The own text is 'yes', so the quoted text is returned only because the keyword is in it.
  expect(messageHitText(message, 'ridge')).toBe('take the ridge');
  expect(messageHitText(message, 'yes')).toBe('yes');
  const picture = { pictureElem: {}, ex: '{"caption":"the ridge"}' } as ImMessage;
  expect(messageHitText(picture, 'ridge')).toBe('the ridge');
  expect(messageHitText({ fileElem: { fileName: 'ridge.pdf' } } as ImMessage, 'ridge')).toBe('ridge.pdf');
  // A saved message carries the original as JSON; it is unpacked first, then its quote is looked
  // through as above.
  const data = JSON.stringify({ customType: 300, originalMsg: message });
  const saved = { sendID: 'me', recvID: 'me', contentType: 110, customElem: { data } } as ImMessage;
  expect(messageHitText(saved, 'ridge')).toBe('take the ridge');
});

// Letters need 4 to 20 characters, so 'ann' is too short and 21 letters are too long; digits alone
// may be a single one.
test.each([
  ['ann', false],
  ['ann4', true],
  ['7', true],
  ['ann b', false],
  ['安安安安', false],
  ['a'.repeat(21), false],
])('%s may be an account: %s', (keyword, expected) => {
  expect(looksLikeAccountID(keyword)).toBe(expected);
});
