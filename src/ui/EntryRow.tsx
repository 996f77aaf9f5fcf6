import type { ReactNode } from 'react';
import type { Markers } from './markers';
import type { SwitchButtonProps } from './SwitchRow';

export interface EntryRowProps extends Markers {
  label: ReactNode;
  icon?: ReactNode;
  /** in place of the icon, such as an avatar */
  leading?: ReactNode;
  subtitle?: ReactNode;
  value?: ReactNode;
  badgeCount?: number;
  dot?: boolean;
  /** what the dot says to screen readers */
  dotLabel?: string;
  chevron?: boolean;
  destructive?: boolean;
  action?: boolean;
  centered?: boolean;
  trailing?: ReactNode;
  /** splits the row: a tap area and a switch */
  switchAction?: SwitchButtonProps;
  onClick?: () => void;
  disabled?: boolean;
}

export function EntryRow({ label }: EntryRowProps) {
  return <div>{label}</div>;
}
