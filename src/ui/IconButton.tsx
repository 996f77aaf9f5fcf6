import type { ReactNode } from 'react';
import type { Markers } from './markers';

export interface IconButtonProps extends Markers {
  /** accessible name */
  label: string;
  onClick?: () => void;
  disabled?: boolean;
  /** shown over the icon */
  badge?: ReactNode;
  /** the icon */
  children: ReactNode;
}

export function IconButton({ label, onClick, children }: IconButtonProps) {
  return (
    <button type="button" aria-label={label} onClick={onClick}>
      {children}
    </button>
  );
}
