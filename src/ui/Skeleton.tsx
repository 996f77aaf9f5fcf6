import type { AvatarSize } from './Avatar';

export interface SkeletonProps {
  shape: 'text' | 'circle' | 'rect';
  /** fraction of the width, for text */
  width?: number;
  /** size of a circle or a rect */
  avatar?: AvatarSize | 'icon';
  /** on a ground in the brand colour */
  onBrand?: boolean;
}

export type SkeletonVariant = 'conversation' | 'contactSub' | 'contact' | 'setting';

export interface SkeletonListProps {
  variant: SkeletonVariant;
  count?: number;
}

export function Skeleton(_props: SkeletonProps) {
  return null;
}

export function SkeletonRow(_props: { variant: SkeletonVariant; index?: number }) {
  return null;
}

export function SkeletonList(_props: SkeletonListProps) {
  return null;
}

export function SkeletonBubbles() {
  return null;
}
