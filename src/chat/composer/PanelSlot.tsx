/*
 * Wraps a panel in a labelled section and passes it the cached keyboard height as a CSS variable.
 */
import type { CSSProperties, ReactNode } from 'react';
import { useKeyboardInsetStore } from '@/mobile/shell/frame/keyboardStores';
import './panelSlot.css';

/** Takes the keyboard's place, in its height. */
export function PanelSlot({ label, children }: { label: string; children: ReactNode }) {
  const keyboardHeight = useKeyboardInsetStore(({ heightCache }) => heightCache);
  // A cached height of 300 gives `calc(300px - var(--sai-bottom))`. At 0 this is false, the
  // variable stays unset and the stylesheet decides.
  const height = keyboardHeight > 0 && `calc(${keyboardHeight}px - var(--sai-bottom))`;
  return (
    <section
      className="vq-pslot"
      data-vq-role="pslot"
      aria-label={label}
      style={height ? ({ '--vq-pslot-h': height } as CSSProperties) : undefined}
    >
      <div className="vq-pslot__inner" data-vq-role="pslot-inner">
        {children}
      </div>
    </section>
  );
}
