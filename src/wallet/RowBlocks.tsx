import { type CSSProperties, Fragment, memo, type ReactNode, useLayoutEffect, useRef } from 'react';
import { useScrollHost } from '@/ui/PullToRefresh';
import './rowBlocks.css';

/** Rows that are laid out together: to watch thousands of single ones would cost more than to draw them. */
const ROWS_A_BLOCK = 20;

export interface RowBlocksProps<Item> {
  items: readonly Item[];
  keyOf: (item: Item) => string;
  /** the same function from one drawing to the next, so that what is there is left alone when more comes */
  renderRow: (item: Item) => ReactNode;
  /** about; a block that was drawn once keeps its true height */
  rowHeight: number;
}

function RowBlock<Item>({ items, keyOf, renderRow, rowHeight }: RowBlocksProps<Item>) {
  return (
    <div
      className="vq-lsec__group vq-rowblock"
      style={{ '--height': `${items.length * rowHeight}px` } as CSSProperties}
    >
      {items.map((item) => (
        <Fragment key={keyOf(item)}>{renderRow(item)}</Fragment>
      ))}
    </div>
  );
}

const MemoBlock = memo(
  RowBlock,
  (before, now) =>
    before.renderRow === now.renderRow &&
    before.items.length === now.items.length &&
    before.items.every((item, index) => item === now.items[index]),
) as typeof RowBlock;

/** Some browsers let what one reads slide down when rows come in above it. */
function usePlaceBelowNewRows<Item>({ items, keyOf, rowHeight }: Omit<RowBlocksProps<Item>, 'renderRow'>) {
  const scroller = useScrollHost();
  const first = items[0] && keyOf(items[0]);
  const formerFirst = useRef(first);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only what comes in above counts
  useLayoutEffect(() => {
    const added = items.findIndex((item) => keyOf(item) === formerFirst.current);
    formerFirst.current = first;
    if (added <= 0 || !scroller?.scrollTop || CSS.supports('overflow-anchor', 'auto')) return;
    scroller.scrollTop += added * rowHeight;
  }, [first]);
}

/** The rows of a list that may be thousands long. */
export function RowBlocks<Item>({ items, ...rows }: RowBlocksProps<Item>) {
  usePlaceBelowNewRows({ items, ...rows });
  return Array.from({ length: Math.ceil(items.length / ROWS_A_BLOCK) }, (_, block) => {
    const first = block * ROWS_A_BLOCK;
    return <MemoBlock key={first} items={items.slice(first, first + ROWS_A_BLOCK)} {...rows} />;
  });
}
