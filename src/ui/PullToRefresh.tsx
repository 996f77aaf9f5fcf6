import type { ReactNode, Ref } from 'react';

export interface PullToRefreshProps {
  /** awaited while the spinner shows; reports its own failures */
  onRefresh: () => unknown;
  /** a refresh that the caller runs */
  refreshing?: boolean;
  disabled?: boolean;
  children: ReactNode;
  /** shows the pulling state at this offset */
  demoPull?: number;
  scrollerRef?: Ref<HTMLDivElement>;
  scrollerClassName?: string;
  scrollerRole?: string;
  /** accessible name of the scroll region */
  scrollerLabel?: string;
}

/** The scroll container of the enclosing `PullToRefresh`, null outside one and before it exists. */
export function useScrollHost(): HTMLElement | null {
  return null;
}

export function PullToRefresh({ children }: PullToRefreshProps) {
  return <div>{children}</div>;
}
