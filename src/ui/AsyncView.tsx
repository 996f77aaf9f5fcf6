/*
 * Shows a skeleton, the content, an empty block or an error block for the status of a load. What
 * is drawn follows a delayed copy of that status, kept by useSteadyStatus, so that quick loads do
 * not flicker. Retrying on reconnect goes by the real status instead, and only while the page is
 * in view. The delays are read from CSS variables at the moment they are needed.
 */
import { CloudOff, RotateCw } from 'lucide-react';
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { readCssTime } from '@/base/cssValues';
import { useRetryOnReconnect } from '@/base/useRetryOnReconnect';
import { usePageVisible } from '@/mobile/shell/frame/pageContext';
import './asyncView.css';
import { EmptyBlock, type EmptyBlockProps } from './EmptyBlock';
import { useTexts } from './useTexts';

export type AsyncStatus = 'loading' | 'data' | 'empty' | 'error';

interface AsyncViewProps {
  status: AsyncStatus;
  skeleton?: ReactNode;
  /**
   * Without it the status "empty" draws no block at all.
   */
  empty?: EmptyBlockProps;
  errorIcon?: ReactNode;
  errorTitleKey?: string;
  /** "" for none */
  errorDescriptionKey?: string;
  /** also runs by itself when the connection is back, and the page in view */
  onRetry?: () => void;
  /** nothing retries by itself */
  onlyByTap?: boolean;
  /** fills the rest of the page and centres its blocks there */
  fill?: boolean;
  /** stays above the blocks when filling */
  above?: ReactNode;
  /** shows the skeleton at once */
  instant?: boolean;
  slot?: string;
  children?: ReactNode;
}

/** Short loads show no skeleton at all; one that was shown stays for a moment. */
function useSteadyStatus(status: AsyncStatus, instant: boolean) {
  const [shown, setShown] = useState(status);
  // Starts quiet when loading, so that the very first paint already holds the skeleton back.
  const [isQuiet, setIsQuiet] = useState(status === 'loading' && !instant);
  // When the skeleton of the latest load appeared; null if that load has not shown one.
  const skeletonSince = useRef<number | null>(null);
  // A layout effect runs before the browser paints, so a new status is applied without a frame of
  // the old one in between.
  useLayoutEffect(() => {
    const showSkeleton = () => {
      setIsQuiet(false);
      skeletonSince.current = performance.now();
    };
    if (status === 'loading') {
      setShown('loading');
      if (instant) {
        showSkeleton();
        return;
      }
      setIsQuiet(true);
      skeletonSince.current = null;
      // If the load ends or the view unmounts earlier, the cleanup stops this timer and the
      // skeleton never appears.
      const timer = setTimeout(showSkeleton, readCssTime('--vrel-duration-default', 0));
      return () => clearTimeout(timer);
    }
    const since = skeletonSince.current;
    // What is left of the skeleton's minimum time. With a minimum of 400 ms, a skeleton shown at
    // 1000 and a load done at 1150, 250 ms remain; done at 1500 it gives -100 and the result shows
    // at once. A load that showed no skeleton has nothing to wait for.
    const rest = since === null ? 0 : since + readCssTime('--vrel-duration-skeleton-min', 0) - performance.now();
    if (rest <= 0) {
      setShown(status);
      return;
    }
    // "loading" stays on show until then. If the status changes meanwhile, the cleanup drops this
    // timer and the rest is worked out anew.
    const timer = setTimeout(() => setShown(status), rest);
    return () => clearTimeout(timer);
  }, [status, instant]);
  // A quick load ends without resetting isQuiet, so it counts only while loading is on show.
  return { shown, isQuiet: isQuiet && shown === 'loading' };
}

export function AsyncView(props: AsyncViewProps) {
  const { status, skeleton, empty, onRetry, fill, above, instant = false, slot = 'content', children } = props;
  const { errorTitleKey = 'ui.async.errorTitle', errorDescriptionKey = 'uirLoadFailedDesc' } = props;
  const { errorIcon = <CloudOff className="vq-icon" />, onlyByTap = false } = props;
  const t = useTexts();
  const { shown, isQuiet } = useSteadyStatus(status, instant);
  const isVisible = usePageVisible();
  useRetryOnReconnect(status === 'error' && isVisible && !onlyByTap, () => onRetry?.());
  // Spread before the props in empty, so a caller's own placement there wins.
  const place = fill ? ({ above, centerIn: 'remaining' } as const) : { inline: true };

  const block =
    shown === 'error' ? (
      <EmptyBlock
        icon={errorIcon}
        titleKey={errorTitleKey}
        descriptionKey={errorDescriptionKey || undefined}
        action={onRetry && { labelKey: 'retry', onClick: onRetry, icon: <RotateCw className="vq-icon" /> }}
        {...place}
      />
    ) : (
      shown === 'empty' && empty && <EmptyBlock {...place} {...empty} />
    );

  // A quiet load still renders the skeleton and the status text; data-quiet only marks it for the
  // style sheet. The children are mounted for "data" alone, so going back to loading unmounts them
  // and their state is lost.
  return (
    <div
      className="vq-async"
      data-async={shown}
      data-fill={fill ? 'true' : undefined}
      data-quiet={isQuiet ? 'true' : undefined}
      aria-busy={shown === 'loading'}
    >
      {shown === 'loading' && (
        <>
          {fill && above}
          <span className="vq-sr-only" role="status">
            {t('ui.loading')}
          </span>
        </>
      )}
      {shown === 'loading' || shown === 'data' ? (
        <div className="vq-async__slot" data-async-slot={slot}>
          {shown === 'data' ? children : skeleton}
        </div>
      ) : (
        block
      )}
    </div>
  );
}
