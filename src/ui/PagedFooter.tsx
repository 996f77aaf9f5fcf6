import { type ReactNode, useEffect, useRef } from 'react';
import { readCssPx } from '@/base/cssValues';
import { useLatest } from '@/base/useLatest';
import { useRetryOnReconnect } from '@/base/useRetryOnReconnect';
import { usePageVisible } from '@/mobile/shell/frame/pageContext';
import './pagedFooter.css';
import { useScrollHost } from './PullToRefresh';
import { Spinner } from './Spinner';
import { useTexts } from './useTexts';

export type PagedStatus = 'idle' | 'loading' | 'error' | 'end';

interface PagedFooterProps {
  status: PagedStatus;
  onLoadMore: () => void;
  /** false removes the footer */
  paging?: boolean;
  showEndLabel?: boolean;
  endLabel?: string;
  /** the list */
  children?: ReactNode;
}

/** The next page is asked for when the foot comes this close to the visible area. */
const pagingMarginPx = () => Math.round(4 * (readCssPx('--vrel-size-list-row-conversation') ?? 0));

function findScrollParent(element: HTMLElement): HTMLElement | null {
  for (let parent = element.parentElement; parent; parent = parent.parentElement) {
    if (/auto|scroll/.test(getComputedStyle(parent).overflowY)) return parent;
  }
  return null;
}

/** Loads page after page while the foot of the list is near. */
export function PagedFooter(props: PagedFooterProps) {
  const { status, onLoadMore, paging = true, showEndLabel = false, endLabel, children } = props;
  const t = useTexts();
  const scrollHost = useScrollHost();
  const footer = useRef<HTMLDivElement>(null);
  const isNear = useRef(false);
  const latest = useLatest({ status, onLoadMore });
  const isVisible = usePageVisible();
  useRetryOnReconnect(paging && status === 'error' && isVisible, onLoadMore);

  useEffect(() => {
    const element = footer.current;
    if (!element || !paging || !('IntersectionObserver' in window)) return;
    const root = scrollHost ?? findScrollParent(element);
    const observer = new IntersectionObserver(
      (entries) => {
        isNear.current = entries.at(-1)?.isIntersecting ?? false;
        if (isNear.current && latest.current.status === 'idle') latest.current.onLoadMore();
      },
      { root, rootMargin: `0px 0px ${pagingMarginPx()}px 0px` },
    );
    observer.observe(element);
    return () => observer.disconnect();
  }, [paging, scrollHost]);

  // The observer reports changes only: a page that left the foot where it was is followed by the next from here.
  useEffect(() => {
    if (status !== 'idle' || !isNear.current) return;
    const frame = requestAnimationFrame(() => {
      const element = footer.current;
      if (!element || latest.current.status !== 'idle') return;
      const root = scrollHost ?? findScrollParent(element);
      const bottom = root ? root.getBoundingClientRect().bottom : window.innerHeight;
      if (element.getBoundingClientRect().top <= bottom + pagingMarginPx()) latest.current.onLoadMore();
    });
    return () => cancelAnimationFrame(frame);
  }, [status, scrollHost]);

  return (
    <>
      {children}
      {paging && (
        <div ref={footer} className="vq-paged" data-state={status}>
          {status === 'loading' && (
            <>
              <Spinner />
              <span className="vq-sr-only" role="status">
                {t('paged.loadingMore')}
              </span>
            </>
          )}
          {status === 'error' && (
            <button type="button" className="vq-paged__retry" onClick={onLoadMore}>
              {t('paged.loadMoreFailed')}
            </button>
          )}
          {status === 'end' && (showEndLabel || endLabel) && <span>{endLabel ?? t('paged.noMore')}</span>}
        </div>
      )}
    </>
  );
}
