import { readLocalList, writeLocal } from '@/base/storage';

const KEY = 'vrel:emoji:recent';
const RECENT_EMOJI_MAX = 32;

/** Where storage refuses writes the list lives as long as the page. */
let unstored: string[] | undefined;

/** The emoji used last, the latest first. */
export const readRecentEmoji = (): string[] =>
  unstored ??
  readLocalList(KEY)
    .filter((emoji) => typeof emoji === 'string')
    .slice(0, RECENT_EMOJI_MAX);

export function noteEmojiUse(emoji: string): void {
  const others = readRecentEmoji().filter((other) => other !== emoji);
  const recent = [emoji, ...others].slice(0, RECENT_EMOJI_MAX);
  unstored = writeLocal(KEY, JSON.stringify(recent)) ? undefined : recent;
}
