/*
 * Draws picker items in two forms: under index letters with an optional letter bar, or in sections
 * with headings of their own. Both forms hand their items to the same row builder. What a row
 * shows and what a tap does therefore depend on one bundle of row settings, which the caller
 * passes to either list.
 */
import { useMemo } from 'react';
import { groupByIndexLetter } from '@/format/letterIndex';
import { IndexedList } from '@/ui/IndexedList';
import { ListSection } from '@/ui/ListSection';
import { useTexts } from '@/ui/useTexts';
import './pickerLists.css';
import { PickerRow } from './PickerRow';
import type { PickerItem } from './pickerRegistry';

/** How the rows of a list look and what a tap on one does. */
export interface PickerRows {
  multiSelect: boolean;
  isPicked(id: string): boolean;
  locked: ReadonlySet<string>;
  onTap: (item: PickerItem) => void;
}

interface ListProps {
  items: PickerItem[];
  rows: PickerRows;
}

/**
 * Takes the bundle apart into plain values, since PickerRow is memoised: when one more ID is
 * picked, just the rows whose own flags changed are drawn again, provided `item` and `onTap` stay
 * the same objects.
 */
const rowOf = (item: PickerItem, { multiSelect, isPicked, locked, onTap }: PickerRows) => (
  <PickerRow
    key={item.id}
    item={item}
    multiSelect={multiSelect}
    checked={isPicked(item.id)}
    locked={locked.has(item.id)}
    onToggle={onTap}
  />
);

const idOf = ({ id }: PickerItem) => id;
const nameOf = ({ name }: PickerItem) => name;

/** Friends by their letters. */
export function PickerFriendList({ items, rows, indexBar }: ListProps & { indexBar: boolean }) {
  // A change in `rows` alone, such as another tick, does not sort the items under their letters
  // again.
  const groups = useMemo(() => groupByIndexLetter(items, nameOf), [items]);
  return (
    <IndexedList
      groups={groups}
      renderItem={(item) => rowOf(item, rows)}
      itemKey={idOf}
      rowSize="lg"
      groupHeads={false}
      indexBar={indexBar}
      indexBarVqId="picker.az_index"
    />
  );
}

export interface PickerSection {
  id: string;
  titleKey?: string;
  items: PickerItem[];
}

export function PickerSectionList({ sections, rows }: { sections: PickerSection[]; rows: PickerRows }) {
  const t = useTexts();
  return (
    <div className="vq-scroll vq-pk-rows">
      {sections.map(({ id, titleKey, items }) => (
        <ListSection key={id} title={titleKey && t(titleKey)} plain>
          {items.map((item) => rowOf(item, rows))}
        </ListSection>
      ))}
    </div>
  );
}
