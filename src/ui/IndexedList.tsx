import { type CSSProperties, memo, type ReactNode, type Ref, useCallback, useLayoutEffect, useState } from 'react';
import './indexedList.css';
import { assignRef } from './assignRef';
import { IndexBar } from './IndexBar';
import type { WindowRange } from './listWindow';
import { PullToRefresh } from './PullToRefresh';
import { useListWindow } from './useListWindow';

export interface IndexedGroup<T> {
  letter: string;
  items: T[];
}

interface IndexedListProps<T> {
  groups: IndexedGroup<T>[];
  /** what the groups were found with: another search begins at its first hit */
  query?: string;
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

/** frames after a jump in which the heights above may still settle, also when the first one changes nothing */
const JUMP_CORRECTIONS = 3;

interface ItemProps<T> {
  item: T;
  renderItem: (item: T) => ReactNode;
}

/** While the list scrolls, only rows that come into the document are rendered. */
const MemoItem = memo(function Item<T>({ item, renderItem }: ItemProps<T>) {
  return <div className="vq-ixl__item">{renderItem(item)}</div>;
}) as <T>(props: ItemProps<T>) => ReactNode;

interface GroupProps<T> {
  group: IndexedGroup<T>;
  range: WindowRange;
  rowHeight: number;
  hasHead: boolean;
  renderItem: (item: T) => ReactNode;
  itemKey: (item: T) => string;
  register: (letter: string, section: HTMLElement | null) => void;
}

function GroupSection<T>({ group, range, rowHeight, hasHead, renderItem, itemKey, register }: GroupProps<T>) {
  const { letter, items } = group;
  return (
    <section
      ref={(section) => {
        register(letter, section);
        return () => register(letter, null);
      }}
      className="vq-ixl__group"
      data-vq-role="ixl-group"
      data-letter={letter}
      style={{ '--vq-ixl-n': items.length } as CSSProperties}
    >
      {hasHead && (
        <h2 className="vq-ixl__head" data-vq-role="ixl-head">
          {letter}
        </h2>
      )}
      {range.start > 0 && <div style={{ height: range.start * rowHeight }} />}
      {items.slice(range.start, range.end).map((item) => (
        <MemoItem key={itemKey(item)} item={item} renderItem={renderItem} />
      ))}
      {range.end < items.length && <div style={{ height: (items.length - range.end) * rowHeight }} />}
    </section>
  );
}

const MemoGroup = memo(GroupSection) as typeof GroupSection;

/** A long list under index letters; only what is near the visible area is in the document. */
export function IndexedList<T>(props: IndexedListProps<T>) {
  const { groups, renderItem, itemKey, header, footer, rowSize = 'md', indexBar = true, groupHeads = true } = props;
  const { query, ariaLabel, onRefresh, refreshing, refreshDisabled, scrollerRef } = props;
  const [scroller, setScroller] = useState<HTMLDivElement | null>(null);
  const [sections] = useState(() => new Map<string, HTMLElement>());
  const [activeLetter, setActiveLetter] = useState<string | null>(null);
  const register = useCallback(
    (letter: string, section: HTMLElement | null) => {
      if (section) sections.set(letter, section);
      else sections.delete(letter);
    },
    [sections],
  );
  const takeScroller = useCallback(
    (element: HTMLDivElement | null) => {
      setScroller(element);
      assignRef(scrollerRef, element);
    },
    [scrollerRef],
  );
  // Before the window: it measures what is visible then.
  // biome-ignore lint/correctness/useExhaustiveDependencies: for another search only
  useLayoutEffect(() => {
    scroller?.scrollTo(0, 0);
  }, [query]);
  const isJumping = activeLetter !== null;
  const { rowHeight, rangeOf } = useListWindow({ scroller, sections, groups, hasHeads: groupHeads, isJumping });

  const jumpTo = (letter: string, corrections = JUMP_CORRECTIONS) => {
    const section = sections.get(letter);
    if (!section || !scroller) return;
    const offset = section.getBoundingClientRect().top - scroller.getBoundingClientRect().top;
    if (Math.abs(offset) >= 0.5) scroller.scrollTop += offset;
    if (corrections > 0) requestAnimationFrame(() => jumpTo(letter, corrections - 1));
  };

  const hasBar = indexBar && groups.length > 0;
  const content = (
    <>
      {header}
      {groups.map((group, index) => (
        <MemoGroup
          key={group.letter}
          group={group}
          range={rangeOf(index, group)}
          rowHeight={rowHeight}
          hasHead={groupHeads}
          renderItem={renderItem}
          itemKey={itemKey}
          register={register}
        />
      ))}
      {footer}
    </>
  );
  return (
    <div
      className="vq-ixl"
      data-row={rowSize}
      data-bar={hasBar ? 'true' : undefined}
      data-scrubbing={activeLetter ? 'true' : undefined}
    >
      {onRefresh ? (
        <PullToRefresh
          onRefresh={onRefresh}
          refreshing={refreshing}
          disabled={refreshDisabled}
          scrollerRef={takeScroller}
          scrollerClassName="vq-ixl__scroll"
          scrollerRole="ixl-scroll"
          scrollerLabel={ariaLabel}
        >
          {content}
        </PullToRefresh>
      ) : (
        // biome-ignore lint/a11y/useSemanticElements: the same element as that of a list that refreshes
        <div
          ref={takeScroller}
          className="vq-scroll vq-ixl__scroll"
          data-vq-role="ixl-scroll"
          role="region"
          aria-label={ariaLabel}
        >
          {content}
        </div>
      )}
      {hasBar && (
        <IndexBar
          letters={groups.map((group) => group.letter)}
          active={activeLetter}
          onActiveChange={setActiveLetter}
          onJump={jumpTo}
          vqId={props.indexBarVqId}
        />
      )}
      {activeLetter && (
        <div className="vq-ixl__hint" data-vq-role="ixl-hint" aria-hidden="true">
          {activeLetter}
        </div>
      )}
    </div>
  );
}
