import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';

/** The words of a post: six lines, and all of them on demand. */
export function MomentText({ text }: { text: string }) {
  const { t } = useTranslation(MOBILE_NS);
  const element = useRef<HTMLParagraphElement>(null);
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

  return (
    <>
      <p ref={element} className="vq-moment__text" data-clamped={!isExpanded}>
        {text}
      </p>
      {(isCut || isExpanded) && (
        <button
          type="button"
          className="vq-moment__toggle"
          data-vq-role="moment-fulltext"
          aria-expanded={isExpanded}
          onClick={() => setIsExpanded(!isExpanded)}
        >
          {t(isExpanded ? 'uirMomentsCollapse' : 'uirMomentsFullText')}
        </button>
      )}
    </>
  );
}
