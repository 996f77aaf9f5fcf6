import { type KeyboardEvent, useRef } from 'react';
import './lineTabs.css';
import { type Markers, markersOf } from './markers';
import { indexForKey } from './rovingFocus';

interface LineTabsProps<T> extends Markers {
  items: readonly { value: T; label: string }[];
  value: T;
  onChange: (value: T) => void;
  /** accessible name */
  label: string;
}

/** Words under the bar that choose what the page shows. */
export function LineTabs<T extends string>({ items, value, onChange, label, ...markers }: LineTabsProps<T>) {
  const tabs = useRef<(HTMLButtonElement | null)[]>([]);
  const move = (event: KeyboardEvent) => {
    const chosen = items.findIndex((item) => item.value === value);
    const index = indexForKey(event.key, chosen, items.length);
    const next = items[index];
    if (!next) return;
    event.preventDefault();
    tabs.current[index]?.focus();
    onChange(next.value);
  };
  return (
    <div className="vq-tabs" role="tablist" aria-label={label} onKeyDown={move} {...markersOf(markers)}>
      {items.map((item, index) => (
        <button
          key={item.value}
          ref={(tab) => {
            tabs.current[index] = tab;
          }}
          type="button"
          role="tab"
          aria-selected={item.value === value}
          tabIndex={item.value === value ? 0 : -1}
          onClick={() => onChange(item.value)}
        >
          {item.label}
        </button>
      ))}
    </div>
  );
}
