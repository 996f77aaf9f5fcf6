import { Check } from 'lucide-react';
import { showActionSheet } from './feedback';

interface PickerOptions<T> {
  title?: string;
  options: readonly { value: T; label: string }[];
  /** gets the tick */
  chosen?: T;
  onPick: (value: T) => void;
}

/** A sheet with one choice out of several; a tap beside it changes nothing. */
export function showPicker<T>({ title, options, chosen, onPick }: PickerOptions<T>): void {
  const hasTick = options.some(({ value }) => value === chosen);
  const markOf = (value: T) => (value === chosen ? <Check className="vq-icon" /> : <span className="vq-as__room" />);
  showActionSheet({
    title,
    picker: true,
    items: options.map(({ value, label }) => ({
      label,
      icon: hasTick && markOf(value),
      onSelect: () => onPick(value),
    })),
  });
}
