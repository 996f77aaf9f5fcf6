import type { ReactNode } from 'react';
import './listRow.css';
import { type Markers, markersOf } from './markers';
import { useLongPress } from './pressShield';
import { useHighlight } from './useHighlight';

interface ListRowProps extends Markers {
  leading?: ReactNode;
  title: ReactNode;
  /** an unread title */
  titleEmphasis?: boolean;
  /** after the title, such as the verified badge */
  titleAdornment?: ReactNode;
  /** at the end of the title line, such as a time */
  meta?: ReactNode;
  subtitle?: ReactNode;
  /** at the end of the subtitle line, such as a badge */
  trailing?: ReactNode;
  /** a third line */
  caption?: ReactNode;
  size?: 'sm' | 'md' | 'lg';
  pinned?: boolean;
  selected?: boolean;
  /** colours the row for a moment: it is the one that was looked for */
  highlight?: boolean;
  onHighlightEnd?: () => void;
  onClick?: () => void;
  /** receives the row element */
  onLongPress?: (row: HTMLElement) => void;
  disabled?: boolean;
  ariaLabel?: string;
  /** makes the row a checkbox */
  ariaChecked?: boolean;
  conversationID?: string;
}

/** The row of a person, a group or a conversation. */
export function ListRow(props: ListRowProps) {
  const { leading, title, titleEmphasis, titleAdornment, meta, subtitle, trailing, caption, size = 'md' } = props;
  const { highlight = false, onHighlightEnd, onClick, onLongPress, ariaChecked } = props;
  const isHighlighted = useHighlight(highlight, onHighlightEnd);
  const longPress = useLongPress(onLongPress, { rightClick: true });
  const hasSecondLine = Boolean(subtitle || trailing);

  const titleNode = (
    <span className="vq-lrow__title" data-emphasis={titleEmphasis ? 'true' : undefined}>
      <span className="vq-lrow__name">{title}</span>
      {titleAdornment}
    </span>
  );
  const content = (
    <>
      {leading}
      <span className="vq-lrow__main">
        <span className="vq-lrow__line">
          {titleNode}
          {meta && <span className="vq-lrow__meta vq-cut">{meta}</span>}
        </span>
        {hasSecondLine && (
          <span className="vq-lrow__line">
            <span className="vq-lrow__sub">{subtitle}</span>
            {trailing && <span className="vq-lrow__trailing">{trailing}</span>}
          </span>
        )}
        {caption && <span className="vq-lrow__caption">{caption}</span>}
      </span>
    </>
  );

  const shared = {
    className: 'vq-lrow',
    'data-vq-role': 'list-row',
    'data-size': size,
    'data-pinned': props.pinned ? 'true' : undefined,
    'data-selected': props.selected ? 'true' : undefined,
    'data-highlight': isHighlighted ? 'true' : undefined,
    'data-conversation-id': props.conversationID,
    ...markersOf(props),
  };
  if (!onClick && !onLongPress) return <div {...shared}>{content}</div>;
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: the state comes with the role
    <button
      type="button"
      disabled={props.disabled}
      aria-label={props.ariaLabel}
      role={ariaChecked === undefined ? undefined : 'checkbox'}
      aria-checked={ariaChecked}
      onClick={onClick}
      {...shared}
      {...(onLongPress && longPress)}
    >
      {content}
    </button>
  );
}
