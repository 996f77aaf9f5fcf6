import { type CSSProperties, type Ref, useId } from 'react';
import { countGraphemes, truncateGraphemes } from '@/format/graphemes';
import { toSingleLine } from '@/format/text';
import './field.css';
import { type Markers, markersOf } from './markers';
import type { EnterKeyHint, TextFieldHandle } from './TextField';
import { useGrowingHeight } from './useGrowingHeight';
import { useTextControl } from './useTextControl';

interface InputFieldProps extends Markers {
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

/** A field of a profile form: a row of a card. */
export function InputField(props: InputFieldProps) {
  const { label, defaultValue = '', maxLength, unit = 'grapheme', multiline, maxRows = 6, disabled } = props;
  const { normalize = multiline ? toSingleLine : undefined, showCounter = multiline, enterKeyHint = 'done' } = props;
  const generatedId = useId();
  const id = props.id ?? generatedId;
  const { control, text, handlers, submitOnEnter } = useTextControl<HTMLInputElement & HTMLTextAreaElement>({
    ref: props.ref,
    defaultValue,
    fit: (value) => truncateGraphemes(normalize ? normalize(value) : value, maxLength, unit),
    autoFocus: props.autoFocus,
    onChange: props.onChange,
    onSubmit: props.onSubmit,
  });
  useGrowingHeight(control, text, multiline);

  const shared = {
    ref: control,
    id,
    className: 'vq-if__input',
    defaultValue,
    placeholder: props.placeholder,
    disabled,
    name: props.name,
    autoComplete: props.autoComplete,
    enterKeyHint,
    onFocus: props.onFocus,
    onBlur: props.onBlur,
    ...handlers,
    ...markersOf(props),
  };
  return (
    <div className="vq-if" data-focus-ring="container" data-multiline={multiline ? 'true' : undefined}>
      <label className="vq-if__label" htmlFor={id}>
        {label}
      </label>
      {multiline ? (
        <textarea {...shared} rows={1} style={{ '--vq-if-rows': maxRows } as CSSProperties} />
      ) : (
        <input {...shared} type="text" onKeyDown={submitOnEnter} />
      )}
      {maxLength && showCounter && (
        <span className="vq-field__counter" aria-hidden="true">
          {`${countGraphemes(text, unit)}/${maxLength}`}
        </span>
      )}
    </div>
  );
}
