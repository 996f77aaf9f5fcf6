import type { ReactNode, Ref } from 'react';
import type { Markers } from './markers';

export type EnterKeyHint = 'enter' | 'done' | 'go' | 'next' | 'previous' | 'search' | 'send';

export interface TextFieldHandle {
  focus: () => void;
  getValue: () => string;
  setValue: (text: string) => void;
}

export interface TextFieldProps extends Markers {
  ref?: Ref<TextFieldHandle>;
  label?: string;
  /** accessible name where there is no label */
  ariaLabel?: string;
  placeholder?: string;
  kind?: 'text' | 'password' | 'id' | 'phone' | 'number' | 'email';
  /** read at mount only: the field keeps its own text */
  defaultValue?: string;
  maxLength?: number;
  unit?: 'codepoint' | 'grapheme';
  counter?: boolean;
  multiline?: boolean;
  maxRows?: number;
  clearable?: boolean;
  error?: boolean;
  /** ID of the band that describes the error */
  errorId?: string;
  disabled?: boolean;
  name?: string;
  id?: string;
  clearVqId?: string;
  autoComplete?: string;
  autoFocus?: boolean;
  enterKeyHint?: EnterKeyHint;
  /** before the input */
  leading?: ReactNode;
  onChange?: (text: string) => void;
  onSubmit?: (text: string) => void;
  onFocus?: () => void;
  onBlur?: () => void;
}

export function TextField({ label }: TextFieldProps) {
  return <div>{label}</div>;
}
