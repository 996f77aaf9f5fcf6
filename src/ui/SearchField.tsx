import type { Ref } from 'react';
import type { Markers } from './markers';
import type { TextFieldHandle } from './TextField';

export interface SearchFieldProps extends Markers {
  ref?: Ref<TextFieldHandle>;
  /** read at mount only */
  value?: string;
  placeholder?: string;
  autoFocus?: boolean;
  /** a spinner in place of the search icon */
  busy?: boolean;
  disabled?: boolean;
  debounceMs?: number;
  /** the trimmed text after a pause in typing, at once when it becomes empty */
  onQuery?: (text: string) => void;
  /** Enter, with the trimmed text */
  onSubmit?: (text: string) => void;
  onClear?: () => void;
  onFocus?: () => void;
  onBlur?: () => void;
  ariaLabel?: string;
}

export function SearchField({ placeholder }: SearchFieldProps) {
  return <div>{placeholder}</div>;
}
