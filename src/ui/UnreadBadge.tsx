export interface UnreadBadgeProps {
  count: number;
  muted?: boolean;
  /** accessible label */
  label?: string;
}

export function UnreadBadge(_props: UnreadBadgeProps) {
  return null;
}
