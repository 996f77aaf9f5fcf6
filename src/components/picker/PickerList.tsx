/*
 * Lays out the items of a picker as grouped rows, leaving the grouping to the caller and the list
 * itself to `IndexedList`. It keeps no selection: each row asks `isPicked` and `locked` by the
 * item's id, and a tap hands the whole item back through `onTap`. The caller then updates its own
 * selection and renders again, which is what changes the check marks.
 */
import type { ReactNode } from 'react';
import { type IndexedGroup, IndexedList } from '@/ui/IndexedList';
import './pickerList.css';
import { PickerRow } from './PickerRow';
import type { PickerItem } from './pickerRegistry';

interface PickerListProps {
  /** under their letters or headings */
  groups: IndexedGroup<PickerItem>[];
  /** what they were found with */
  query: string;
  /** scrolls away with the list */
  header?: ReactNode;
  heads?: boolean;
  indexBar?: boolean;
  multiSelect: boolean;
  /**
   * Called for a row while it is rendered, so it must answer from current state and change
   * nothing.
   */
  isPicked: (id: string) => boolean;
  /**
   * Ids, not items. A locked row still receives `onTap`; the flag is passed on to `PickerRow`.
   */
  locked: ReadonlySet<string>;
  onTap: (item: PickerItem) => void;
}

/**
 * Defined outside the component, so the list gets the same function on each render. The id is also
 * what selection and locks go by: an item that appears twice shows the same state in both places.
 */
const idOf = ({ id }: PickerItem) => id;

export const PickerList = (props: PickerListProps) => {
  // Group headings and the index bar are separate choices, and both are off unless asked for.
  const { groups, query, header, heads = false, indexBar = false, multiSelect, isPicked, locked, onTap } = props;
  return (
    <IndexedList
      groups={groups}
      query={query}
      header={header}
      renderItem={(item) => (
        <PickerRow
          item={item}
          multiSelect={multiSelect}
          checked={isPicked(item.id)}
          locked={locked.has(item.id)}
          onToggle={onTap}
        />
      )}
      itemKey={idOf}
      rowSize="lg"
      groupHeads={heads}
      indexBar={indexBar}
      indexBarVqId="picker.az_index"
    />
  );
};
