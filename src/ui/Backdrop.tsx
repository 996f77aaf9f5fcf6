import type { ReactNode } from 'react';
import './overlay.css';
import { useAfterDuration } from './motion';

interface BackdropProps {
  form: 'sheet' | 'dialog' | 'full';
  /** what stands on it, for styles and tests */
  kind?: string;
  closing: boolean;
  /** a tap beside the layer */
  onTap?: () => void;
  children: ReactNode;
}

export function Backdrop({ form, kind, closing, onTap, children }: BackdropProps) {
  const entered = useAfterDuration();
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a shortcut for pointers; keys use Escape and the buttons
    // biome-ignore lint/a11y/useKeyWithClickEvents: see above
    <div
      className={`vq-overlay vq-overlay--${form}`}
      data-kind={kind}
      data-closing={closing ? 'true' : undefined}
      data-entered={entered ? 'true' : undefined}
      onClick={(event) => {
        if (event.target === event.currentTarget && entered && !closing) onTap?.();
      }}
    >
      {children}
    </div>
  );
}
