import type { ReactNode } from 'react';

export interface TopBarProps {
  title?: string;
  /** a back button; it closes the page unless `onBack` is given */
  back?: boolean;
  onBack?: () => void;
  /** replaces the title */
  center?: ReactNode;
  /** before the action */
  right?: ReactNode;
  /** a text button in place of the back button */
  cancel?: { label: string; onClick: () => void };
  action?: { label: string; onClick: () => void; loading?: boolean; disabled?: boolean };
  size?: 'default' | 'chat';
  /** a hairline below, where content runs under the bar */
  line?: boolean;
}

export function TopBar({ title }: TopBarProps) {
  return <header>{title}</header>;
}
