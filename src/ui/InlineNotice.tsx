import type { ReactNode } from 'react';
import type { Markers } from './markers';

export interface InlineNoticeProps extends Markers {
  text: string;
  id?: string;
  /** absent: a plain line of red text */
  tone?: 'brand' | 'danger' | 'info' | 'warning';
  title?: string;
  /** absent: the icon of the tone; null: none */
  icon?: ReactNode;
  action?: { label: string; onPress: () => void; busy?: boolean; disabled?: boolean };
  onClose?: () => void;
  closeLabel?: string;
}

export function InlineNotice({ text }: InlineNoticeProps) {
  return <div>{text}</div>;
}
