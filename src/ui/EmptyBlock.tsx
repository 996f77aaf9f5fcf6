import type { ReactNode } from 'react';

export type EmptyArtName = 'conversation' | 'contacts' | 'notification' | 'saved';

export interface EmptyBlockProps {
  art?: EmptyArtName;
  /** where there is no art */
  icon?: ReactNode;
  /** text keys of either namespace */
  titleKey: string;
  descriptionKey?: string;
  /** placeholder values of both texts */
  values?: Record<string, string | number>;
  action?: { labelKey: string; onClick: () => void; icon?: ReactNode };
  /** stands in the flow of its container instead of a screen of its own */
  inline?: boolean;
  above?: ReactNode;
  centerIn?: 'screen' | 'remaining';
}

export function EmptyArt(_props: { art: EmptyArtName }) {
  return null;
}

export function EmptyBlock({ titleKey }: EmptyBlockProps) {
  return <div>{titleKey}</div>;
}
