/*
 * A list of rows of which one can be chosen, by tap or by arrow key. The choice belongs to the
 * caller: the group derives the selected row from `value` and reports a new one through
 * `onChange`. Only one row at most is in the tab order, and the arrow keys move focus and choice
 * together, using the row elements collected by index.
 */
import { Check } from 'lucide-react';
import { type KeyboardEvent, type Ref, useRef } from 'react';
import './listRow.css';
import { type Markers, markersOf } from './markers';
import { arrowKeyStep, nextEnabledIndex } from './rovingFocus';
import { StatusTag } from './StatusTag';

interface RadioOption<T> {
  value: T;
  label: string;
  /** a short tag after the label */
  tag?: string;
  subtitle?: string;
  disabled?: boolean;
  vqId?: string;
}

interface RadioRowProps extends Markers {
  ref?: Ref<HTMLButtonElement>;
  label: string;
  tag?: string;
  subtitle?: string;
  selected: boolean;
  onSelect: () => void;
  disabled?: boolean;
  tabIndex?: number;
}

interface RadioGroupProps<T> extends Markers {
  options: RadioOption<T>[];
  value: T | undefined;
  onChange: (value: T) => void;
  ariaLabel?: string;
  ariaLabelledBy?: string;
  disabled?: boolean;
}

function RadioRow(props: RadioRowProps) {
  const { ref, label, tag, subtitle, selected, onSelect, disabled, tabIndex } = props;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a row of several lines, drawn as the other rows
    <button
      ref={ref}
      type="button"
      className="vq-lrow vq-srow"
      role="radio"
      aria-checked={selected}
      disabled={disabled}
      tabIndex={tabIndex}
      onClick={onSelect}
      {...markersOf(props)}
    >
      <span className="vq-lrow__main">
        <span className="vq-lrow__title">
          <span className="vq-lrow__name">{label}</span>
          {tag && <StatusTag tone="brand" label={tag} />}
        </span>
        {subtitle && (
          <span className="vq-lrow__sub" data-lines="2">
            {subtitle}
          </span>
        )}
      </span>
      {selected && (
        <span className="vq-srow__check" aria-hidden="true">
          <Check className="vq-icon" />
        </span>
      )}
    </button>
  );
}

export function RadioGroup<T extends string | number>(props: RadioGroupProps<T>) {
  const { options, value, onChange, ariaLabel, ariaLabelledBy, disabled = false } = props;
  // Row elements by option index; `move` needs them to find and set the focus.
  const rows = useRef<(HTMLButtonElement | null)[]>([]);
  const enabled = options.map((option) => !disabled && !option.disabled);
  // -1 when `value` matches no option, so no row is checked.
  const selected = options.findIndex((option) => option.value === value);
  // The chosen row takes the tab stop if it is enabled, otherwise the first enabled one does. With
  // the second of three rows chosen but disabled, `enabled[1]` is false and the stop goes to index
  // 0. If no row is enabled it is -1, and none can be reached by Tab.
  const tabStop = enabled[selected] ? selected : enabled.indexOf(true);

  const move = (event: KeyboardEvent<HTMLElement>) => {
    // The direction comes from the computed style, so the step follows the layout in right-to-left
    // text.
    const step = arrowKeyStep(event.key, getComputedStyle(event.currentTarget).direction === 'rtl');
    if (!step) return;
    const focused = rows.current.indexOf(document.activeElement as HTMLButtonElement | null);
    // Counts from the focused row, else from the chosen one, else from the first.
    const start = focused >= 0 ? focused : Math.max(selected, 0);
    const target = options[nextEnabledIndex(enabled, start, step)];
    // Without a target the key keeps its default action and nothing is reported.
    if (!target) return;
    // Stops the arrow key from scrolling the page as well.
    event.preventDefault();
    rows.current[options.indexOf(target)]?.focus();
    onChange(target.value);
  };

  return (
    <div
      className="vq-lsec__group"
      role="radiogroup"
      aria-label={ariaLabel}
      aria-labelledby={ariaLabelledBy}
      aria-disabled={disabled || undefined}
      onKeyDown={move}
      {...markersOf(props)}
    >
      {options.map((option, index) => (
        <RadioRow
          key={option.value}
          ref={(row) => {
            // In braces so that nothing is returned, as React 19 takes a function returned from a
            // ref for its cleanup. React passes null when the row goes, hence the optional call in
            // `move`.
            rows.current[index] = row;
          }}
          label={option.label}
          tag={option.tag}
          subtitle={option.subtitle}
          vqId={option.vqId}
          selected={index === selected}
          disabled={!enabled[index]}
          tabIndex={index === tabStop ? 0 : -1}
          onSelect={() => onChange(option.value)}
        />
      ))}
    </div>
  );
}
