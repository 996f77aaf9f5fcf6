import { ChevronRight } from 'lucide-react';
import type { ReactNode } from 'react';
import './listRow.css';
import { type Markers, markersOf } from './markers';
import { RowText } from './RowText';
import { SwitchButton, type SwitchButtonProps } from './SwitchRow';
import { UnreadBadge } from './UnreadBadge';
import { UnreadDot } from './UnreadDot';

interface EntryRowProps extends Markers {
  label: ReactNode;
  icon?: ReactNode;
  /** in place of the icon, such as an avatar */
  leading?: ReactNode;
  subtitle?: ReactNode;
  value?: ReactNode;
  /** the value is not cut */
  wholeValue?: boolean;
  badgeCount?: number;
  dot?: boolean;
  /** what the dot says to screen readers */
  dotLabel?: string;
  chevron?: boolean;
  destructive?: boolean;
  /** looks out of reach, but takes taps: it may say why */
  dim?: boolean;
  action?: boolean;
  centered?: boolean;
  trailing?: ReactNode;
  /** splits the row: a tap area and a switch */
  switchAction?: SwitchButtonProps;
  onClick?: () => void;
  disabled?: boolean;
}

function EndArea({ value, badgeCount = 0, dot, dotLabel, chevron = true, trailing, switchAction }: EntryRowProps) {
  const hasChevron = chevron && !switchAction;
  if (!value && badgeCount <= 0 && !dot && !hasChevron && !trailing) return null;
  return (
    <span className="vq-lrow__end">
      {value && <span className="vq-lrow__value">{value}</span>}
      <UnreadBadge count={badgeCount} />
      {dot && <UnreadDot />}
      {dot && dotLabel && <span className="vq-sr-only">{dotLabel}</span>}
      {hasChevron && <ChevronRight className="vq-icon vq-lrow__chevron" />}
      {trailing}
    </span>
  );
}

/** A row of a settings or navigation list. */
export function EntryRow(props: EntryRowProps) {
  const { label, icon, leading, subtitle, switchAction, onClick, disabled } = props;
  const content = (
    <>
      {leading ?? (icon && <span className="vq-lrow__icon">{icon}</span>)}
      <RowText label={label} subtitle={subtitle} />
      <EndArea {...props} />
    </>
  );

  if (switchAction) {
    return (
      <div className="vq-lrow vq-lrow--split" {...markersOf(props)}>
        {onClick ? (
          <button type="button" className="vq-lrow__hit" disabled={disabled} onClick={onClick}>
            {content}
          </button>
        ) : (
          <div className="vq-lrow__hit">{content}</div>
        )}
        <SwitchButton {...switchAction} />
      </div>
    );
  }

  const shared = {
    className: 'vq-lrow',
    'data-vq-role': 'list-row',
    'data-destructive': props.destructive ? 'true' : undefined,
    'aria-disabled': props.dim || undefined,
    'data-action': props.action ? 'true' : undefined,
    'data-centered': props.centered ? 'true' : undefined,
    'data-value': props.value ? (props.wholeValue ? 'whole' : 'true') : undefined,
    ...markersOf(props),
  };
  return onClick ? (
    <button type="button" disabled={disabled} onClick={onClick} {...shared}>
      {content}
    </button>
  ) : (
    <div {...shared}>{content}</div>
  );
}
