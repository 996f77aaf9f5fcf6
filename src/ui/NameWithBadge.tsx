import type { ReactNode } from 'react';

export interface NameWithBadgeProps {
  name: ReactNode;
  verified?: boolean;
  maxLines?: number;
  size?: 'sm' | 'md';
  onBadgeClick?: () => void;
  badgeLabel?: string;
}

export function NameWithBadge({ name }: NameWithBadgeProps) {
  return <span>{name}</span>;
}
