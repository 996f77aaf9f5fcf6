import type { ReactNode } from 'react';
import type { Markers } from './markers';

export interface CheckRowProps extends Markers {
  label: ReactNode;
  checked: boolean;
  onChange: (checked: boolean) => void;
  disabled?: boolean;
  ariaLabel?: string;
}

export function CheckRow({ label }: CheckRowProps) {
  return <div>{label}</div>;
}
