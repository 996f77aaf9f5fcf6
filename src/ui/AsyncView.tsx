import type { ReactNode } from 'react';
import type { EmptyBlockProps } from './EmptyBlock';

export type AsyncStatus = 'loading' | 'data' | 'empty' | 'error';

export interface AsyncViewProps {
  status: AsyncStatus;
  skeleton?: ReactNode;
  empty?: EmptyBlockProps;
  errorTitleKey?: string;
  /** "" for none */
  errorDescriptionKey?: string;
  onRetry?: () => void;
  /** fills the rest of the page and centres its blocks there */
  fill?: boolean;
  /** stays above the blocks when filling */
  above?: ReactNode;
  /** shows the skeleton at once */
  instant?: boolean;
  slot?: string;
  children?: ReactNode;
}

export function AsyncView({ status, children }: AsyncViewProps) {
  return <div data-async={status}>{children}</div>;
}
