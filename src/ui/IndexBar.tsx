import { type PointerEvent, useRef } from 'react';
import { haptics } from '@/base/haptics';
import { clamp } from '@/base/numbers';
import { useTexts } from './useTexts';

interface IndexBarProps {
  letters: string[];
  /** the letter under the finger */
  active: string | null;
  onActiveChange: (letter: string | null) => void;
  onJump: (letter: string) => void;
  vqId?: string;
}

/** The letters at the edge of a list: tap one, or move over them. */
export function IndexBar({ letters, active, onActiveChange, onJump, vqId }: IndexBarProps) {
  const t = useTexts();
  const lastPicked = useRef<string | null>(null);
  const isScrubbing = useRef(false);

  const pick = (event: PointerEvent<HTMLElement>) => {
    const { top, height } = event.currentTarget.getBoundingClientRect();
    if (height <= 0) return;
    const index = Math.floor(((event.clientY - top) / height) * letters.length);
    const letter = letters[clamp(index, 0, letters.length - 1)];
    if (!letter || letter === lastPicked.current) return;
    lastPicked.current = letter;
    onActiveChange(letter);
    onJump(letter);
    haptics.selection();
  };
  const end = () => {
    isScrubbing.current = false;
    lastPicked.current = null;
    onActiveChange(null);
  };

  return (
    <div
      className="vq-ixl__bar"
      role="toolbar"
      aria-orientation="vertical"
      aria-label={t('indexed.bar')}
      data-vq-role="ixl-bar"
      data-vq={vqId}
      onPointerDown={(event) => {
        if (event.button !== 0) return;
        event.preventDefault();
        event.currentTarget.setPointerCapture(event.pointerId);
        isScrubbing.current = true;
        pick(event);
      }}
      onPointerMove={(event) => {
        if (isScrubbing.current) pick(event);
      }}
      onPointerUp={end}
      onPointerCancel={end}
      onLostPointerCapture={end}
      onContextMenu={(event) => event.preventDefault()}
    >
      {letters.map((letter) => (
        <button
          key={letter}
          type="button"
          className="vq-ixl__letter"
          data-vq-role="ixl-letter"
          data-active={letter === active ? 'true' : undefined}
          aria-label={t('indexed.jumpTo', { letter })}
          onClick={(event) => {
            // a pointer has jumped already; keys and screen readers come without one
            if (event.detail === 0) onJump(letter);
          }}
        >
          {letter}
        </button>
      ))}
    </div>
  );
}
