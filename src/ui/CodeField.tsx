import { type Ref, useEffect, useImperativeHandle, useRef, useState } from 'react';
import { digitsOnly } from '@/format/typed';
import './field.css';
import { type Markers, markersOf } from './markers';

export interface CodeFieldHandle {
  focus: () => void;
  clear: () => void;
}

interface CodeFieldProps extends Markers {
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

/** The digits of a typed or pasted code. */
export const codeDigits = (text: string, length: number) => digitsOnly(text).slice(0, Math.max(0, length));

export function CodeField(props: CodeFieldProps) {
  const { length, ariaLabel, busy, disabled, error } = props;
  const [digits, setDigits] = useState('');
  const input = useRef<HTMLInputElement>(null);
  const isComposing = useRef(false);
  const isReported = useRef(false);

  const takeInput = () => {
    const element = input.current;
    if (!element || isComposing.current) return;
    const next = busy ? digits : codeDigits(element.value, length);
    if (element.value !== next) element.value = next;
    if (busy || next === digits) return;
    setDigits(next);
    props.onChange?.(next);
    if (next.length < length) isReported.current = false;
    else if (!isReported.current) {
      isReported.current = true;
      props.onComplete?.(next);
    }
  };

  useImperativeHandle(props.ref, () => ({
    focus: () => input.current?.focus(),
    clear: () => {
      isReported.current = false;
      setDigits('');
      if (input.current) input.current.value = '';
      props.onChange?.('');
      input.current?.focus();
    },
  }));
  const focusAtMount = useRef(props.autoFocus);
  useEffect(() => {
    if (focusAtMount.current) input.current?.focus({ preventScroll: true });
  }, []);

  const active = Math.min(digits.length, length - 1);
  return (
    <div
      className="vq-code"
      data-focus-ring="container"
      data-error={error ? 'true' : undefined}
      data-disabled={disabled ? 'true' : undefined}
    >
      {Array.from({ length }, (_, position) => (
        <span
          // biome-ignore lint/suspicious/noArrayIndexKey: a cell is its position
          key={position}
          className="vq-code__cell"
          data-active={position === active ? 'true' : undefined}
          aria-hidden="true"
        >
          {digits[position]}
        </span>
      ))}
      <input
        ref={input}
        className="vq-code__input"
        type="text"
        inputMode="numeric"
        pattern="[0-9]*"
        autoComplete="one-time-code"
        autoCorrect="off"
        autoCapitalize="none"
        spellCheck={false}
        enterKeyHint="done"
        id={props.id}
        aria-label={ariaLabel}
        aria-invalid={error || undefined}
        aria-busy={busy}
        disabled={disabled}
        onInput={takeInput}
        onCompositionStart={() => {
          isComposing.current = true;
        }}
        onCompositionEnd={() => {
          isComposing.current = false;
          takeInput();
        }}
        {...markersOf(props)}
      />
    </div>
  );
}
