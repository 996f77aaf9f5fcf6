import type { Ref } from 'react';
import type { Markers } from './markers';
import type { EnterKeyHint, TextFieldHandle } from './TextField';

export interface PhoneFieldProps extends Markers {
  ref?: Ref<TextFieldHandle>;
  label?: string;
  placeholder?: string;
  areaCode: string;
  onAreaCodeChange: (code: string) => void;
  defaultValue?: string;
  error?: boolean;
  errorId?: string;
  disabled?: boolean;
  autoFocus?: boolean;
  enterKeyHint?: EnterKeyHint;
  clearVqId?: string;
  clearable?: boolean;
  /** receives digits only */
  onChange?: (digits: string) => void;
  onSubmit?: (digits: string) => void;
}

export function PhoneField({ label }: PhoneFieldProps) {
  return <div>{label}</div>;
}
