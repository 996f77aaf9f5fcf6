import type { Ref } from 'react';
import type { Markers } from './markers';

export interface CodeFieldHandle {
  focus: () => void;
  clear: () => void;
}

export interface CodeFieldProps extends Markers {
  ref?: Ref<CodeFieldHandle>;
  length: number;
  ariaLabel: string;
  onChange?: (code: string) => void;
  /** once for every complete code */
  onComplete?: (code: string) => void;
  busy?: boolean;
  disabled?: boolean;
  error?: boolean;
  autoFocus?: boolean;
  id?: string;
}

export function CodeField(_props: CodeFieldProps) {
  return null;
}
