import { type MouseEvent, type ReactNode, useRef } from 'react';
import './button.css';
import { type Markers, markersOf } from './markers';
import { Spinner } from './Spinner';

interface ButtonProps extends Markers {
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
  /** can't be taken back, but is no warning in red: half of a double tap does not press it */
  final?: boolean;
  /** keeps a disabled button tappable, to say why it is disabled */
  onDisabledTap?: () => void;
}

/** Taps closer than this to the last accepted one belong to it. */
const DOUBLE_TAP_MS = 200;

export function Button({
  children,
  onClick,
  disabled,
  loading = false,
  variant = 'primary',
  size = 'md',
  block,
  icon,
  type = 'button',
  ariaLabel,
  final,
  onDisabledTap,
  ...markers
}: ButtonProps) {
  const lastTap = useRef(Number.NEGATIVE_INFINITY);
  const state = !onClick || disabled ? 'disabled' : loading ? 'loading' : 'ready';

  const tap = (event: MouseEvent) => {
    if (state === 'disabled') {
      event.preventDefault();
      onDisabledTap?.();
    } else if (state === 'loading') {
      event.preventDefault();
    } else if (event.timeStamp - lastTap.current >= DOUBLE_TAP_MS) {
      lastTap.current = event.timeStamp;
      onClick?.();
    }
  };

  return (
    <button
      type={type}
      className={`vq-btn vq-btn--${variant} vq-btn--${size}${block ? ' vq-btn--block' : ''}`}
      data-state={state}
      data-icon={icon ? 'true' : undefined}
      data-danger={final}
      disabled={state === 'disabled' && !onDisabledTap}
      aria-disabled={state !== 'ready'}
      aria-busy={state === 'loading'}
      aria-label={ariaLabel}
      onClick={tap}
      {...markersOf(markers)}
    >
      {state === 'loading' ? <Spinner size="sm" tone="current" /> : icon}
      <span className="vq-btn__label">{children}</span>
    </button>
  );
}
