import type { ReactNode } from 'react';
import type { Markers } from './markers';

export interface ListSectionProps extends Markers {
  title?: string;
  /** a line of text under the card */
  note?: ReactNode;
  /** where the dividers between the rows begin */
  inset?: 'icon' | 'avatar' | 'text' | 'none';
  /** without the card's ground, corners and dividers */
  plain?: boolean;
  children: ReactNode;
}

export function ListSection({ children }: ListSectionProps) {
  return <section>{children}</section>;
}
