import { type ReactNode, type RefObject, type SyntheticEvent, useEffect, useState } from 'react';
import { clamp } from '@/base/numbers';
import { useLatest } from '@/base/useLatest';
import { resolveImageUrl, resolveMediaUrl } from '@/format/mediaUrl';
import { noteSharperPicture, noteShownPicture, shownPictureOf } from '@/ui/shownPictures';
import { usePictureRetry } from '@/ui/usePictureLoading';
import type { Size } from './drawScaled';
import { acquireLocalThumb, isBlobUrl, thumbPxFor } from './localThumbs';
import type { MediaProps } from './Media';
import { isMediaProcessError, isRetryableMediaError, MEDIA_ERROR_KEYS } from './mediaErrors';
import { withRetryMark } from './retryMark';
import { isTooLargeToMove, StillPicture } from './StillPicture';

/** A thumbnail this near to the screen is loaded. */
const NEAR = '240px 0px';
/** The object storage scales pictures up to this side. */
const MAX_SCALED_PX = 1024;
const MAX_PIXEL_RATIO = 3;
/** So much larger than it comes a picture may show. */
const MAX_ENLARGED = 1.5;

interface Failure {
  textKey: string;
  retryable: boolean;
}

interface Load {
  /** what it is a picture of */
  url: string;
  phase: 'loading' | 'ready' | 'failed';
  /** time of the last retry */
  retriedAt: number;
  /** what the picture element shows */
  src?: string;
  /** of the thumbnail, once it is near the screen */
  shownSide?: number;
  /** what `shownSide` takes into account of a long picture */
  shape?: number;
  /** loaded, and shown as a still copy */
  tooLarge?: HTMLImageElement;
  failure?: Failure;
  /** stays until the next picture covers it: a photo does not vanish when its upload is done */
  before?: string;
}

/** A picture that has been on the screen before is there at once. */
const startLoad = (url: string, before = shownPictureOf(url)): Load => ({
  url,
  phase: 'loading',
  retriedAt: 0,
  before,
});

/**
 * Once, when the element comes near the screen, with the size that it has there: to measure it now would lay the page
 * out between two frames. Gives the function that stops waiting.
 */
function whenNear(element: HTMLElement, callback: (box: DOMRectReadOnly) => void): () => void {
  if (typeof IntersectionObserver === 'undefined') {
    callback(element.getBoundingClientRect());
    return () => {};
  }
  // `scrollMargin` counts inside a scrolling list; browsers that don't know it load a little later
  const margins = { rootMargin: NEAR, scrollMargin: NEAR };
  const observer = new IntersectionObserver((entries) => {
    const near = entries.find(({ isIntersecting }) => isIntersecting);
    if (!near) return;
    observer.disconnect();
    callback(near.boundingClientRect);
  }, margins);
  observer.observe(element);
  return () => observer.disconnect();
}

const pixelRatio = () => window.devicePixelRatio || 1;
const usefulRatio = () => clamp(pixelRatio(), 1, MAX_PIXEL_RATIO);

/** How many times the longer side is the shorter one, by URL: posts don't say it, their pictures do. */
const longShapes = new Map<string, number>();

/** The longer side in which a picture has to come to fill the element. */
function shownSideOf(box: Size, { width, height, fit }: MediaProps, shape = 1): number {
  const largestUseful = MAX_SCALED_PX / usefulRatio();
  const scales = width && height ? [box.width / width, box.height / height] : [];
  const scale = fit === 'contain' ? Math.min(...scales) : Math.max(...scales);
  const side = scales.length > 0 ? scale * Math.max(width ?? 0, height ?? 0) : Math.max(box.width, box.height) * shape;
  return Math.floor(Math.min(side, largestUseful));
}

/** The storage scales by the longer side: the other one of a long picture may be far too short for its place. */
function isTooNarrow({ width, height }: Size, shownSide: number): boolean {
  const needed = shownSide * usefulRatio();
  return Math.max(width, height) >= needed && Math.min(width, height) * MAX_ENLARGED < needed;
}

/** The picture on the screen stays until then. */
function whenLoaded(src: string, callback: () => void): void {
  const picture = new Image();
  picture.onload = callback;
  picture.src = src;
}

