import type { ReactNode } from 'react';

export interface FieldFeedbackProps {
  text?: string;
  tone?: 'hint' | 'error';
  /** what the field names as its `errorId` */
  id?: string;
}

export interface FieldFrameProps {
  children: ReactNode;
  /** the field's `FieldFeedback` */
  band: ReactNode;
}

export function FieldFeedback({ text }: FieldFeedbackProps) {
  return <div>{text}</div>;
}

export function FieldFrame({ children, band }: FieldFrameProps) {
  return (
    <div>
      {children}
      {band}
    </div>
  );
}
