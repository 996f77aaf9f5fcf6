import type { ReactNode } from 'react';

export type PagedStatus = 'idle' | 'loading' | 'error' | 'end';

export interface PagedFooterProps {
  status: PagedStatus;
  onLoadMore: () => void;
  /** false removes the footer */
  paging?: boolean;
  showEndLabel?: boolean;
  endLabel?: string;
  /** the list */
  children?: ReactNode;
}

export function PagedFooter({ children }: PagedFooterProps) {
  return <>{children}</>;
}
