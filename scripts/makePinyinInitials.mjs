/**
 * Writes src/format/pinyinInitials.ts: the capital first letter of the usual Mandarin reading of every character from
 * U+4E00 to U+9FA5. The readings come from the package pinyin-pro, which the app itself does not need:
 *   npm install --no-save pinyin-pro && node scripts/makePinyinInitials.mjs
 */
import { writeFileSync } from 'node:fs';
import { pinyin } from 'pinyin-pro';

const FIRST = 0x4e00;
const LAST = 0x9fa5;

/** Readings that the package gives only inside certain words; letterIndex.ts lists those words. */
const CORRECTIONS = { 裨: 'P', 镐: 'G', 吭: 'H', 骠: 'B' };

const chars = Array.from({ length: LAST - FIRST + 1 }, (_, i) => String.fromCodePoint(FIRST + i));
const letters = new Map();
for (const char of chars) {
  const [reading = ''] = pinyin(char, { toneType: 'none', type: 'array' });
  const letter = reading === char ? '' : reading.normalize('NFD').replace(/[^a-z]/gi, '')[0];
  if (letter) letters.set(char, CORRECTIONS[char] ?? letter.toUpperCase());
}

// Characters made in Japan and Korea have no reading there: they take the letter of their neighbour in the
// platform's own pinyin order.
let previous = 'A';
for (const char of [...chars].sort(new Intl.Collator('zh-u-co-pinyin').compare)) {
  previous = letters.get(char) ?? previous;
  letters.set(char, previous);
}

const table = chars.map((char) => letters.get(char)).join('');
writeFileSync(
  'src/format/pinyinInitials.ts',
  `/** First letter of the pinyin of every character from U+4E00 to U+9FA5; written by scripts/makePinyinInitials.mjs. */\nexport const PINYIN_INITIALS =\n  '${table}';\n`,
);
