import { encode } from 'uqr';

interface QrCodeViewProps {
  value: string;
  /** side in pixels */
  size?: number;
  level?: 'L' | 'M' | 'Q' | 'H';
  /** accessible name */
  label?: string;
}

/** In the colour of the text around it, on the ground behind it. */
export function QrCodeView({ value, size = 256, level = 'M', label }: QrCodeViewProps) {
  const { data, size: modules } = encode(value, { ecc: level, border: 0 });
  const path = data.flatMap((row, y) => row.flatMap((isDark, x) => (isDark ? [`M${x} ${y}h1v1h-1z`] : []))).join('');
  return (
    <svg
      width={size}
      height={size}
      viewBox={`0 0 ${modules} ${modules}`}
      shapeRendering="crispEdges"
      role={label ? 'img' : undefined}
      aria-label={label}
      aria-hidden={label ? undefined : 'true'}
    >
      <path d={path} fill="currentColor" />
    </svg>
  );
}
