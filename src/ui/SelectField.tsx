import type { Markers } from './markers';

export interface SelectFieldProps<T> extends Markers {
  label: string;
  placeholder?: string;
  /** title of the list of options; the label when absent */
  sheetTitle?: string;
  options: { value: T; label: string }[];
  value: T | undefined;
  onChange: (value: T) => void;
  error?: boolean;
  errorId?: string;
  disabled?: boolean;
  id?: string;
}

export function SelectField<T extends string | number>({ label }: SelectFieldProps<T>) {
  return <div>{label}</div>;
}
