/*
 * Works out how an avatar looks: its colours, its initial, its size in pixels and the address of
 * its picture. A text is hashed to a slot, and the slot picks a pair of CSS variables; the size
 * name leads through a token to pixels, which then decide which picture is asked for.
 */
import { readCssPx } from '@/base/cssValues';
import { firstGrapheme } from '@/format/graphemes';
import { resolveImageUrl } from '@/format/mediaUrl';

export type AvatarSize = 'xs' | 'sm' | 'md' | 'lg' | 'chatHeader' | 'xl' | 'profile' | 'call';

interface AvatarColors {
  bg: string;
  text: string;
}

const PALETTE_SIZE = 6;

export const AVATAR_NEUTRAL_COLORS: AvatarColors = { bg: 'var(--vrel-bg-hover)', text: 'var(--vrel-text-tertiary)' };
export const AVATAR_SYSTEM_COLORS: AvatarColors = {
  bg: 'var(--vrel-avatar-system-bg)',
  text: 'var(--vrel-avatar-system-icon)',
};

const SIZE_TOKENS: Record<AvatarSize, string> = {
  xs: '--vrel-size-avatar-xs',
  sm: '--vrel-size-avatar-sm',
  md: '--vrel-size-avatar-md',
  lg: '--vrel-size-avatar-lg',
  chatHeader: '--vrel-size-avatar-chat-header',
  xl: '--vrel-size-avatar-xl',
  profile: '--vrel-size-avatar-profile',
  call: '--vrel-size-call-avatar',
};

/** One of six dyes, the same for a text on every device: its FNV-1a hash decides. */
export function avatarPaletteSlot(text = ''): number {
  let hash = 0x811c9dc5;
  // Math.imul keeps the product to 32 bits; a plain multiplication would lose its low digits and
  // change the hash.
  for (const byte of new TextEncoder().encode(text)) hash = Math.imul(hash ^ byte, 0x01000193);
  // The hash may be negative as a signed number, so it is made unsigned before the remainder is
  // taken.
  return (hash >>> 0) % PALETTE_SIZE;
}

export function avatarPalette(slot: number): AvatarColors {
  // Brings any whole number into 1 to 6, negatives too: 6 gives 1, and -1 gives 5 and then 6.
  const pair = (((slot % PALETTE_SIZE) + PALETTE_SIZE) % PALETTE_SIZE) + 1;
  return { bg: `var(--vrel-avatar-p-${pair}bg)`, text: `var(--vrel-avatar-p-${pair}text)` };
}

/** The first character of a name; "?" for a blank one, or nothing when asked. */
export function avatarInitial(name: string | undefined, emptyGivesNone = false): string | undefined {
  const first = firstGrapheme(name?.trim() ?? '');
  if (first) return first.toUpperCase();
  return emptyGivesNone ? undefined : '?';
}

export const avatarSizePx = (size: AvatarSize) => readCssPx(SIZE_TOKENS[size]);

/** The picture in the size of the avatar. */
export function resolveAvatarUrl(src: string | undefined, size: AvatarSize): string {
  if (!src) return '';
  // Without a usable pixel size the original picture is requested.
  const px = avatarSizePx(size);
  return resolveImageUrl(src, px ? { use: 'avatar', px } : { use: 'original' });
}
