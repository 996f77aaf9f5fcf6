import { useLayoutEffect, useRef } from 'react';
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

/** Writes as much of the text as its line holds: all but the last `tailChars` characters give way to dots. */
function writeCut(line: HTMLElement, text: string, tailChars: number): void {
  const chars = Array.from(text);
  const headMax = chars.length - tailChars;
  const fitsWith = (head: number) => {
    line.textContent = head < headMax ? `${chars.slice(0, head).join('')}…${chars.slice(-tailChars).join('')}` : text;
    return line.scrollWidth <= line.clientWidth;
  };
  if (headMax <= tailChars || fitsWith(headMax)) {
    line.textContent = text;
    return;
  }
  let [fitting, tooLong] = [0, headMax];
  while (tooLong - fitting > 1) {
    const middle = Math.floor((fitting + tooLong) / 2);
    if (fitsWith(middle)) fitting = middle;
    else tooLong = middle;
  }
  fitsWith(fitting);
}

/** The browser's own dots would leave a gap before the tail, as wide as the letter that did not fit. */
function MiddleCut({ text, tailChars }: { text: string; tailChars: number }) {
  const line = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => {
    const element = line.current;
    const row = element?.closest('.vq-kv');
    if (!element || !row) return;
    const observer = new ResizeObserver(() => writeCut(element, text, tailChars));
    observer.observe(row);
    return () => observer.disconnect();
  }, [text, tailChars]);
  return (
    <>
      <span className="vq-sr-only">{text}</span>
      <span ref={line} className="vq-kv__cut" aria-hidden="true" />
    </>
  );
}

export function KeyValueRow(props: KeyValueRowProps) {
  const { label, value, overflow = 'wrap', tailChars = 6, copyable, tabular } = props;
  const { t } = useTranslation();
  return (
    <div className="vq-kv" {...markersOf(props)}>
      <span className="vq-kv__label">{label}</span>
      <span className="vq-kv__end">
        <span className="vq-kv__value" data-tabular={tabular ? 'true' : undefined}>
          {overflow === 'middle' ? <MiddleCut text={value} tailChars={tailChars} /> : value}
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
