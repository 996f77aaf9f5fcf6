/*
 * Lays out stickers as a grid of buttons: a tap sends one, a long press shows it large. There is
 * one preview for the whole grid: a cell measures itself with `previewOf` and passes the result up
 * through `show`, and `useStickerPreview` draws it and waits for the press to end. The same state
 * goes back down to mark the pressed cell.
 */
import { type ReactNode, useEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { useTranslation } from 'react-i18next';
import { readCssPx } from '@/base/cssValues';
import { StickerImage } from '@/chat/stickers/StickerImage';
import type { StickerItem } from '@/chat/stickers/stickerApi';
import { MOBILE_NS } from '@/i18n/i18n';
import { useLongPress } from '@/ui/pressShield';
import './stickerGrid.css';

interface Preview {
  sticker: StickerItem;
  left: number;
  top: number;
}

/** Above the cell, or below it where there is no room, and never over the edge of the screen. */
function previewOf(sticker: StickerItem, cell: HTMLElement): Preview {
  const gap = readCssPx('--vrel-space-sm') ?? 8;
  // The sticker with a gap on both sides: 160 + 2 * 8 = 176 with the fallback values.
  const size = (readCssPx('--vrel-size-sticker-preview') ?? 160) + 2 * gap;
  const { left, top, bottom, width } = cell.getBoundingClientRect();
  // At 176, a cell 80 wide at left 10 gives 10 - 48 = -38, which is raised to the gap of 8. In a
  // window 400 wide, nothing starts beyond 400 - 176 - 8 = 216. Upwards there is room from a cell
  // top of 192 on: 192 - 176 - 8 leaves 8.
  const centred = left + (width - size) / 2;
  return {
    sticker,
    left: Math.max(gap, Math.min(centred, window.innerWidth - size - gap)),
    top: top >= size + 2 * gap ? top - size - gap : bottom + gap,
  };
}

/** Shows a sticker large until the finger lifts. */
function useStickerPreview() {
  const { t } = useTranslation(MOBILE_NS);
  const [preview, setPreview] = useState<Preview>();
  // A boolean, so that the effect sets its listeners once per opening and not again when the
  // preview is replaced.
  const isOpen = preview !== undefined;
  useEffect(() => {
    if (!isOpen) return;
    const listening = new AbortController();
    const close = () => setPreview(undefined);
    // before anything on the page can keep the event to itself
    for (const end of ['touchend', 'touchcancel', 'mouseup', 'blur']) {
      // With capture, the blur of an element within the page arrives here too, not just that of
      // the window.
      window.addEventListener(end, close, { capture: true, signal: listening.signal });
    }
    // Removes all four listeners at once, on closing as well as on unmounting.
    return () => listening.abort();
  }, [isOpen]);
  // Drawn into the body, where the scrolling grid cannot clip it.
  const element =
    preview &&
    createPortal(
      <div
        className="vq-stk__preview"
        role="img"
        aria-label={t('panels.stickerPreview')}
        data-vq="chat.emoji_panel.sticker_preview"
        data-testid="sticker-preview"
        style={{ left: preview.left, top: preview.top }}
      >
        <StickerImage src={preview.sticker.url} original />
      </div>,
      document.body,
    );
  // The grid compares `previewed` by identity, so it has to be the very object from `items`.
  return { previewed: preview?.sticker, element, show: setPreview };
}

interface StickerCellProps {
  sticker: StickerItem;
  isPreviewed: boolean;
  onSend: (sticker: StickerItem) => void;
  onPreview: (preview: Preview) => void;
}

function StickerCell({ sticker, isPreviewed, onSend, onPreview }: StickerCellProps) {
  const { t } = useTranslation(MOBILE_NS);
  // The cell is measured when the press fires, not at render, so earlier scrolling does no harm.
  const longPress = useLongPress((cell) => onPreview(previewOf(sticker, cell)));
  return (
    <button
      type="button"
      className="vq-stk__cell"
      data-vq-role="stk-cell"
      data-pressed={isPreviewed || undefined}
      aria-label={t('sticker')}
      onClick={() => onSend(sticker)}
      {...longPress}
    >
      <StickerImage src={sticker.thumbUrl ?? sticker.url} px={readCssPx('--vrel-size-sticker-grid-cell')} lazy />
    </button>
  );
}

interface StickerGridProps {
  title: string;
  items: readonly StickerItem[];
  /** in place of the stickers when there are none */
  emptyText: string;
  onSend: (sticker: StickerItem) => void;
  /** further cells before and after the stickers */
  before?: ReactNode;
  /**
   * Drawn even when `items` is empty, as is `before`, which `FavoritesTab` needs for adding the
   * first sticker.
   */
  after?: ReactNode;
}

/** Stickers to tap; a long press looks at one first. */
export function StickerGrid({ title, items, emptyText, onSend, before, after }: StickerGridProps) {
  const { previewed, element, show } = useStickerPreview();
  return (
    <div className="vq-stk vq-scroll">
      <h3 className="vq-emoji__label">{title}</h3>
      <div className="vq-stk__grid">
        {before}
        {items.map((sticker) => (
          <StickerCell
            key={sticker.id}
            sticker={sticker}
            isPreviewed={sticker === previewed}
            onSend={onSend}
            onPreview={show}
          />
        ))}
        {after}
      </div>
      {items.length === 0 && <p className="vq-stk__note">{emptyText}</p>}
      {element}
    </div>
  );
}

/**
 * Built once; the numbers 0 to 11 serve as keys.
 */
const SKELETON_CELLS = Array.from({ length: 12 }, (_, cell) => cell);

export function StickerGridSkeleton() {
  return (
    <div className="vq-stk vq-scroll">
      <div className="vq-stk__grid" data-loading="true">
        {SKELETON_CELLS.map((cell) => (
          <span key={cell} className="vq-skel vq-skel--rect" />
        ))}
      </div>
    </div>
  );
}
