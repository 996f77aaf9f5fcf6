import { CircleAlert, X } from 'lucide-react';
import { type ReactNode, useRef } from 'react';
import './inlineNotice.css';
import './button.css';
import { type Markers, markersOf } from './markers';
import { useClosingItem } from './motion';
import { Spinner } from './Spinner';
import { useAnnounced } from './useAnnounced';
import { useScrollTabStop } from './useScrollTabStop';

interface InlineNoticeProps extends Markers {
  text: string;
  /** the text changes every second */
  isCountdown?: boolean;
  id?: string;
  /** absent: a plain line of red text */
  tone?: 'brand' | 'danger' | 'info' | 'warning';
  title?: string;
  /** absent: the icon of the tone; null: none */
  icon?: ReactNode;
  action?: { label: string; onPress: () => void; busy?: boolean; disabled?: boolean };
  onClose?: () => void;
  closeLabel?: string;
}

/* The outer elements are always there: a text that arrives later is announced. */

type PlainNoticeProps = Pick<InlineNoticeProps, 'text' | 'isCountdown' | 'id' | keyof Markers>;

function PlainNotice({ text, isCountdown, id, ...markers }: PlainNoticeProps) {
  const live = useAnnounced('assertive', isCountdown);
  const { item, closing } = useClosingItem(text);
  const box = useRef<HTMLDivElement>(null);
  useScrollTabStop(box, item);
  return (
    <div className="vq-notice" id={id} role="alert" aria-live={live} aria-atomic="true" {...markersOf(markers)}>
      {item && (
        <div ref={box} className="vq-notice__box" data-leaving={closing ? 'true' : undefined}>
          <CircleAlert className="vq-icon" />
          <span>{item}</span>
        </div>
      )}
    </div>
  );
}

function AlertBanner(props: InlineNoticeProps) {
  const { text, isCountdown, id, tone = 'info', title, icon, action, onClose, closeLabel, ...markers } = props;
  const isDanger = tone === 'danger';
  const live = useAnnounced(isDanger ? 'assertive' : 'polite', isCountdown);
  const shownIcon = icon === undefined && tone !== 'brand' ? <CircleAlert className="vq-icon" /> : icon;
  const isActionOff = action?.busy || action?.disabled;
  return (
    <div
      className="vq-alert"
      id={id}
      data-tone={tone}
      role={isDanger ? 'alert' : 'status'}
      aria-live={live}
      aria-atomic="true"
      {...markersOf(markers)}
    >
      {text && (
        <div className="vq-alert__box">
          {shownIcon}
          <div className="vq-alert__body">
            <div className="vq-alert__text">
              {title && <p className="vq-alert__title">{title}</p>}
              <p>{text}</p>
            </div>
            {action && (
              <button
                type="button"
                className="vq-btn vq-btn--text vq-btn--sm vq-alert__action"
                aria-disabled={isActionOff}
                aria-busy={action.busy}
                data-state={action.disabled ? 'disabled' : undefined}
                onClick={() => !isActionOff && action.onPress()}
              >
                {action.busy && <Spinner size="sm" tone="current" />}
                <span className="vq-btn__label">{action.label}</span>
              </button>
            )}
          </div>
          {onClose && (
            <button type="button" className="vq-alert__close" aria-label={closeLabel} onClick={onClose}>
              <X className="vq-icon" />
            </button>
          )}
        </div>
      )}
    </div>
  );
}

export function InlineNotice(props: InlineNoticeProps) {
  return props.tone ? <AlertBanner {...props} /> : <PlainNotice {...props} />;
}
