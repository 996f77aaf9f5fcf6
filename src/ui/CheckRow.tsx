import { Check } from 'lucide-react';
import type { ReactNode } from 'react';
import './listRow.css';
import { type Markers, markersOf } from './markers';

interface CheckRowProps extends Markers {
  label: ReactNode;
  checked: boolean;
  onChange: (checked: boolean) => void;
  disabled?: boolean;
  ariaLabel?: string;
}

export function CheckRow({ label, checked, onChange, disabled, ariaLabel, ...markers }: CheckRowProps) {
  return (
    <label
      className="vq-lrow vq-crow"
      data-checked={checked ? 'true' : undefined}
      data-disabled={disabled ? 'true' : undefined}
    >
      <input
        className="vq-crow__input"
        type="checkbox"
        checked={checked}
        disabled={disabled}
        aria-label={ariaLabel}
        onChange={(event) => onChange(event.target.checked)}
        {...markersOf(markers)}
      />
      <span className="vq-crow__box" aria-hidden="true">
        <Check className="vq-icon" />
      </span>
      <span className="vq-crow__label">{label}</span>
    </label>
  );
}
