/**
 * Writes src/styles/font.css: the slices of Noto Sans SC under the name of the app's own typeface, without the emoji,
 * which the phone draws in colour. Run it again after an update of the font package.
 */
import { readFileSync, writeFileSync } from 'node:fs';

const PACKAGE = '@fontsource-variable/noto-sans-sc';

/** as the range of "Vrel Emoji" in tokens.css */
const EMOJI = [
  [0x1f000, 0x1faff],
  [0x2600, 0x27bf],
  [0x2b05, 0x2b55],
  [0x203c, 0x203c],
  [0x2049, 0x2049],
  [0x231a, 0x231b],
  [0x23e9, 0x23fa],
  [0x25aa, 0x25fe],
  [0x200d, 0x200d],
  [0xfe0f, 0xfe0f],
  [0x20e3, 0x20e3],
];
const isEmoji = (code) => EMOJI.some(([first, last]) => code >= first && code <= last);
const hex = (code) => code.toString(16).toUpperCase();

/** "U+41-5A,U+61" without the emoji */
function textRange(range) {
  const codes = range.split(',').flatMap((part) => {
    const [first, last = first] = part
      .trim()
      .replace(/^U\+/i, '')
      .split('-')
      .map((text) => Number.parseInt(text, 16));
    return Array.from({ length: last - first + 1 }, (_, i) => first + i).filter((code) => !isEmoji(code));
  });
  const runs = [];
  for (const code of codes) {
    const run = runs.at(-1);
    if (run && run[1] === code - 1) run[1] = code;
    else runs.push([code, code]);
  }
  return runs.map(([first, last]) => `U+${hex(first)}${last > first ? `-${hex(last)}` : ''}`).join(',');
}

const source = readFileSync(`node_modules/${PACKAGE}/index.css`, 'utf8');
const faces = [...source.matchAll(/url\(\.\/(files\/[^)]+)\)[^}]*?unicode-range: ([^;]+);/g)].flatMap(
  ([, file, range]) => {
    const kept = textRange(range);
    return kept
      ? `@font-face {
  font-family: "Vrel Sans SC";
  font-display: swap;
  font-weight: 100 900;
  src: url("${PACKAGE}/${file}") format("woff2-variations");
  unicode-range: ${kept};
}`
      : [];
  },
);
writeFileSync('src/styles/font.css', `/* Written by scripts/makeFontFaces.mjs */\n${faces.join('\n')}\n`);
