import type { ReactNode } from 'react';

interface ComposerIconButtonProps {
  label: string;
  onClick: () => void;
  /** what the button opens is open */
  active: boolean;
  /** the icon */
  children: ReactNode;
}

/** A control beside the text. Pressing it leaves the focus, and so the keyboard, where it is. */
export function ComposerIconButton({ label, onClick, active, children }: ComposerIconButtonProps) {
  return (
    <button
      type="button"
      className="vq-iconbtn vq-cmp__iconbtn"
      data-vq-role="cmp-iconbtn"
      aria-label={label}
      aria-pressed={active}
      data-active={active || undefined}
      onMouseDown={(event) => event.preventDefault()}
      onClick={onClick}
    >
      {children}
    </button>
  );
}
