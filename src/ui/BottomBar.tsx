import type { ReactNode } from 'react';

export interface BottomBarProps {
  /** "actions" lays the children out as a row of buttons of equal width */
  variant?: 'actions';
  /** without ground and hairline */
  plain?: boolean;
  children: ReactNode;
}

export function BottomBar({ children }: BottomBarProps) {
  return <footer>{children}</footer>;
}
