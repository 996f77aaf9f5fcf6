import type { ReactNode } from 'react';
import './listRow.css';
import './switch.css';
import { type Markers, markersOf } from './markers';
import { RowText } from './RowText';
import { Spinner } from './Spinner';
import { SwitchRefused, type SwitchWriteMode } from './switchRefused';
import { useSwitchWrite } from './useSwitchWrite';

export { SwitchRefused };

export interface SwitchButtonProps extends Markers {
  /** what is read out, and in a row also shown */
  label: string;
  value: boolean;
  /** writes the new value; a rejection puts the switch back */
  onChange: (value: boolean) => unknown;
  writeMode?: SwitchWriteMode;
  disabled?: boolean;
}

interface SwitchRowProps extends SwitchButtonProps {
  icon?: ReactNode;
  subtitle?: string;
  /** the subtitle is not cut */
  fullSubtitle?: boolean;
}

interface TrackProps {
  isOn: boolean;
  isPending: boolean;
}

const Track = ({ isOn, isPending }: TrackProps) => (
  <>
    {isPending && <Spinner size="sm" tone="brand" />}
    <span className="vq-sw__track" data-checked={isOn} />
  </>
);

export function SwitchButton(props: SwitchButtonProps) {
  const { label, value, onChange, writeMode = 'optimistic', disabled = false } = props;
  const { shown, busy, toggle } = useSwitchWrite({ value, onChange, mode: writeMode, disabled });
  const isPending = busy && writeMode === 'confirmed';
  return (
    <button
      type="button"
      className="vq-sw"
      role="switch"
      aria-checked={shown}
      aria-busy={busy}
      aria-label={label}
      data-pending={isPending ? 'true' : undefined}
      disabled={disabled}
      onClick={toggle}
      {...markersOf(props)}
    >
      <Track isOn={shown} isPending={isPending} />
    </button>
  );
}

export function SwitchRow(props: SwitchRowProps) {
  const { label, icon, subtitle, fullSubtitle, value, onChange, writeMode = 'optimistic', disabled = false } = props;
  const { shown, busy, toggle } = useSwitchWrite({ value, onChange, mode: writeMode, disabled });
  const isPending = busy && writeMode === 'confirmed';
  return (
    <button
      type="button"
      className="vq-lrow"
      data-vq-role="list-row"
      data-align={subtitle ? 'start' : undefined}
      role="switch"
      aria-checked={shown}
      aria-busy={busy}
      disabled={disabled}
      onClick={toggle}
      {...markersOf(props)}
    >
      {icon && <span className="vq-lrow__icon">{icon}</span>}
      <RowText label={label} subtitle={subtitle} fullSubtitle={fullSubtitle} />
      <span className="vq-sw" data-pending={isPending ? 'true' : undefined}>
        <Track isOn={shown} isPending={isPending} />
      </span>
    </button>
  );
}
