import type { ReactNode } from 'react';
import type { Markers } from './markers';

export interface CardRowProps extends Markers {
  leading?: ReactNode;
  title: ReactNode;
  /** after the title */
  nameAdornment?: ReactNode;
  subtitle?: ReactNode;
  onClick?: () => void;
  onMore?: () => void;
  moreLabel?: string;
  chevron?: boolean;
  variant?: 'default' | 'profile';
  /** a line that copies `text`; it shows `label` and is called `name` */
  copy?: { text: string; name?: string; label?: string };
  trailing?: ReactNode;
  disabled?: boolean;
}

export function CardRow({ title }: CardRowProps) {
  return <div>{title}</div>;
}
