import { Search } from 'lucide-react';
import './field.css';
import { type Markers, markersOf } from './markers';
import { useTexts } from './useTexts';

interface SearchEntryProps extends Markers {
  onClick?: () => void;
  /** hint and accessible name; "Search" when absent */
  label?: string;
  disabled?: boolean;
}

/** Looks like a search field and opens the page that holds one. */
export function SearchEntry({ onClick, label, disabled, ...markers }: SearchEntryProps) {
  const t = useTexts();
  return (
    <button
      type="button"
      className="vq-sfield vq-sfield--entry"
      data-vq-role="sfield"
      disabled={disabled}
      onClick={onClick}
      {...markersOf(markers)}
    >
      <Search className="vq-icon" />
      <span className="vq-cut">{label ?? t('search')}</span>
    </button>
  );
}
