import type { ReactNode } from 'react';

export type Hand = 'rock' | 'paper' | 'scissors';

/** The shapes of each hand, and the lines between its fingers. */
const HANDS: Record<Hand, { shapes: ReactNode; lines: string }> = {
  rock: {
    shapes: <rect x="24" y="28" width="54" height="54" rx="21" />,
    lines: 'M38 30v17M51 29v18M64 30v17M25 58c9-6 22-6 30 0 6 5 4 13-4 13H37',
  },
  paper: {
    shapes: (
      <>
        <rect x="30" y="46" width="46" height="42" rx="17" />
        <rect x="30" y="20" width="11" height="46" rx="5.5" />
        <rect x="41.6" y="11" width="11" height="50" rx="5.5" />
        <rect x="53.2" y="14" width="11" height="50" rx="5.5" />
        <rect x="64.8" y="24" width="11" height="44" rx="5.5" />
        <rect x="17" y="46" width="12" height="36" rx="6" transform="rotate(-38 23 64)" />
      </>
    ),
    lines: 'M41.3 34v15M52.9 32v17M64.5 36v13',
  },
  scissors: {
    shapes: (
      <>
        <rect x="30" y="48" width="44" height="40" rx="18" />
        <rect x="35" y="10" width="12" height="50" rx="6" transform="rotate(-14 41 58)" />
        <rect x="55" y="10" width="12" height="50" rx="6" transform="rotate(16 61 58)" />
      </>
    ),
    lines: 'M36 66c8-5 18-5 24 0s4 12-3 12H44',
  },
};

interface HandArtProps {
  hand: Hand;
  /** side in pixels */
  size?: number;
}

export function HandArt({ hand, size = 86 }: HandArtProps) {
  const { shapes, lines } = HANDS[hand];
  const line = 'var(--vrel-feature-rps-line)';
  return (
    <svg viewBox="0 0 100 100" width={size} height={size} aria-hidden="true">
      <g fill={line} stroke={line} strokeWidth="7" strokeLinejoin="round">
        {shapes}
      </g>
      <g fill="var(--vrel-feature-rps-fill)">{shapes}</g>
      <path d={lines} fill="none" stroke={line} strokeWidth="3.5" strokeLinecap="round" />
    </svg>
  );
}
