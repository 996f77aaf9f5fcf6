import { ImageOff } from 'lucide-react';
import { resolveImageUrl } from '@/format/mediaUrl';
import { usePictureLoading } from '@/ui/usePictureLoading';
import './stickerImage.css';

interface StickerImageProps {
  src: string;
  /** in full size, whatever `px` says */
  original?: boolean;
  /** the larger side on the screen */
  px?: number;
  /** without one the picture is hidden from screen readers */
  label?: string;
  /** one of hundreds: loaded when it comes near */
  lazy?: boolean;
}

function LoadedSticker({ url, label, lazy }: Pick<StickerImageProps, 'label' | 'lazy'> & { url: string }) {
  const { state, onLoad, onError } = usePictureLoading();
  const name = label ? ({ role: 'img', 'aria-label': label } as const) : ({ 'aria-hidden': true } as const);
  return (
    <span className="vq-stickerimg" data-state={!url ? 'failed' : state === 'loaded' ? 'ready' : state} {...name}>
      {!url || state === 'failed' ? (
        <ImageOff className="vq-icon" />
      ) : (
        <img
          src={url}
          alt=""
          draggable={false}
          loading={lazy ? 'lazy' : undefined}
          decoding="async"
          onLoad={onLoad}
          onError={onError}
        />
      )}
    </span>
  );
}

export function StickerImage({ src, original, px, label, lazy }: StickerImageProps) {
  const url = resolveImageUrl(src, original || !px ? { use: 'original' } : { use: 'thumb', px });
  return <LoadedSticker key={url} url={url} label={label} lazy={lazy} />;
}
