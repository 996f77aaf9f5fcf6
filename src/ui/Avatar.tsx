import type { ReactNode } from 'react';

export type AvatarSize = 'xs' | 'sm' | 'md' | 'lg' | 'chatHeader' | 'xl' | 'profile' | 'call';

export interface AvatarProps {
  /** user or group ID; chooses the colour */
  id?: string;
  name?: string;
  /** URL or relative media path of the picture */
  src?: string;
  isGroup?: boolean;
  deleted?: boolean;
  size?: AvatarSize;
  /** in place of any picture */
  icon?: ReactNode;
  /** the app's mark; by default for the official account */
  logo?: boolean;
  online?: boolean;
  /** the row that the online dot lies on */
  ring?: 'page' | 'pinned';
}

export function avatarPaletteSlot(_text?: string): number {
  return 0;
}

export function avatarPalette(_slot: number): { bg: string; text: string } {
  return { bg: '', text: '' };
}

export function avatarInitial(_name: string | undefined, _emptyGivesNone = false): string | undefined {
  return undefined;
}

export function avatarSizePx(_size: AvatarSize): number | undefined {
  return undefined;
}

export function resolveAvatarUrl(src: string | undefined, _size: AvatarSize): string {
  return src ?? '';
}

export function Avatar({ name }: AvatarProps) {
  return <span>{name}</span>;
}
