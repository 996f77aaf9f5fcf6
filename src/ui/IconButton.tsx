import type { ReactNode } from 'react';
import './iconButton.css';
import { type Markers, markersOf } from './markers';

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

export function IconButton({ label, onClick, disabled, badge, children, ...markers }: IconButtonProps) {
  return (
    <button
      type="button"
      className="vq-iconbtn"
      aria-label={label}
      disabled={disabled}
      onClick={onClick}
      {...markersOf(markers)}
    >
      {children}
      {badge && <span className="vq-iconbtn__badge">{badge}</span>}
    </button>
  );
}
