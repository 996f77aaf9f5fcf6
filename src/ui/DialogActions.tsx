import { type ReactNode, useLayoutEffect, useRef } from 'react';

/** The buttons at the foot of a dialog: above each other when a label does not fit beside the other. */
export function DialogActions({ children }: { children: ReactNode }) {
  const actions = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const row = actions.current;
    if (!row) return;
    const measure = () => {
      row.dataset.stacked = 'false';
      const isCut = Array.from(row.querySelectorAll('.vq-btn__label')).some(
        (label) => label.scrollWidth > label.clientWidth,
      );
      row.dataset.stacked = `${isCut}`;
    };
    measure();
    window.addEventListener('resize', measure);
    return () => window.removeEventListener('resize', measure);
  });
  return (
    <div ref={actions} className="vq-dialog__actions">
      {children}
    </div>
  );
}
