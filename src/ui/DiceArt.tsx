import { useId } from 'react';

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