/** Loads the picture of a thumbnail in the size in which it is shown. */
export function useThumbnail(element: RefObject<HTMLElement | null>, props: MediaProps & { thumbSrc: string }) {
  const { kind = 'image', thumbSrc, onFailed } = props;
  const url = resolveMediaUrl(thumbSrc);
  const isLocal = kind === 'image' && isBlobUrl(url);
  const [load, setLoad] = useState(() => startLoad(url));
  if (load.url !== url) setLoad(startLoad(url, load.phase === 'ready' ? load.src : load.before));

  const latest = useLatest(props);
  const { retriedAt } = load;
  useEffect(() => {
    const shown = element.current;
    if (!shown) return;
    const update = (patch: Partial<Load>) =>
      setLoad((now) => (now.url === url && now.retriedAt === retriedAt ? { ...now, ...patch } : now));
    if (!isLocal) {
      return whenNear(shown, (box) => {
        const shape = longShapes.get(url);
        const px = shownSideOf(box, latest.current, shape);
        const src = resolveImageUrl(thumbSrc, { use: 'thumb', px: px > 0 ? px : undefined });
        const shownBefore = retriedAt ? undefined : shownPictureOf(url);
        // Of a long picture the sharper copy may not have come yet.
        if (shownBefore && (shownBefore === src || shape)) {
          update({ src: shownBefore, shownSide: px, shape, phase: 'ready', before: undefined });
          if (shownBefore === src) return;
          whenLoaded(src, () => update({ src, phase: 'loading', before: shownBefore, tooLarge: undefined }));
        } else update({ src: retriedAt ? withRetryMark(src, retriedAt) : src, shownSide: px, shape });
      });
    }
    const px = thumbPxFor(Math.max(shown.offsetWidth, shown.offsetHeight), pixelRatio());
    const thumb = acquireLocalThumb(url, px);
    let released = false;
    thumb.promise.then(
      (src) => !released && update({ src }),
      (error) => {
        if (released) return;
        const code = isMediaProcessError(error) ? error.code : undefined;
        const failure = code && { textKey: MEDIA_ERROR_KEYS[code], retryable: isRetryableMediaError(code) };
        update({ phase: 'failed', failure });
        latest.current.onFailed?.(thumbSrc);
      },
    );
    return () => {
      released = true;
      thumb.release();
    };
  }, [element, url, thumbSrc, isLocal, retriedAt]);

  const { phase, src, before, failure, shownSide, shape, tooLarge } = load;
  const enlarge = ({ width, height }: Size, side: number) => {
    const longShape = Math.max(width, height) / Math.min(width, height);
    longShapes.set(url, longShape);
    const largerSide = shownSideOf({ width: side, height: side }, {}, longShape);
    const largerSrc = resolveImageUrl(thumbSrc, { use: 'thumb', px: largerSide });
    // what is asked for in one size only, or is the largest already
    if (largerSrc === src) return;
    const shown = { src: largerSrc, shownSide: largerSide, shape: longShape, before: src, tooLarge: undefined };
    whenLoaded(largerSrc, () => {
      noteSharperPicture(url, largerSrc);
      setLoad((now) => (now.src === src ? { ...now, ...shown, phase: 'loading' } : now));
    });
  };
  const onLoad = ({ currentTarget: picture }: SyntheticEvent<HTMLImageElement>) => {
    const { naturalWidth: width, naturalHeight: height } = picture;
    const isShapeKnown = isLocal || latest.current.width || latest.current.fit === 'contain' || shape;
    if (shownSide && !isShapeKnown && isTooNarrow({ width, height }, shownSide)) enlarge({ width, height }, shownSide);
    if (src && !isLocal) noteShownPicture(url, src);
    const still =
      shownSide && isTooLargeToMove({ width, height }, shownSide) ? { tooLarge: picture, before: undefined } : {};
    setLoad((now) => (now.src === src ? { ...now, phase: 'ready', ...still } : now));
  };
  /** The new picture covers the one before it only now. */
  const onShown = () => setLoad((now) => (now.src === src ? { ...now, before: undefined } : now));
  const onError = () => {
    setLoad((now) => (now.src === src ? { ...now, phase: 'failed', failure: undefined, before: undefined } : now));
    if (!isLocal) onFailed?.(thumbSrc);
  };
  const pictures: ReactNode = phase !== 'failed' && (
    <>
      {before && before !== src && (
        <img
          key={before}
          src={before}
          alt=""
          data-shown="true"
          draggable={false}
          decoding="sync"
          onError={src ? undefined : onError}
        />
      )}
      {tooLarge && <StillPicture picture={tooLarge} shownSide={shownSide ?? 0} />}
      {src && !tooLarge && (
        <img
          key={src}
          src={src}
          alt=""
          data-shown={phase === 'ready' ? 'true' : undefined}
          draggable={false}
          decoding="async"
          onLoad={onLoad}
          onTransitionEnd={onShown}
          onError={onError}
        />
      )}
    </>
  );
  const retry = () => setLoad({ ...startLoad(url), retriedAt: Date.now() });
  usePictureRetry(phase === 'failed' && !isLocal, retry);
  return { phase, failure, pictures, retry };
}
