/*
 * Draws a star with a tick as SVG, either inside a button when a click handler is given or as a
 * labelled image otherwise. The shape is computed once, when the module loads, and both forms
 * share it.
 */
import './badges.css';
import { useTexts } from './useTexts';

interface VerifiedBadgeProps {
  size?: 'sm' | 'md';
  onClick?: () => void;
  /** accessible name; "Verified" when absent */
  label?: string;
}

const POINTS = 8;
/** from the centre to a point, and to the corner between two */
const OUTER = 44;
const INNER = 32;

/**
 * Sixteen corners, clockwise from the top, outer and inner in turn: i = 0 gives "50.0 6.0", i = 1
 * gives "62.2 20.4".
 */
const STAR = Array.from({ length: 2 * POINTS }, (_, i) => {
  const angle = (Math.PI * i) / POINTS;
  const radius = i % 2 ? INNER : OUTER;
  return `${(50 + radius * Math.sin(angle)).toFixed(1)} ${(50 - radius * Math.cos(angle)).toFixed(1)}`;
}).join('L');

const drawing = (
  <>
    <path className="vq-vbadge__star" d={`M${STAR}Z`} />
    <path className="vq-vbadge__tick" d="M30 52 44 66 70 36" />
  </>
);

export function VerifiedBadge({ size = 'sm', onClick, label }: VerifiedBadgeProps) {
  const t = useTexts();
  const name = label ?? t('uirVerificationEntryStateApproved');
  return onClick ? (
    <button type="button" className="vq-vbadge" data-size={size} aria-label={name} onClick={onClick}>
      <svg viewBox="0 0 100 100" aria-hidden="true">
        {drawing}
      </svg>
    </button>
  ) : (
    <svg className="vq-vbadge" data-size={size} viewBox="0 0 100 100" role="img" aria-label={name}>
      {drawing}
    </svg>
  );
}
