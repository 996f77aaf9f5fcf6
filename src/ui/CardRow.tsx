import { ChevronRight, Ellipsis } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import './cardRow.css';
import { copyWithToast } from './copyWithToast';
import { IconButton } from './IconButton';
import { CopyIcon } from './Icons';
import { type Markers, markersOf } from './markers';

interface CardRowProps extends Markers {
  leading?: ReactNode;
  title: ReactNode;
  /** after the title */
  nameAdornment?: ReactNode;
  subtitle?: ReactNode;
  onClick?: () => void;
  onMore?: () => void;
  moreLabel?: string;
  chevron?: boolean;
  variant?: 'default' | 'profile';
  /** a line that copies `text`; it shows `label` and is called `name` */
  copy?: { text: string; name?: string; label?: string };
  trailing?: ReactNode;
  disabled?: boolean;
}

export function CardRow(props: CardRowProps) {
  const { leading, title, nameAdornment, subtitle, onClick, onMore, moreLabel = '', chevron = true } = props;
  const { variant = 'default', copy, trailing, disabled } = props;
  const { t } = useTranslation();
  const isClickable = Boolean(onClick) && !disabled;
  const name = (
    <>
      <span className="vq-cut">{title}</span>
      {nameAdornment}
    </>
  );
  return (
    <section
      className="vq-card"
      data-variant={variant}
      data-clickable={isClickable ? 'true' : undefined}
      {...markersOf(props)}
    >
      {leading}
      <div className="vq-card__main">
        {isClickable ? (
          <button type="button" className="vq-card__title" data-vq-role="card-main" onClick={onClick}>
            {name}
          </button>
        ) : (
          <div className="vq-card__title">{name}</div>
        )}
        {subtitle && <div className="vq-card__sub vq-cut2">{subtitle}</div>}
        {copy && (
          <button
            type="button"
            className="vq-card__copy"
            aria-label={`${t('placeholder.copy')}: ${copy.name ?? copy.text}`}
            onClick={() => copyWithToast(copy.text)}
          >
            {copy.label ?? copy.text}
            <CopyIcon className="vq-icon" />
          </button>
        )}
      </div>
      {trailing && <div className="vq-card__end">{trailing}</div>}
      {onMore ? (
        <div className="vq-card__end">
          <IconButton label={moreLabel} disabled={disabled} onClick={onMore}>
            <Ellipsis className="vq-icon" />
          </IconButton>
        </div>
      ) : (
        chevron && isClickable && <ChevronRight className="vq-icon vq-icon--sm vq-card__chevron" />
      )}
    </section>
  );
}
