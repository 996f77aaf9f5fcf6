import type { ReactNode } from 'react';
import './bottomBar.css';

interface BottomBarProps {
  /** "actions" lays the children out as a row of buttons of equal width */
  variant?: 'actions';
  /** without ground and hairline */
  plain?: boolean;
  children: ReactNode;
}

export function BottomBar({ variant, plain, children }: BottomBarProps) {
  const forms = [variant && `vq-bottombar--${variant}`, plain && 'vq-bottombar--plain'].filter(Boolean);
  return (
    <footer className={['vq-bottombar', ...forms].join(' ')} data-vq-role="bottombar" data-center-exclude="true">
      {children}
    </footer>
  );
}
