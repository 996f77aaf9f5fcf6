import type { ReactNode } from 'react';
import './field.css';

interface FieldFeedbackProps {
  text?: string;
  tone?: 'hint' | 'error';
  /** what the field names as its `errorId` */
  id?: string;
}

interface FieldFrameProps {
  children: ReactNode;
  /** the field's `FieldFeedback` */
  band: ReactNode;
}

/** Always there, so that an error which comes later is announced. */
export function FieldFeedback({ text, tone = 'hint', id }: FieldFeedbackProps) {
  const isError = tone === 'error';
  return (
    <div
      className="vq-field__fb"
      id={id}
      data-tone={tone}
      role={isError ? 'alert' : 'status'}
      aria-live={isError ? 'assertive' : 'polite'}
      aria-atomic="true"
    >
      {text}
    </div>
  );
}

export function FieldFrame({ children, band }: FieldFrameProps) {
  return (
    <div className="vq-frame">
      {children}
      {band}
    </div>
  );
}
