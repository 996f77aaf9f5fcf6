import { type ReactNode, useMemo } from 'react';
import { IndexedList } from '@/ui/IndexedList';
import './rowList.css';

interface RowListProps<T> {
  items: T[];
  /** what they were found with */
  query?: string;
  /** the same function from one drawing to the next, so that rows on the screen are left alone */
  renderItem: (item: T) => ReactNode;
  footer?: ReactNode;
  onRefresh?: () => unknown;
  ariaLabel: string;
}

const idOf = ({ id }: { id: string }) => id;

/** People or groups under each other, white down to the foot of the screen, however many there are. */
export function RowList<T extends { id: string }>({
  items,
  query,
  renderItem,
  footer,
  onRefresh,
  ariaLabel,
}: RowListProps<T>) {
  const groups = useMemo(() => [{ letter: '', items }], [items]);
  return (
    <div className="vq-glist">
      <IndexedList
        groups={groups}
        query={query}
        renderItem={renderItem}
        itemKey={idOf}
        footer={footer}
        groupHeads={false}
        indexBar={false}
        onRefresh={onRefresh}
        ariaLabel={ariaLabel}
      />
    </div>
  );
}
