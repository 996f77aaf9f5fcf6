import type { ReactNode } from 'react';
import type { Markers } from './markers';

export interface ButtonProps extends Markers {
  children: ReactNode;
  onClick?: () => void;
  disabled?: boolean;
  loading?: boolean;
  variant?: 'primary' | 'secondary' | 'danger' | 'text';
  size?: 'sm' | 'md' | 'lg';
  /** as wide as its container */
  block?: boolean;
  /** before the label */
  icon?: ReactNode;
  type?: 'button' | 'submit';
  ariaLabel?: string;
  /** keeps a disabled button tappable, to say why it is disabled */
  onDisabledTap?: () => void;
}

export function Button({ children, onClick }: ButtonProps) {
  return (
    <button type="button" onClick={onClick}>
      {children}
    </button>
  );
}
