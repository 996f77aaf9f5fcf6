import type { Markers } from './markers';

export interface ChoiceChip<T> {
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

export type ChoiceChipsProps<T> = ChoiceChipsBase<T> &
  (
    | { deselectable?: false; onChange: (value: T) => void }
    | { deselectable: true; onChange: (value: T | undefined) => void }
  );

export function ChoiceChips<T extends string | number>(_props: ChoiceChipsProps<T>) {
  return null;
}
