import { type ReactNode, useId } from 'react';

// The die

/** Centres of the pips on a face of 100 by 100. */
const PIP_LAYOUT: Record<number, [x: number, y: number][]> = {
  1: [[50, 50]],
  2: [
    [30, 30],
    [70, 70],
  ],
  3: [
    [26, 26],
    [50, 50],
    [74, 74],
  ],
  4: [
    [30, 30],
    [70, 30],
    [30, 70],
    [70, 70],
  ],
  5: [
    [28, 28],
    [72, 28],
    [50, 50],
    [28, 72],
    [72, 72],
  ],
  6: [
    [30, 22],
    [70, 22],
    [30, 50],
    [70, 50],
    [30, 78],
    [70, 78],
  ],
};

/** End points of a gradient, and its tokens by their places. */
const GRADIENTS: Record<string, { x2: number; y2: number; stops: [offset: number, token: string][] }> = {
  face: {
    x2: 1,
    y2: 1,
    stops: [
      [0, 'face-hi'],
      [0.55, 'face-mid'],
      [1, 'face-lo'],
    ],
  },
  top: {
    x2: 0,
    y2: 1,
    stops: [
      [0, 'top-hi'],
      [1, 'top-lo'],
    ],
  },
  left: {
    x2: 1,
    y2: 0,
    stops: [
      [0, 'left-hi'],
      [1, 'left-lo'],
    ],
  },
  black: {
    x2: 0,
    y2: 1,
    stops: [
      [0, 'pip-black-hi'],
      [1, 'pip-black-lo'],
    ],
  },
  red: {
    x2: 0,
    y2: 1,
    stops: [
      [0, 'pip-red-hi'],
      [1, 'pip-red-lo'],
    ],
  },
};

const diceToken = (name: string) => `var(--vrel-feature-dice-${name})`;

interface DiceArtProps {
  /** 1 to 6 */
  value: number;
  /** side in pixels */
  size?: number;
}

/** A die seen slightly from the top left; the single pip is red. */
export function DiceArt({ value, size = 86 }: DiceArtProps) {
  const id = useId();
  const fill = (name: string) => `url(#${id}${name})`;
  return (
    <svg viewBox="0 0 108 112" width={size} height={size} aria-hidden="true">
      <defs>
        {Object.entries(GRADIENTS).map(([name, { x2, y2, stops }]) => (
          <linearGradient key={name} id={`${id}${name}`} x1="0" y1="0" x2={x2} y2={y2}>
            {stops.map(([offset, token]) => (
              <stop key={token} offset={offset} style={{ stopColor: diceToken(token) }} />
            ))}
          </linearGradient>
        ))}
      </defs>
      <ellipse cx="57" cy="103" rx="42" ry="6" style={{ fill: diceToken('shadow') }} />
      <rect x="4" y="6" width="94" height="94" rx="21" fill={fill('left')} />
      <rect x="7" y="3" width="94" height="94" rx="20" fill={fill('top')} />
      <rect x="9" y="7" width="94" height="94" rx="19" fill={fill('face')} style={{ stroke: diceToken('edge') }} />
      <path d="M28 9h56" style={{ stroke: diceToken('top-hi') }} strokeWidth="1.5" strokeLinecap="round" />
      <g transform="translate(9 7) scale(.94)">
        {PIP_LAYOUT[value]?.map(([x, y]) => (
          <g key={`${x} ${y}`}>
            <circle cx={x} cy={y + 1} r="8.6" fill="#fff" opacity=".5" />
            <circle cx={x} cy={y} r="8.6" fill={fill(value === 1 ? 'red' : 'black')} />
          </g>
        ))}
      </g>
    </svg>
  );
}

// Rock, paper, scissors

export type Hand = 'rock' | 'paper' | 'scissors';

/** The shapes of each hand, and the lines between its fingers. */
const HANDS: Record<Hand, { shapes: ReactNode; lines: string }> = {
  rock: {
    shapes: (
      <>
        <rect x="24" y="28" width="54" height="54" rx="21" />
      </>
    ),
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
