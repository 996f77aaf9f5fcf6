import type { ReactNode } from 'react';
import './field.css';

interface FieldBoxProps {
  /** of the control inside */
  id: string;
  label?: string;
  error?: boolean;
  disabled?: boolean;
  multiline?: boolean;
  children: ReactNode;
}

/** The label of a text control and the box around it. */
export function FieldBox({ id, label, error, disabled, multiline, children }: FieldBoxProps) {
  return (
    <>
      {label && (
        <label className="vq-field__label" htmlFor={id}>
          {label}
        </label>
      )}
      <div
        className="vq-field__box"
        data-focus-ring="container"
        data-error={error ? 'true' : undefined}
        data-multiline={multiline ? 'true' : undefined}
        data-disabled={disabled ? 'true' : undefined}
      >
        {children}
      </div>
    </>
  );
}
