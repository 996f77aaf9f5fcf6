import { useTranslation } from 'react-i18next';
import './keyValueRow.css';
import { copyWithToast } from './copyWithToast';
import { CopyIcon } from './Icons';
import { type Markers, markersOf } from './markers';

interface KeyValueRowProps extends Markers {
  label: string;
  value: string;
  /** "middle" cuts in the middle and keeps the last `tailChars` characters */
  overflow?: 'wrap' | 'middle';
  tailChars?: number;
  copyable?: boolean;
  tabular?: boolean;
}

/** The last `count` characters stay whole when the rest is cut; a short text has no tail. */
function splitTail(text: string, count: number): { head: string; tail: string } {
  const chars = Array.from(text);
  if (count <= 0 || chars.length <= 2 * count) return { head: text, tail: '' };
  return { head: chars.slice(0, -count).join(''), tail: chars.slice(-count).join('') };
}

export function KeyValueRow(props: KeyValueRowProps) {
  const { label, value, overflow = 'wrap', tailChars = 6, copyable, tabular } = props;
  const { t } = useTranslation();
  const { head, tail } = splitTail(value, overflow === 'middle' ? tailChars : 0);
  return (
    <div className="vq-kv" {...markersOf(props)}>
      <span className="vq-kv__label">{label}</span>
      <span className="vq-kv__end">
        <span className="vq-kv__value" data-overflow={overflow} data-tabular={tabular ? 'true' : undefined}>
          {overflow === 'middle' ? (
            <>
              <span className="vq-sr-only">{value}</span>
              <span className="vq-cut" aria-hidden="true">
                {head}
              </span>
              <span aria-hidden="true">{tail}</span>
            </>
          ) : (
            value
          )}
        </span>
        {copyable && (
          <button
            type="button"
            className="vq-kv__copy"
            aria-label={t('placeholder.copy')}
            onClick={() => copyWithToast(value)}
          >
            <CopyIcon className="vq-icon" />
          </button>
        )}
      </span>
    </div>
  );
}
