import { ChevronDown } from 'lucide-react';
import { useEffect, useRef } from 'react';
import '@/ui/choiceChips.css';
import './filterChipBar.css';

interface FilterChip {
  id: string;
  label: string;
  selected: boolean;
  /** opens a list of choices */
  dropdown?: boolean;
  onClick: () => void;
}

interface FilterChipBarProps {
  groups: FilterChip[][];
  ariaLabel: string;
}

/** Groups of filters in one line that scrolls. */
export function FilterChipBar({ groups, ariaLabel }: FilterChipBarProps) {
  const bar = useRef<HTMLDivElement>(null);
  const selected = groups
    .flat()
    .filter((chip) => chip.selected)
    .map(({ id }) => id)
    .join(' ');
  // biome-ignore lint/correctness/useExhaustiveDependencies: follows what is selected
  useEffect(() => {
    bar.current?.querySelector('[data-selected]')?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }, [selected]);
  return (
    <div ref={bar} className="vq-chipbar" role="toolbar" aria-label={ariaLabel} data-testid="filter-chips">
      {groups.map((chips) => (
        <div key={chips[0]?.id} className="vq-cc">
          {chips.map(({ id, label, selected: isSelected, dropdown, onClick }) => (
            <button
              key={id}
              type="button"
              className="vq-cc__chip"
              data-selected={isSelected ? 'true' : undefined}
              aria-pressed={isSelected}
              aria-haspopup={dropdown ? 'dialog' : undefined}
              title={label}
              onClick={onClick}
            >
              <span className="vq-cut">{label}</span>
              {dropdown && <ChevronDown className="vq-icon vq-icon--xs" />}
            </button>
          ))}
        </div>
      ))}
    </div>
  );
}
