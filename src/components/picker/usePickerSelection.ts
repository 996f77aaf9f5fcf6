import { useMemo, useState } from 'react';
import type { PickerItem } from './pickerRegistry';
import { normalizePreselect, type PickLimits, togglePick } from './pickerRules';

interface SelectionOptions extends PickLimits {
  initialIDs?: readonly string[];
  /** where the items of `initialIDs` are looked up; the last one with an ID counts */
  sources: readonly (readonly PickerItem[])[];
  /** nothing more will come from the sources */
  settled: boolean;
}

interface PickerSelection {
  /** in the order of picking, without the locked ones */
  items: PickerItem[];
  isPicked(id: string): boolean;
  /** false when no more can be picked */
  toggle(item: PickerItem): boolean;
}

/** What is picked on one page. */
export function usePickerSelection(options: SelectionOptions): PickerSelection {
  const { initialIDs = [], sources, settled, limit, locked } = options;
  const [picked, setPicked] = useState<readonly string[]>(() => normalizePreselect(initialIDs, { locked, limit }));
  const [met, setMet] = useState<ReadonlyMap<string, PickerItem>>(() => new Map());

  const needsLookup = initialIDs.length > 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the sources are what it is made of, not their list
  const known = useMemo(
    () => new Map([...(needsLookup ? sources.flat() : []), ...met.values()].map((item) => [item.id, item])),
    [needsLookup, met, ...sources],
  );
  const valid = useMemo(
    () => picked.filter((id) => !locked?.has(id) && (known.has(id) || !settled)),
    [picked, locked, known, settled],
  );

  return {
    items: useMemo(() => valid.flatMap((id) => known.get(id) ?? []), [valid, known]),
    isPicked: (id) => valid.includes(id),
    toggle: (item) => {
      const { next, result } = togglePick(valid, item.id, { limit, locked });
      setPicked(next);
      if (result === 'added') setMet((items) => new Map(items).set(item.id, item));
      return result !== 'limit';
    },
  };
}
