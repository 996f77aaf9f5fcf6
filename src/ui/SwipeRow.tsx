import type { ReactNode } from 'react';

export interface SwipeAction {
  key: string;
  label: string;
  icon: ReactNode;
  tone?: 'neutral' | 'brand' | 'danger';
  onPress: () => void;
}

export interface SwipeRowProps {
  /** unique in the app, such as the conversation ID */
  rowKey: string;
  /** at most three */
  actions: SwipeAction[];
  disabled?: boolean;
  defaultOpen?: boolean;
  children: ReactNode;
}

export function SwipeRow({ children }: SwipeRowProps) {
  return <div>{children}</div>;
}
