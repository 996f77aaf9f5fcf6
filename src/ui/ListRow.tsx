import type { ReactNode } from 'react';
import type { Markers } from './markers';

export interface ListRowProps extends Markers {
  leading?: ReactNode;
  title: ReactNode;
  /** an unread title */
  titleEmphasis?: boolean;
  /** after the title, such as the verified badge */
  titleAdornment?: ReactNode;
  /** at the end of the title line, such as a time */
  meta?: ReactNode;
  subtitle?: ReactNode;
  /** at the end of the subtitle line, such as a badge */
  trailing?: ReactNode;
  /** a third line */
  caption?: ReactNode;
  size?: 'sm' | 'md' | 'lg';
  pinned?: boolean;
  selected?: boolean;
  /** colours the row for a moment: it is the one that was looked for */
  highlight?: boolean;
  onHighlightEnd?: () => void;
  onClick?: () => void;
  /** receives the row element */
  onLongPress?: (row: HTMLElement) => void;
  disabled?: boolean;
  ariaLabel?: string;
  /** makes the row a checkbox */
  ariaChecked?: boolean;
  conversationID?: string;
}

export function ListRow({ title }: ListRowProps) {
  return <div>{title}</div>;
}
