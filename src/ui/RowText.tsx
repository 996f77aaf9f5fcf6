/*
 * Lays out the label of a row with an optional subtitle below it, marking through `data-lines` how
 * many lines the style sheet may show.
 */
import type { ReactNode } from 'react';
import './listRow.css';

interface RowTextProps {
  label: ReactNode;
  subtitle?: ReactNode;
  /** the subtitle is not cut */
  fullSubtitle?: boolean;
}

/** The texts of a settings row. */
export function RowText({ label, subtitle, fullSubtitle }: RowTextProps) {
  // Built from spans only, so it may stand inside a button.
  return (
    <span className="vq-lrow__main">
      <span className="vq-lrow__title">
        <span className="vq-lrow__name" data-lines="2">
          {label}
        </span>
      </span>
      {subtitle && (
        <span className="vq-lrow__sub" data-lines={fullSubtitle ? 'all' : '2'}>
          {subtitle}
        </span>
      )}
    </span>
  );
}
