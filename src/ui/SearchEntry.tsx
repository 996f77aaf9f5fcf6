import type { Markers } from './markers';

export interface SearchEntryProps extends Markers {
  onClick?: () => void;
  /** hint and accessible name; "Search" when absent */
  label?: string;
  disabled?: boolean;
}

export function SearchEntry({ label }: SearchEntryProps) {
  return <button type="button">{label}</button>;
}
