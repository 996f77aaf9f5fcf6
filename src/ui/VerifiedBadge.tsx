export interface VerifiedBadgeProps {
  size?: 'sm' | 'md';
  onClick?: () => void;
  /** accessible name; "Verified" when absent */
  label?: string;
}

export function VerifiedBadge(_props: VerifiedBadgeProps) {
  return null;
}
