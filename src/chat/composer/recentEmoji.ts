import { readLocalList, writeLocal } from '@/base/storage';

const KEY = 'vrel:emoji:recent';
const RECENT_EMOJI_MAX = 32;

/** The emoji used last, the latest first. */
export const readRecentEmoji = (): string[] =>
  readLocalList(KEY)
    .filter((emoji) => typeof emoji === 'string')
    .slice(0, RECENT_EMOJI_MAX);

export function noteEmojiUse(emoji: string): void {
  const others = readRecentEmoji().filter((other) => other !== emoji);
  writeLocal(KEY, JSON.stringify([emoji, ...others].slice(0, RECENT_EMOJI_MAX)));
}
