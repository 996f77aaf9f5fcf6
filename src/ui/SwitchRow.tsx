import type { ReactNode } from 'react';
import type { Markers } from './markers';

/**
 * "optimistic" flips at the tap and flips back on failure;
 * "confirmed" stays until the write has settled and `value` changes.
 */
export type SwitchWriteMode = 'optimistic' | 'confirmed';

export interface SwitchButtonProps extends Markers {
  /** accessible name */
  label: string;
  checked: boolean;
  /** writes the new value; a rejection puts the switch back */
  onChange: (value: boolean) => unknown;
  writeMode?: SwitchWriteMode;
  disabled?: boolean;
}

export interface SwitchRowProps extends Markers {
  label: string;
  icon?: ReactNode;
  subtitle?: string;
  /** the subtitle is not cut */
  fullSubtitle?: boolean;
  value: boolean;
  /** writes the new value; a rejection puts the switch back */
  onChange: (value: boolean) => unknown;
  writeMode?: SwitchWriteMode;
  disabled?: boolean;
}

/** Thrown by a switch's write when the switch stays as it was and no failure is to be shown. */
export class SwitchRefused extends Error {
  override name = 'SwitchRefused';
  constructor(message = 'switch refused') {
    super(message);
  }
}

export function SwitchButton({ label }: SwitchButtonProps) {
  return <button type="button">{label}</button>;
}

export function SwitchRow({ label }: SwitchRowProps) {
  return <button type="button">{label}</button>;
}
