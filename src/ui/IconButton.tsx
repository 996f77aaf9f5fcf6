import type { ReactNode } from 'react';
import './iconButton.css';
import { type Markers, markersOf } from './markers';

interface IconButtonProps extends Markers {
  /** accessible name */
  label: string;
  onClick?: () => void;
  disabled?: boolean;
  /** shown over the icon */
  badge?: ReactNode;
  /** state of a toggle */
  pressed?: boolean;
  /** leaves the focus, and so the keyboard, where it is */
  keepsFocus?: boolean;
  /** for a button that goes when its field loses the focus */
  skipsTab?: boolean;
  /** the icon */
  children: ReactNode;
}

export function IconButton(props: IconButtonProps) {
  const { label, onClick, disabled, badge, pressed, keepsFocus, skipsTab, children } = props;
  return (
    <button
      type="button"
      className="vq-iconbtn"
      aria-label={label}
      aria-pressed={pressed}
      disabled={disabled}
      tabIndex={skipsTab ? -1 : undefined}
      onMouseDown={keepsFocus ? (event) => event.preventDefault() : undefined}
      onClick={onClick}
      {...markersOf(props)}
    >
      {children}
      {badge && <span className="vq-iconbtn__badge">{badge}</span>}
    </button>
  );
}
