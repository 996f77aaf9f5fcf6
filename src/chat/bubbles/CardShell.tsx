import type { ReactNode } from 'react';
import './messageCards.css';

interface CardShellProps {
  vqRole: string;
  /** accessible name where the content doesn't suffice */
  label?: string;
  onOpen?: () => void;
  children: ReactNode;
}

/** The frame of every card among the messages. */
export function CardShell({ vqRole, label, onOpen, children }: CardShellProps) {
  if (!onOpen) {
    return (
      <div className="vq-ccard" data-vq-role={vqRole}>
        {children}
      </div>
    );
  }
  return (
    <button
      type="button"
      className="vq-ccard"
      data-vq-role={vqRole}
      aria-label={label}
      onClick={(event) => {
        event.stopPropagation();
        onOpen();
      }}
    >
      {children}
    </button>
  );
}
