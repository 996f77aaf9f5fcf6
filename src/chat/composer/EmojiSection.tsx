import { type CSSProperties, memo, useEffect, useRef, useState } from 'react';

const KEYS_A_ROW = 8;
/** Few enough to be drawn within a frame on a slow phone. */
const KEYS_A_BLOCK = 6 * KEYS_A_ROW;

/** Rows of keys, which are drawn when they come near: a fling passes more than a thousand of them. */
function EmojiBlock({ emojis, isFirst }: { emojis: readonly string[]; isFirst: boolean }) {
  const grid = useRef<HTMLDivElement>(null);
  const [isDrawn, setIsDrawn] = useState(isFirst);
  useEffect(() => {
    if (isDrawn || !grid.current) return;
    const observer = new IntersectionObserver(
      (entries) => entries.some(({ isIntersecting }) => isIntersecting) && setIsDrawn(true),
      { root: grid.current.closest('.vq-scroll'), rootMargin: '100% 0px' },
    );
    observer.observe(grid.current);
    return () => observer.disconnect();
  }, [isDrawn]);
  return (
    <div
      ref={grid}
      className="vq-emoji__grid"
      style={{ '--rows': Math.ceil(emojis.length / KEYS_A_ROW) } as CSSProperties}
    >
      {isDrawn &&
        emojis.map((emoji) => (
          <button key={emoji} type="button" className="vq-emoji__key" data-vq-role="emoji-key" aria-label={emoji}>
            {emoji}
          </button>
        ))}
    </div>
  );
}

interface EmojiSectionProps {
  id: string;
  label: string;
  emojis: readonly string[];
  isFirst: boolean;
}

/** Drawn once for good, whatever moves in the panel: whoever holds it hears the taps. */
export const EmojiSection = memo(function EmojiSection({ id, label, emojis, isFirst }: EmojiSectionProps) {
  const blocks = Array.from({ length: Math.ceil(emojis.length / KEYS_A_BLOCK) }, (_, index) =>
    emojis.slice(index * KEYS_A_BLOCK, (index + 1) * KEYS_A_BLOCK),
  );
  return (
    <section data-section={id}>
      <h3 className="vq-emoji__label">{label}</h3>
      {blocks.map((block, index) => (
        <EmojiBlock key={block[0]} emojis={block} isFirst={isFirst && index === 0} />
      ))}
    </section>
  );
});
