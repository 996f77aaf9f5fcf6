import type { ReactNode } from 'react';
import './badges.css';
import { VerifiedBadge } from './VerifiedBadge';

interface NameWithBadgeProps {
  name: ReactNode;
  verified?: boolean;
  maxLines?: number;
  size?: 'sm' | 'md';
  onBadgeClick?: () => void;
  badgeLabel?: string;
}

/** The name gives way first, the badge always stays whole. */
export function NameWithBadge(props: NameWithBadgeProps) {
  const { name, verified, maxLines = 1, size = 'sm', onBadgeClick, badgeLabel } = props;
  return (
    <span className="vq-nwb">
      <span
        className="vq-nwb__name"
        data-single={maxLines === 1 ? 'true' : undefined}
        style={maxLines === 1 ? undefined : { WebkitLineClamp: maxLines }}
      >
        {name}
      </span>
      {verified && <VerifiedBadge size={size} onClick={onBadgeClick} label={badgeLabel} />}
    </span>
  );
}
