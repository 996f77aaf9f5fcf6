import type { Ref } from 'react';
import type { Markers } from './markers';

export interface RadioOption<T> {
  value: T;
  label: string;
  /** a short tag after the label */
  tag?: string;
  subtitle?: string;
  disabled?: boolean;
  vqId?: string;
}

export interface RadioRowProps extends Markers {
  ref?: Ref<HTMLButtonElement>;
  label: string;
  tag?: string;
  subtitle?: string;
  selected: boolean;
  onSelect: () => void;
  disabled?: boolean;
  tabIndex?: number;
}

export interface RadioGroupProps<T> extends Markers {
  options: RadioOption<T>[];
  value: T | undefined;
  onChange: (value: T) => void;
  ariaLabel?: string;
  ariaLabelledBy?: string;
  disabled?: boolean;
}

export function RadioRow({ label }: RadioRowProps) {
  return <div>{label}</div>;
}

export function RadioGroup<T extends string | number>(_props: RadioGroupProps<T>) {
  return null;
}
