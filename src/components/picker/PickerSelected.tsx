/*
 * Shows what is picked in two places: a strip of small avatars, and a sheet with a row for each
 * item. Both get the items and the remove callback from the caller and keep no selection; the
 * strip merely holds on to removed items for the length of a fade. The sheet is opened by a call,
 * but its rows are drawn through a portal by the component that uses the hook, so they follow the
 * selection while it is open.
 */
import { X } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { type FormSheetHandle, showFormSheet } from '@/ui/feedback';
import { IconButton } from '@/ui/IconButton';
import { ListRow } from '@/ui/ListRow';
import { motionDurationMs } from '@/ui/motion';
import { useTexts } from '@/ui/useTexts';
import './pickerSelected.css';
import { PickerAvatar } from './PickerRow';
import type { PickerItem } from './pickerRegistry';

interface SelectedProps {
  /** in the order of picking */
  items: PickerItem[];
  onRemove: (item: PickerItem) => void;
}

/** The items and those that were just removed, which fade out where they stood. */
function useFadingItems(items: PickerItem[]): PickerItem[] {
  // Trails behind `items` by one fade, which is how a removed item can still be drawn.
  const [before, setBefore] = useState(items);
  useEffect(() => {
    const timer = setTimeout(() => setBefore(items), motionDurationMs('--vrel-duration-default'));
    return () => clearTimeout(timer);
  }, [items]);
  // With `before` as a, b and `items` as b, c the result is a, b, c: a keeps its place at the
  // front until the timer replaces `before` with b, c.
  const known = new Set(before.map(({ id }) => id));
  return [...before, ...items.filter(({ id }) => !known.has(id))];
}

/** What is picked, as a line of small avatars. */
export function PickerSelectedStrip({ items, onRemove }: SelectedProps) {
  const t = useTexts();
  const strip = useRef<HTMLDivElement>(null);
  const shown = useFadingItems(items);
  const count = useRef(items.length);
  useEffect(() => {
    // Only growth scrolls the strip to its end, where the new avatar stands; a removal leaves it
    // where the user is looking.
    const isGrown = items.length > count.current;
    count.current = items.length;
    if (!isGrown) return;
    const frame = requestAnimationFrame(() => strip.current?.scrollTo({ left: strip.current.scrollWidth }));
    return () => cancelAnimationFrame(frame);
  }, [items]);

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for a form
    <div
      ref={strip}
      className="vq-pk-strip"
      role="group"
      aria-label={t('picker.selected')}
      data-vq="picker.selected_row"
      data-open={items.length > 0 ? 'true' : undefined}
    >
      {shown.map((item) => {
        // A leaving avatar is disabled because the callback may be a toggle, as on the picker
        // page: a second tap during the fade would pick the item again.
        const isLeaving = !items.some(({ id }) => id === item.id);
        return (
          <button
            key={item.id}
            type="button"
            aria-label={t('picker.deselect', { name: item.name })}
            disabled={isLeaving}
            data-leaving={isLeaving ? 'true' : undefined}
            onClick={() => onRemove(item)}
          >
            <PickerAvatar item={item} size="sm" />
            <span className="vq-pk-strip__remove" aria-hidden="true">
              <X className="vq-icon" />
            </span>
          </button>
        );
      })}
    </div>
  );
}

interface PanelProps extends SelectedProps {
  countKey: string;
}

function PickerSelectedPanel({ items, countKey, onRemove }: PanelProps) {
  const t = useTexts();
  return (
    <>
      <p className="vq-pk-panel__count" role="status">
        {t(countKey, { v1: items.length })}
      </p>
      {items.map((item) => (
        <div key={item.id} className="vq-pk-panel__row">
          <ListRow size="lg" leading={<PickerAvatar item={item} size="md" />} title={item.name} />
          <IconButton label={t('picker.deselect', { name: item.name })} onClick={() => onRemove(item)}>
            <X className="vq-icon" />
          </IconButton>
        </div>
      ))}
    </>
  );
}

/** A sheet with all that is picked; it closes when nothing is left. The node must be rendered for it to have rows. */
export function useSelectedPanel(props: PanelProps) {
  const t = useTexts();
  // State and not a ref, because the portal needs another render once the sheet has mounted its
  // element. When that element is unmounted React sets this to null, and the panel goes with it.
  const [place, setPlace] = useState<HTMLElement | null>(null);
  const sheet = useRef<FormSheetHandle | null>(null);
  const isEmpty = props.items.length === 0;
  useEffect(() => {
    if (isEmpty) sheet.current?.close();
  }, [isEmpty]);
  // The rows come from this component, so the sheet must not stay open after it is gone.
  useEffect(() => () => sheet.current?.close(), []);

  const open = () => {
    sheet.current = showFormSheet({ ariaLabel: t('picker.selected'), content: <div ref={setPlace} /> });
  };
  return { open, panel: place && createPortal(<PickerSelectedPanel {...props} />, place) };
}
