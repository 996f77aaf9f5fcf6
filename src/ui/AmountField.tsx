import type { Ref } from 'react';
import type { Markers } from './markers';
import type { EnterKeyHint, TextFieldHandle } from './TextField';

export interface AmountFieldProps extends Markers {
  ref?: Ref<TextFieldHandle>;
  label?: string;
  /** accessible name where there is no label */
  ariaLabel?: string;
  /** before the amount */
  symbol?: string;
  /** after the amount */
  unit?: string;
  /** most fraction digits */
  decimals: number;
  /** most integer digits */
  intDigits?: number;
  defaultValue?: string;
  placeholder?: string;
  /** text of the error */
  error?: string;
  helper?: string;
  /** a button inside the box */
  action?: { label: string; onClick?: () => void };
  disabled?: boolean;
  autoFocus?: boolean;
  id?: string;
  name?: string;
  enterKeyHint?: EnterKeyHint;
  onChange?: (text: string) => void;
  /** receives a text that cannot become an amount */
  onReject?: (raw: string) => void;
  onBlur?: () => void;
}

export interface AmountEchoProps {
  text: string;
  muted?: boolean;
  /** one line under the amount */
  sub?: string;
}

export function AmountField({ label }: AmountFieldProps) {
  return <div>{label}</div>;
}

export function AmountEcho({ text }: AmountEchoProps) {
  return <div>{text}</div>;
}
