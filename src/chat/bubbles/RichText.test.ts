import { expect, test } from 'vitest';
import { isBigEmojiText, splitTextSegments } from './RichText';

test.each([
  ['👍🎉 🙏', true],
  ['👍🎉🙏😀', false],
  ['👍 ok', false],
  ['👍🏽', true],
  ['👨‍👩‍👧‍👦❤️', true],
  ['🇩🇪🇨🇳🇫🇷', true],
  ['2', false],
  ['  ', false],
])('large emoji: %s', (text, expected) => {
  expect(isBigEmojiText(text)).toBe(expected);
});

const drawn = (text: string, names: string[] = []) =>
  splitTextSegments(text, names).map((segment) =>
    segment.kind === 'link'
      ? `<${segment.href}|${segment.text}>`
      : segment.kind === 'mention'
        ? `[${segment.text}]`
        : segment.text,
  );

test.each([
  ['See hutbook.com/ridge.', [], ['See ', '<https://hutbook.com/ridge|hutbook.com/ridge>', '.']],
  ['Write to ann@hut.com', [], ['Write to ', '<mailto:ann@hut.com|ann@hut.com>']],
  ['@Anna and @Ann (1)?', ['Ann', 'Anna', 'Ann'], ['[@Anna]', ' and ', '[@Ann]', ' (1)?']],
  ['@Ann or @Annabel', ['Ann', 'A'.repeat(1001), ''], ['[@Ann]', ' or ', '[@Ann]', 'abel']],
  ['@Ann (1) is here', ['Ann (1)'], ['[@Ann (1)]', ' is here']],
  ['https://hut.com/@Ann @Ann', ['Ann'], ['<https://hut.com/@Ann|https://hut.com/@Ann>', ' ', '[@Ann]']],
] as [string, string[], string[]][])('parts of "%s"', (text, names, expected) => {
  expect(drawn(text, names)).toEqual(expected);
});
