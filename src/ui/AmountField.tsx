/*
 * Lets the user enter an amount and reports it as plain text whenever it changes. The input is
 * uncontrolled: each input event is cleaned and filtered, and the result is written back into the
 * element and passed to accept, which keeps the refs and calls onChange. Two refs carry the state,
 * the accepted amount and the text on show; they differ only while the field holds something
 * unreadable, and then the amount is ''. Values set through the handle take the same way, but wait
 * while an input method is composing. A separate component repeats an amount in large type.
 */
import { CircleAlert } from 'lucide-react';
import {
  type CSSProperties,
  type ReactNode,
  type Ref,
  useEffect,
  useId,
  useImperativeHandle,
  useRef,
  useState,
} from 'react';
import { AMOUNT_INT_DIGITS, asTypedAmount, filterAmountInput, isForeignAmount } from '@/format/amountInput';
import { codePointCount } from '@/format/graphemes';
import './field.css';
import './button.css';
import { FieldBox } from './FieldBox';
import { type Markers, markersOf } from './markers';
import type { EnterKeyHint, TextFieldHandle } from './TextField';
import { writeControl } from './useTextControl';
import { useTexts } from './useTexts';

interface AmountFieldProps extends Markers {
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
  /**
   * Read at the first render only; later values have to come through setValue of the handle.
   */
  defaultValue?: string;
  placeholder?: string;
  /** text of the error */
  error?: string;
  helper?: ReactNode;
  /** a number of things: drawn as other fields are */
  isCount?: boolean;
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

interface AmountEchoProps {
  text: string;
  muted?: boolean;
  /** one line under the amount */
  sub?: string;
}

/**
 * Pressing the button would take the focus from the input, and on a phone close its keyboard.
 */
const keepFocus = (event: { preventDefault: () => void }) => event.preventDefault();

export function AmountField(props: AmountFieldProps) {
  const { label, symbol, unit, decimals, intDigits = AMOUNT_INT_DIGITS, helper, action, disabled } = props;
  const t = useTexts();
  const generatedId = useId();
  const id = props.id ?? generatedId;
  const noteId = `${id}-note`;
  const input = useRef<HTMLInputElement>(null);
  const accepted = useRef<string | null>(null);
  // Runs the filter once: null means not yet set, while '' is a valid empty amount that ??= leaves
  // alone.
  accepted.current ??= filterAmountInput('', props.defaultValue ?? '', decimals, undefined, intDigits).value;
  /** what stands in the field: the amount, or what cannot be read as one */
  const shown = useRef(accepted.current);
  const [isForeign, setIsForeign] = useState(false);
  // An unreadable text goes before the caller's error, which was judged without it.
  const error = isForeign ? t('uirMoneyAmountInvalid') : props.error;
  const isComposing = useRef(false);
  // The last text set during a composition. A later one replaces it, and null means none, since ''
  // is a real request to clear the field.
  const held = useRef<string | null>(null);

  // A text that differs from the value marks the field as unreadable. onChange runs only when the
  // amount itself changes: going from "12" to an unreadable text reports '' once, and further
  // edits of that text report nothing.
  const accept = (value: string, text = value) => {
    shown.current = text;
    setIsForeign(text !== value);
    if (value === accepted.current) return;
    accepted.current = value;
    props.onChange?.(value);
  };
  const takeInput = (isPasted = false) => {
    const element = input.current;
    if (!element || isComposing.current) return;
    const text = element.value;
    const raw = asTypedAmount(text, { symbol, unit, decimals });
    // Counts the signs that cleaning removed as if they stood before the caret: after "$12.50"
    // with the caret at 6, "12.50" gets 5. With the caret in front of them the result would be
    // negative, hence the 0.
    const caret = Math.max(0, (element.selectionStart ?? text.length) - (text.length - raw.length));
    // Filtered against the text on show, not the accepted amount, which is '' while an unreadable
    // text is being mended.
    const next = filterAmountInput(shown.current, raw, decimals, caret, intDigits);
    // what stands there already is mended sign by sign
    const mayStand = isPasted || shown.current !== accepted.current || isForeignAmount(raw, decimals);
    // The element is left untouched, so the user sees what was refused and can edit it, while the
    // amount is withdrawn: a pasted "12.505" with two decimals stays visible and counts as ''.
    // onReject is not called on this way.
    if (next.rejected && mayStand) return accept('', text);
    // Reached by readable input and by a typed sign that is refused. For the latter the filter's
    // value is written back over it, the accepted amount stays, and onReject gets the text.
    writeControl(element, next.value, next.caret);
    if (next.rejected) props.onReject?.(raw);
    else accept(next.value);
  };
  // Starts from an empty field, so the text must be valid by itself. If it is refused, the field
  // keeps what it has. An accepted one also ends the unreadable state, and calls onChange just as
  // typing does.
  const setValue = (text: string) => {
    // Writing into the element now would disturb the input method, so the text waits for the end
    // of the composition.
    if (isComposing.current) {
      held.current = text;
      return;
    }
    const { value, rejected } = filterAmountInput('', text, decimals, undefined, intDigits);
    if (rejected) return;
    if (input.current) writeControl(input.current, value, value.length);
    accept(value);
  };

  // Without a dependency list the handle is renewed after every render, so setValue works with the
  // current decimals and onChange. getValue gives '' while an unreadable text stands.
  useImperativeHandle(props.ref, () => ({
    focus: () => input.current?.focus(),
    getValue: () => accepted.current ?? '',
    setValue,
  }));
  // Keeps the value of the first render: turning autoFocus on later does not move the focus.
  const focusAtMount = useRef(props.autoFocus);
  useEffect(() => {
    if (focusAtMount.current) input.current?.focus({ preventScroll: true });
  }, []);

  // An action without a handler is drawn, but disabled.
  const isActionOff = !action?.onClick || disabled;
  return (
    <div className="vq-field vq-amount" data-kind={props.isCount ? 'count' : undefined}>
      <FieldBox id={id} label={label} error={Boolean(error)} disabled={disabled}>
        {symbol && (
          <span className="vq-amount__symbol" aria-hidden="true">
            {symbol}
          </span>
        )}
        <input
          ref={input}
          id={id}
          className="vq-field__input"
          type="text"
          inputMode={decimals > 0 ? 'decimal' : 'numeric'}
          autoComplete="off"
          autoCorrect="off"
          autoCapitalize="none"
          spellCheck={false}
          defaultValue={accepted.current}
          placeholder={props.placeholder}
          disabled={disabled}
          name={props.name}
          enterKeyHint={props.enterKeyHint ?? 'done'}
          aria-label={label ? undefined : props.ariaLabel}
          aria-invalid={error ? true : undefined}
          aria-describedby={error || helper ? noteId : undefined}
          onInput={({ nativeEvent }) => takeInput((nativeEvent as InputEvent).inputType === 'insertFromPaste')}
          onCompositionStart={() => {
            // From here on takeInput returns at once, so half-composed signs are neither filtered
            // nor rewritten.
            isComposing.current = true;
          }}
          onCompositionEnd={() => {
            // The flag must fall first, or takeInput would return and setValue would hold the text
            // again. The held text comes after the typed one and so wins over it.
            isComposing.current = false;
            takeInput();
            const text = held.current;
            held.current = null;
            if (text !== null) setValue(text);
          }}
          onBlur={props.onBlur}
          {...markersOf(props)}
        />
        {unit && <span className="vq-amount__unit vq-cut">{unit}</span>}
        {action && (
          <button
            type="button"
            className="vq-btn vq-btn--text vq-btn--sm"
            data-state={isActionOff ? 'disabled' : undefined}
            disabled={isActionOff}
            onMouseDown={keepFocus}
            onClick={action.onClick}
          >
            <span className="vq-btn__label">{action.label}</span>
          </button>
        )}
      </FieldBox>
      <div className="vq-field__fb" data-tone={error ? 'error' : 'hint'} id={noteId}>
        {error ? (
          <span className="vq-amount__error" role="alert">
            <CircleAlert className="vq-icon" />
            <span>{error}</span>
          </span>
        ) : (
          helper
        )}
      </div>
    </div>
  );
}

/** The entered amount once more, in large type. */
export function AmountEcho({ text, muted, sub }: AmountEchoProps) {
  // The length goes to the style sheet as a custom property. It counts code points, so a sign made
  // of a surrogate pair is one, and an empty text still gives 1.
  return (
    <div className="vq-echo" data-muted={muted ? 'true' : undefined}>
      <span
        className="vq-echo__amount"
        aria-live="polite"
        style={{ '--vq-echo-chars': Math.max(1, codePointCount(text)) } as CSSProperties}
      >
        {text}
      </span>
      {sub && <span className="vq-echo__sub vq-cut">{sub}</span>}
    </div>
  );
}
