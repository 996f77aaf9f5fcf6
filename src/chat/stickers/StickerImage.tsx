import { ImageOff } from 'lucide-react';
import { useState } from 'react';
import { resolveImageUrl } from '@/format/mediaUrl';
import './stickerImage.css';

interface StickerImageProps {
  src: string;
  /** in full size, whatever `px` says */
  original?: boolean;
  /** the larger side on the screen */
  px?: number;
  /** without one the picture is hidden from screen readers */
  label?: string;
}

export function StickerImage({ src, original, px, label }: StickerImageProps) {
  const url = resolveImageUrl(src, original || !px ? { use: 'original' } : { use: 'thumb', px });
  const [settled, setSettled] = useState<{ url: string; state: 'ready' | 'failed' }>();
  const state = url ? (settled?.url === url ? settled.state : 'loading') : 'failed';
  const name = label ? ({ role: 'img', 'aria-label': label } as const) : ({ 'aria-hidden': true } as const);
  return (
    <span className="vq-stickerimg" data-state={state} {...name}>
      {state === 'failed' ? (
        <ImageOff className="vq-icon" />
      ) : (
        <img
          src={url}
          alt=""
          draggable={false}
          decoding="async"
          onLoad={() => setSettled({ url, state: 'ready' })}
          onError={() => setSettled({ url, state: 'failed' })}
        />
      )}
    </span>
  );
}
