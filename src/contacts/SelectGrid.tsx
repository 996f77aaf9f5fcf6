import type { CSSProperties, ReactNode } from 'react';
import { type Markers, markersOf } from '@/ui/markers';
import './selectGrid.css';

interface SelectGridItem<T> {
  value: T;
  label: string;
  icon: ReactNode;
  testId?: string;
  disabled?: boolean;
}

interface SelectGridProps<T> extends Markers {
  items: readonly SelectGridItem<T>[];
  value: T | undefined;
  /** undefined when the chosen cell was tapped again */
  onChange: (value: T | undefined) => void;
  columns?: number;
  deselectable?: boolean;
  disabled?: boolean;
  label: string;
}

/** Cells with an icon and a word, of which one can be chosen. */
export function SelectGrid<T extends string | number>(props: SelectGridProps<T>) {
  const { items, value, onChange, columns = 5, deselectable = true, disabled, label } = props;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be laid out as a grid everywhere
    <div
      className="vq-selgrid"
      role="group"
      aria-label={label}
      style={{ '--vq-selgrid-columns': columns } as CSSProperties}
      {...markersOf(props)}
    >
      {items.map((item) => {
        const isChosen = item.value === value;
        return (
          <button
            key={item.value}
            type="button"
            className="vq-selgrid__cell"
            aria-pressed={isChosen}
            disabled={disabled || item.disabled}
            data-testid={item.testId}
            onClick={() => {
              if (!isChosen) onChange(item.value);
              else if (deselectable) onChange(undefined);
            }}
          >
            {item.icon}
            <span className="vq-cut2">{item.label}</span>
          </button>
        );
      })}
    </div>
  );
}
