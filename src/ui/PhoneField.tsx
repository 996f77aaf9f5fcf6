/*
 * A phone number input whose country code stands beside it as a button. The area code belongs to
 * the caller: picking one in the dialog and typing or pasting an international number both end in
 * `onAreaCodeChange`, and the new code comes back as a prop. The national number lives in the
 * inner `TextField`, whose every change runs through `takeText` before the caller hears of it.
 */
import { ChevronDown } from 'lucide-react';
import { type Ref, useImperativeHandle, useRef } from 'react';
import { AREA_CODES, isCountryCodeBegun, splitInternational } from '@/format/phone';
import { digitsOnly } from '@/format/typed';
import type { Markers } from './markers';
import { showPicker } from './showPicker';
import { type EnterKeyHint, TextField, type TextFieldHandle } from './TextField';
import { useTexts } from './useTexts';

interface PhoneFieldProps extends Markers {
  ref?: Ref<TextFieldHandle>;
  label?: string;
  placeholder?: string;
  areaCode: string;
  onAreaCodeChange: (code: string) => void;
  defaultValue?: string;
  error?: boolean;
  errorId?: string;
  disabled?: boolean;
  autoFocus?: boolean;
  enterKeyHint?: EnterKeyHint;
  clearVqId?: string;
  clearable?: boolean;
  /** receives digits only */
  onChange?: (digits: string) => void;
  onSubmit?: (digits: string) => void;
}

export function PhoneField({ ref, areaCode, onAreaCodeChange, onChange, onSubmit, ...field }: PhoneFieldProps) {
  const t = useTexts();
  const input = useRef<TextFieldHandle>(null);
  useImperativeHandle(ref, () => ({
    focus: () => input.current?.focus(),
    // Passes on what the inner field holds, without `digitsOnly`, so a caller that reads through
    // the ref may get other characters; it is '' while no field is mounted.
    getValue: () => input.current?.getValue() ?? '',
    setValue: (text) => input.current?.setValue(text),
  }));

  /** The country code of a typed or pasted number goes where it belongs. */
  const takeText = (text: string) => {
    const international = splitInternational(text);
    const digits = international?.number ?? digitsOnly(text);
    if (international) onAreaCodeChange(international.areaCode);
    // A country code that cannot be split yet is reported as '', and the typed text stays in the
    // field. Text that is already plain digits is reported as it is. Anything else, such as
    // "12-34", is written back as "1234" and not reported from this branch.
    if (isCountryCodeBegun(text) && !international) onChange?.('');
    else if (digits === text) onChange?.(digits);
    else input.current?.setValue(digits);
  };

  const chooseArea = () =>
    showPicker({
      title: t('register.countryCode.label'),
      options: AREA_CODES.map(({ code, labelKey }) => ({ value: code, label: `${t(labelKey)}  ${code}` })),
      chosen: areaCode,
      onPick: onAreaCodeChange,
    });

  return (
    <TextField
      {...field}
      ref={input}
      kind="phone"
      autoComplete="tel-national"
      leading={
        <button
          type="button"
          className="vq-field__area"
          aria-haspopup="dialog"
          aria-label={`${t('register.countryCode.label')} ${areaCode}`}
          disabled={field.disabled}
          onClick={chooseArea}
        >
          <span>{areaCode}</span>
          <ChevronDown className="vq-icon vq-icon--xs vq-field__chevron" />
        </button>
      }
      onChange={takeText}
      onSubmit={onSubmit && ((text) => onSubmit(digitsOnly(text)))}
    />
  );
}
