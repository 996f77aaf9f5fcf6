import type { Ref } from 'react';
import type { Markers } from './markers';
import type { EnterKeyHint, TextFieldHandle } from './TextField';

export interface InputFieldProps extends Markers {
  ref?: Ref<TextFieldHandle>;
  label: string;
  placeholder?: string;
  /** read at mount only: the field keeps its own text */
  defaultValue?: string;
  maxLength?: number;
  unit?: 'codepoint' | 'grapheme';
  multiline?: boolean;
  maxRows?: number;
  /** runs over every text before it is cut; several lines become one by default */
  normalize?: (text: string) => string;
  showCounter?: boolean;
  disabled?: boolean;
  name?: string;
  id?: string;
  autoComplete?: string;
  autoFocus?: boolean;
  enterKeyHint?: EnterKeyHint;
  onChange?: (text: string) => void;
  onSubmit?: (text: string) => void;
  onFocus?: () => void;
  onBlur?: () => void;
}

export function InputField({ label }: InputFieldProps) {
  return <div>{label}</div>;
}
