import { type ReactNode, useId } from 'react';
import './listSection.css';
import { type Markers, markersOf } from './markers';

interface ListSectionProps extends Markers {
  title?: string;
  /** at the end of the title's line, such as a count */
  titleEnd?: string;
  /** a line of text under the card */
  note?: ReactNode;
  /** where the dividers between the rows begin */
  inset?: 'icon' | 'avatar' | 'text' | 'none';
  /** without the card's ground, corners and dividers */
  plain?: boolean;
  children: ReactNode;
}

export function ListSection({ title, titleEnd, note, inset = 'icon', plain, children, ...markers }: ListSectionProps) {
  const titleId = useId();
  return (
    <section className="vq-lsec" aria-labelledby={title ? titleId : undefined} {...markersOf(markers)}>
      {title && (
        <h2 className="vq-lsec__title" id={titleId}>
          <span>{title}</span>
          {titleEnd && <span className="vq-lsec__end">{titleEnd}</span>}
        </h2>
      )}
      <div
        className="vq-lsec__card"
        data-vq-role="list-section-card"
        data-inset={inset}
        data-plain={plain ? 'true' : undefined}
      >
        {children}
      </div>
      {note && <p className="vq-lsec__note">{note}</p>}
    </section>
  );
}
