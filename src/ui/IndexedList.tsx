import type { ReactNode, Ref } from 'react';

export interface IndexedGroup<T> {
  letter: string;
  items: T[];
}

export interface IndexedListProps<T> {
  groups: IndexedGroup<T>[];
  renderItem: (item: T) => ReactNode;
  itemKey: (item: T) => string;
  /** before the first group */
  header?: ReactNode;
  /** after the last group */
  footer?: ReactNode;
  /** expected height of the rows */
  rowSize?: 'md' | 'lg';
  indexBar?: boolean;
  indexBarVqId?: string;
  groupHeads?: boolean;
  ariaLabel?: string;
  /** makes the list refresh by a pull */
  onRefresh?: () => unknown;
  refreshing?: boolean;
  refreshDisabled?: boolean;
  scrollerRef?: Ref<HTMLDivElement>;
}

export function IndexedList<T>({ groups, renderItem }: IndexedListProps<T>) {
  return <div>{groups.flatMap((group) => group.items.map(renderItem))}</div>;
}
