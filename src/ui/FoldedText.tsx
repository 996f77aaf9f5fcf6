import { type CSSProperties, type MouseEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import './foldedText.css';
import { useScrollHost } from './PullToRefresh';
import { useTexts } from './useTexts';

interface FoldedTextProps {
  /** how many are shown of a longer text */
  lines: number;
  className?: string;
  /** of the button that shows the rest */
  vqRole: string;
  children: ReactNode;
}

/** A text of which the first lines are shown, and all of it on demand. */
export function FoldedText({ lines, className = '', vqRole, children }: FoldedTextProps) {
  const t = useTexts();
  const element = useRef<HTMLSpanElement>(null);
  const [isExpanded, setIsExpanded] = useState(false);
  const [isCut, setIsCut] = useState(false);

  useEffect(() => {
    if (!element.current || isExpanded) return;
    // it tells the first size too, without a layout between two frames
    const observer = new ResizeObserver(([entry]) => {
      if (entry) setIsCut(entry.target.scrollHeight > entry.target.clientHeight + 1);
    });
    observer.observe(element.current);
    return () => observer.disconnect();
  }, [isExpanded]);

  const scroller = useScrollHost();
  const toggle = ({ currentTarget: button }: MouseEvent) => {
    const placeOf = () => button.getBoundingClientRect().top;
    const before = placeOf();
    flushSync(() => setIsExpanded(!isExpanded));
    // Not every browser holds what was tapped when the text above it is folded: the reader would be somewhere else.
    if (isExpanded && scroller) scroller.scrollTop += placeOf() - before;
  };

  return (
    <>
      <span
        ref={element}
        className={`vq-folded ${className}`}
        data-clamped={!isExpanded}
        dir="auto"
        style={{ '--vq-folded-lines': lines } as CSSProperties}
      >
        {children}
      </span>
      {(isCut || isExpanded) && (
        <button
          type="button"
          className="vq-folded__toggle"
          data-vq-role={vqRole}
          aria-expanded={isExpanded}
          onClick={toggle}
        >
          {t(isExpanded ? 'uirMomentsCollapse' : 'uirMomentsFullText')}
        </button>
      )}
    </>
  );
}
