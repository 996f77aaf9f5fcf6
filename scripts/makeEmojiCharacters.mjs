/**
 * Writes src/chat/composer/emojiCharacters.ts, the emoji of the composer's panel in the order of the Unicode data set:
 *   npm install --no-save emojibase-data && node scripts/makeEmojiCharacters.mjs
 */
import { readFileSync, writeFileSync } from 'node:fs';

/** Emoji that came later are empty boxes on many phones still in use. */
const NEWEST_VERSION = 14;

/** Groups of the data set in each category of the panel. */
const CATEGORIES = {
  people: [0, 1],
  nature: [3],
  foods: [4],
  activity: [6],
  places: [5],
  objects: [7],
  symbols: [8],
  flags: [9],
};

/** The data set also marks those as coloured that always are. */
const shortest = (emoji) => emoji.replace(/(\p{Emoji_Presentation})\uFE0F/gu, '$1');

const emojis = JSON.parse(readFileSync('node_modules/emojibase-data/en/data.json', 'utf8'))
  .filter(({ version }) => version <= NEWEST_VERSION)
  .sort((a, b) => a.order - b.order);

const lines = Object.entries(CATEGORIES).map(([category, groups]) => {
  const characters = emojis.filter(({ group }) => groups.includes(group)).map(({ emoji }) => shortest(emoji));
  return `  ${category}:\n    '${characters.join(' ')}',`;
});
writeFileSync(
  'src/chat/composer/emojiCharacters.ts',
  `/** Written by scripts/makeEmojiCharacters.mjs. */\nexport const EMOJI_CHARACTERS = {\n${lines.join('\n')}\n};\n`,
);
