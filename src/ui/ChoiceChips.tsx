import { type KeyboardEvent, useEffect, useRef } from 'react';
import './choiceChips.css';
import { type Markers, markersOf } from './markers';
import { arrowKeyStep, nextEnabledIndex } from './rovingFocus';

interface ChoiceChip<T> {
  value: T;
  label: string;
  disabled?: boolean;
  vqId?: string;
}

interface ChoiceChipsBase<T> extends Markers {
  items: ChoiceChip<T>[];
  value: T | undefined;
  disabled?: boolean;
  /** one line that scrolls, or as many lines as needed */
  layout?: 'wrap' | 'scroll';
  size?: 'sm' | 'md';
  ariaLabel?: string;
  ariaLabelledBy?: string;
}

type ChoiceChipsProps<T> = ChoiceChipsBase<T> &
  (
    | { deselectable?: false; onChange: (value: T) => void }
    | { deselectable: true; onChange: (value: T | undefined) => void }
  );

export function ChoiceChips<T extends string | number>(props: ChoiceChipsProps<T>) {
  const { items, value, disabled = false, layout = 'wrap', size = 'md' } = props;
  const chips = useRef<(HTMLButtonElement | null)[]>([]);
  const enabled = items.map((item) => !disabled && !item.disabled);
  const selected = items.findIndex((item) => item.value === value);
  const tabStop = enabled[selected] ? selected : enabled.indexOf(true);

  useEffect(() => {
    if (layout === 'scroll') chips.current[selected]?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }, [layout, selected]);

  const press = (item: ChoiceChip<T>) => {
    if (item.value !== value) props.onChange(item.value);
    else if (props.deselectable) props.onChange(undefined);
  };
  const move = (event: KeyboardEvent<HTMLElement>) => {
    const step = arrowKeyStep(event.key, false);
    if (props.deselectable || !step) return;
    const focused = chips.current.indexOf(document.activeElement as HTMLButtonElement | null);
    const index = nextEnabledIndex(enabled, focused >= 0 ? focused : Math.max(selected, 0), step);
    const item = items[index];
    if (!item) return;
    event.preventDefault();
    chips.current[index]?.focus();
    props.onChange(item.value);
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it always has a role
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: see above
    <div
      className="vq-cc"
      role={props.deselectable ? 'group' : 'radiogroup'}
      aria-label={props.ariaLabel}
      aria-labelledby={props.ariaLabelledBy}
      data-layout={layout === 'scroll' ? 'scroll' : undefined}
      data-size={size === 'sm' ? 'sm' : undefined}
      data-disabled={disabled ? 'true' : undefined}
      onKeyDown={move}
      {...markersOf(props)}
    >
      {items.map((item, index) => {
        const isSelected = index === selected;
        const state = props.deselectable
          ? { 'aria-pressed': isSelected }
          : { role: 'radio', 'aria-checked': isSelected, tabIndex: index === tabStop ? 0 : -1 };
        return (
          <button
            key={item.value}
            ref={(chip) => {
              chips.current[index] = chip;
            }}
            type="button"
            className="vq-cc__chip"
            data-selected={isSelected ? 'true' : undefined}
            data-vq={item.vqId}
            disabled={!enabled[index]}
            onClick={() => press(item)}
            {...state}
          >
            <span className="vq-cut">{item.label}</span>
          </button>
        );
      })}
    </div>
  );
}
