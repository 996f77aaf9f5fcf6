/*
 * Shows a count as a small badge, with muting, overflow and an optional accessible label expressed
 * as attributes on a single span.
 */
import { formatBadgeCount, isBadgeOverflow } from '@/format/fileSize';
import './badges.css';

interface UnreadBadgeProps {
  count: number;
  muted?: boolean;
  /** accessible label */
  label?: string;
}

export function UnreadBadge({ count, muted, label }: UnreadBadgeProps) {
  // Zero and negative counts render no element at all, so a caller can pass its count without
  // checking it.
  if (count <= 0) return null;
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: the label comes with its role
    <span
      className="vq-badge"
      data-vq-role="unread-badge"
      data-muted={muted ? 'true' : undefined}
      data-overflow={isBadgeOverflow(count) ? 'true' : undefined}
      role={label ? 'img' : undefined}
      aria-label={label}
    >
      {formatBadgeCount(count)}
    </span>
  );
}
