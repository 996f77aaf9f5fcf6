import type { ReactNode } from 'react';

export interface ResultPageProps {
  tone: 'success' | 'pending' | 'danger';
  title: string;
  /** under the title */
  notice?: ReactNode;
  /** rows under the notice, as a rule `KeyValueRow` */
  children?: ReactNode;
  description?: ReactNode;
  primary: { label: string; onClick: () => void; loading?: boolean; vqId?: string };
  secondary?: { label: string; onClick: () => void; vqId?: string };
  above?: ReactNode;
}

export function ResultPage({ title }: ResultPageProps) {
  return <div>{title}</div>;
}
