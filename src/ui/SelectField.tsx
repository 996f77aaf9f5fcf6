/*
 * A form field that looks like a select but opens its options in a picker dialog. It keeps no
 * choice of its own: the text shown is looked up from `value`, and a pick goes straight to the
 * caller's `onChange`. The label shown changes only when the caller passes the new value back.
 */
import { ChevronDown } from 'lucide-react';
import { useId } from 'react';
import './field.css';
import { type Markers, markersOf } from './markers';
import { showPicker } from './showPicker';

interface SelectFieldProps<T> extends Markers {
  label: string;
  placeholder?: string;
  /** title of the list of options; the label when absent */
  sheetTitle?: string;
  options: { value: T; label: string }[];
  value: T | undefined;
  onChange: (value: T) => void;
  error?: boolean;
  /**
   * Id of the element with the error text; linked to the button only while `error` is set.
   */
  errorId?: string;
  disabled?: boolean;
  id?: string;
}

export function SelectField<T extends string | number>(props: SelectFieldProps<T>) {
  const { label, placeholder, sheetTitle, options, value, onChange, error, errorId, disabled, id } = props;
  const labelId = useId();
  // Undefined for a missing value and for one that is not among the options; both show the
  // placeholder and set `data-empty`.
  const chosen = options.find((option) => option.value === value);

  // The picker gets the options as they are at the moment of the tap.
  const choose = () => showPicker({ title: sheetTitle ?? label, options, chosen: value, onPick: onChange });

  return (
    <div className="vq-field">
      <span className="vq-field__label" id={labelId}>
        {label}
      </span>
      <button
        type="button"
        className="vq-field__box"
        id={id}
        role="combobox"
        aria-haspopup="dialog"
        aria-expanded={false}
        aria-labelledby={labelId}
        aria-invalid={error || undefined}
        aria-describedby={error ? errorId : undefined}
        data-error={error ? 'true' : undefined}
        data-disabled={disabled ? 'true' : undefined}
        disabled={disabled}
        onClick={choose}
        {...markersOf(props)}
      >
        <span className="vq-field__value vq-cut2" data-empty={chosen ? undefined : 'true'}>
          {chosen?.label ?? placeholder}
        </span>
        <ChevronDown className="vq-icon vq-icon--sm vq-field__chevron" />
      </button>
    </div>
  );
}
