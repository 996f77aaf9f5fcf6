import { ImageOff, Play, VideoOff } from 'lucide-react';
import { type CSSProperties, useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { readCssPx } from '@/base/cssValues';
import { resolveMediaUrl } from '@/format/mediaUrl';
import { MOBILE_NS } from '@/i18n/i18n';
import './media.css';
import { useThumbnail } from './useThumbnail';
import { warmUpPhotoViewer } from './viewerModule';

export interface MediaProps {
  kind?: 'image' | 'video';
  /** as stored in the message or post */
  thumbSrc?: string;
  /** of the picture, when known */
  width?: number;
  height?: number;
  expired?: boolean;
  /** on a video */
  durationText?: string;
  /** accessible name */
  label?: string;
  onOpen?: () => void;
  /** takes the size of its parent instead of its own */
  fill?: boolean;
  /** "contain" shows the picture whole */
  fit?: 'contain';
  /** says a failure with an icon alone */
  compact?: boolean;
  /** shown with an icon in place of the usual word */
  expiredText?: string;
  /** receives `thumbSrc` when it could not be loaded */
  onFailed?: (thumbSrc: string) => void;
}

export interface MediaBox {
  width: number;
  height: number;
}

/** The size of a thumbnail: never enlarged but to the least side, in whole pixels. */
function fitMediaBox(
  width: number | undefined,
  height: number | undefined,
  maxWidth: number,
  maxHeight: number,
  minSide: number,
): MediaBox {
  if (!width || !height || !(width > 0) || !(height > 0)) {
    const side = Math.round(Math.max(minSide, 0.75 * Math.min(maxWidth, maxHeight)));
    return { width: side, height: side };
  }
  const scale = Math.min(maxWidth / width, maxHeight / height, 1);
  const fitted = { width: width * scale, height: height * scale };
  const grow = Math.max(1, minSide / Math.min(fitted.width, fitted.height));
  return {
    width: Math.round(Math.min(fitted.width * grow, maxWidth)),
    height: Math.round(Math.min(fitted.height * grow, maxHeight)),
  };
}

let limits: { maxWidth: number; maxHeight: number; minSide: number } | undefined;

/** The design's limits are the same for every thumbnail: read once. */
function readLimits() {
  if (limits) return limits;
  const maxWidth = readCssPx('--vrel-size-media-thumb-max-width');
  const maxHeight = readCssPx('--vrel-size-media-thumb-max-height');
  const minSide = readCssPx('--vrel-size-media-thumb-min-side');
  if (maxWidth && maxHeight && minSide) limits = { maxWidth, maxHeight, minSide };
  return limits;
}

/** Nothing while the styles have not come. */
export function thumbBoxOf(width: number | undefined, height: number | undefined): MediaBox | undefined {
  const known = readLimits();
  return known && fitMediaBox(width, height, known.maxWidth, known.maxHeight, known.minSide);
}

function boxStyle(width: number | undefined, height: number | undefined): CSSProperties {
  const box = thumbBoxOf(width, height);
  const shape = box ?? (width && height ? { width, height } : { width: 1, height: 1 });
  return { width: box?.width, '--vq-media-ratio': `${shape.width} / ${shape.height}` } as CSSProperties;
}

function ExpiredMedia({ kind, expiredText, style }: MediaProps & { style?: CSSProperties }) {
  const { t } = useTranslation(MOBILE_NS);
  const text = expiredText ?? t('media.expired');
  const Icon = kind === 'video' ? VideoOff : ImageOff;
  return (
    <div className="vq-media" style={style} role="img" aria-label={text} data-expired="true">
      <span className="vq-media__note">
        {expiredText && <Icon className="vq-icon" />}
        <span>{text}</span>
      </span>
    </div>
  );
}

function Thumbnail(props: MediaProps & { thumbSrc: string; style?: CSSProperties }) {
  const { kind = 'image', durationText, label, onOpen, compact, fit, style } = props;
  const { t } = useTranslation(MOBILE_NS);
  const element = useRef<HTMLButtonElement>(null);
  const { phase, failure, pictures, retry } = useThumbnail(element, props);
  useEffect(warmUpPhotoViewer, []);

  const failed = phase === 'failed';
  const retryable = failed && (failure?.retryable ?? true);
  const failureText = t(failure?.textKey ?? 'media.failed');
  const name = failed
    ? retryable
      ? t('media.retry')
      : failureText
    : (label ?? (kind === 'video' ? t('video') : undefined));
  return (
    <button
      ref={element}
      type="button"
      className="vq-media"
      style={style}
      data-state={phase}
      data-fit={fit}
      aria-label={name}
      title={failed && compact ? failureText : undefined}
      onClick={retryable ? retry : onOpen}
    >
      {pictures}
      {failed && (
        <span className="vq-media__note">
          {compact ? (
            <ImageOff className="vq-icon" />
          ) : (
            <>
              <span>{failureText}</span>
              {retryable && <span className="vq-media__retry">{t('media.retry')}</span>}
            </>
          )}
        </span>
      )}
      {kind === 'video' && !failed && (
        <>
          <span className="vq-media__play">
            <Play className="vq-icon" />
          </span>
          {durationText && <span className="vq-media__time">{durationText}</span>}
        </>
      )}
    </button>
  );
}

/** The thumbnail of a picture or video. */
export function Media(props: MediaProps) {
  const { thumbSrc, width, height, expired, fill } = props;
  const style = fill ? undefined : boxStyle(width, height);
  if (expired || !thumbSrc || !resolveMediaUrl(thumbSrc)) return <ExpiredMedia {...props} style={style} />;
  return <Thumbnail {...props} thumbSrc={thumbSrc} style={style} />;
}
