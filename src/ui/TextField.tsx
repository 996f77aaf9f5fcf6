import { CircleX, Eye, EyeOff } from 'lucide-react';
import { type CSSProperties, type ReactNode, type Ref, useId, useState } from 'react';
import { countGraphemes, truncateGraphemes } from '@/format/graphemes';
import { plainPassword, plainTyped } from '@/format/typed';
import './field.css';
import { FieldBox } from './FieldBox';
import { IconButton } from './IconButton';
import { type Markers, markersOf } from './markers';
import { useGrowingHeight } from './useGrowingHeight';
import { type TextControlHandle, useTextControl } from './useTextControl';
import { useTexts } from './useTexts';

export type EnterKeyHint = 'enter' | 'done' | 'go' | 'next' | 'previous' | 'search' | 'send';

export type TextFieldHandle = TextControlHandle;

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

const NO_HELP = { autoCorrect: 'off', autoCapitalize: 'none', spellCheck: false } as const;
const FIELD_KINDS = {
  text: { type: 'text' },
  password: { type: 'password', ...NO_HELP },
  id: { type: 'text', inputMode: 'text', ...NO_HELP },
  phone: { type: 'tel', inputMode: 'tel', ...NO_HELP },
  number: { type: 'text', inputMode: 'numeric', ...NO_HELP },
  email: { type: 'email', inputMode: 'email', ...NO_HELP },
} as const;
/** What the texts of all kinds but "text" stand for. */
const readTyped = (kind: keyof typeof FIELD_KINDS) => (kind === 'password' ? plainPassword : plainTyped);

export function TextField(props: TextFieldProps) {
  const { label, kind = 'text', defaultValue = '', maxLength, unit = 'codepoint', counter = true, multiline } = props;
  const { maxRows = 6, clearable, error, errorId, disabled, leading, onSubmit } = props;
  const t = useTexts();
  const generatedId = useId();
  const id = props.id ?? generatedId;
  const [hasFocus, setHasFocus] = useState(false);
  const [isRevealed, setIsRevealed] = useState(false);
  const { control, text, setValue, handlers, submitOnEnter } = useTextControl<HTMLInputElement & HTMLTextAreaElement>({
    ref: props.ref,
    defaultValue,
    fit: (value) => truncateGraphemes(value, maxLength, unit),
    read: kind === 'text' ? undefined : readTyped(kind),
    autoFocus: props.autoFocus,
    onChange: props.onChange,
    onSubmit,
  });
  useGrowingHeight(control, text, multiline);

  const shared = {
    ref: control,
    id,
    className: 'vq-field__input',
    defaultValue,
    placeholder: props.placeholder,
    disabled,
    name: props.name,
    autoComplete: props.autoComplete,
    enterKeyHint: props.enterKeyHint,
    'aria-label': label ? undefined : props.ariaLabel,
    'aria-invalid': error || undefined,
    'aria-describedby': error ? errorId : undefined,
    onFocus: () => {
      setHasFocus(true);
      props.onFocus?.();
    },
    onBlur: () => {
      setHasFocus(false);
      props.onBlur?.();
    },
    ...handlers,
    ...markersOf(props),
  };
  const kindProps = FIELD_KINDS[kind];

  return (
    <div className="vq-field">
      <FieldBox id={id} label={label} error={error} disabled={disabled} multiline={multiline}>
        {leading}
        {multiline ? (
          <textarea {...shared} rows={1} style={{ '--vq-tf-rows': maxRows } as CSSProperties} />
        ) : (
          <input {...shared} {...kindProps} type={isRevealed ? 'text' : kindProps.type} onKeyDown={submitOnEnter} />
        )}
        {clearable && text && !disabled && hasFocus && (
          <IconButton label={t('input.clear')} keepsFocus skipsTab onClick={() => setValue('')} vqId={props.clearVqId}>
            <CircleX className="vq-icon vq-icon--sm" />
          </IconButton>
        )}
        {kind === 'password' && !disabled && (
          <IconButton
            label={t(isRevealed ? 'input.hidePassword' : 'input.showPassword')}
            keepsFocus
            pressed={isRevealed}
            onClick={() => setIsRevealed(!isRevealed)}
          >
            {isRevealed ? <EyeOff className="vq-icon" /> : <Eye className="vq-icon" />}
          </IconButton>
        )}
      </FieldBox>
      {maxLength && counter && (
        <span className="vq-field__counter" aria-hidden="true">
          {`${countGraphemes(text, unit)}/${maxLength}`}
        </span>
      )}
    </div>
  );
}
