export interface UnreadDotProps {
  muted?: boolean;
  /** a ring in the colour of the tab bar, for a dot on an icon */
  ring?: boolean;
  /** accessible label; without one the dot is hidden from screen readers */
  label?: string;
}

export function UnreadDot(_props: UnreadDotProps) {
  return null;
}
