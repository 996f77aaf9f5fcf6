interface CoinDrawing {
  /** the coin's own colour, the same in both themes */
  color: string;
  path: string;
}

const DRAWINGS: Record<string, CoinDrawing> = {
  USDT: { color: '#2E8B74', path: 'M9.5 10h13M16 10v13M9 15.5c2 1.6 12 1.6 14 0' },
  USDC: {
    color: '#3F6FB5',
    path: 'M19.5 12.5c-.6-1.5-1.9-2.2-3.5-2.2-2 0-3.6 1-3.6 2.8 0 4 7.4 1.9 7.4 5.9 0 1.8-1.7 2.8-3.8 2.8-1.8 0-3.2-.8-3.8-2.4M16 8v2.3M16 21.8V24',
  },
  BTC: {
    color: '#D0812B',
    path: 'M12.5 9.5v13M12.5 9.5h4.7a3.1 3.1 0 0 1 0 6.2h-4.7M12.5 15.7h5.4a3.4 3.4 0 0 1 0 6.8h-5.4M15 7v2.5M15 22.5V25',
  },
  ETH: { color: '#6B7390', path: 'M16 6.5 22 16l-6 3.6L10 16zM10.6 19.2 16 25.5l5.4-6.3' },
  SOL: { color: '#5B4E8C', path: 'M11.5 11h10l-2 2.5h-10zM9.5 15h10l2 2.5h-10zM11.5 19h10l-2 2.5h-10z' },
  TRC20: { color: '#B9402F', path: 'M8.5 9.5 21 12l3 3-9 9.5zM8.5 9.5l6.5 6 9-.5M15 15.5V24.5' },
};

interface CoinArtProps {
  /** code of a coin or a network */
  code: string;
  /** side in pixels */
  size?: number;
  /** accessible name; without one the drawing is hidden from screen readers */
  label?: string;
}

/** The sign of a coin or a network; an unknown one shows its first letter. */
export function CoinArt({ code, size = 32, label }: CoinArtProps) {
  const drawing = DRAWINGS[code === 'ERC20' ? 'ETH' : code];
  return (
    <svg
      width={size}
      height={size}
      viewBox="0 0 32 32"
      role={label ? 'img' : undefined}
      aria-label={label}
      aria-hidden={label ? undefined : 'true'}
    >
      <circle cx="16" cy="16" r="16" fill={drawing?.color ?? 'var(--vrel-text-tertiary)'} />
      {drawing ? (
        <path
          d={drawing.path}
          fill="none"
          stroke="#fff"
          strokeWidth="2.2"
          strokeLinecap="round"
          strokeLinejoin="round"
        />
      ) : (
        <text x="16" y="22" textAnchor="middle" fontSize="17" fontWeight="600" fill="var(--vrel-bg-page)">
          {Array.from(code)[0] ?? '?'}
        </text>
      )}
    </svg>
  );
}
