import type { Markers } from './markers';

export interface KeyValueRowProps extends Markers {
  label: string;
  value: string;
  /** "middle" cuts in the middle and keeps the last `tailChars` characters */
  overflow?: 'wrap' | 'middle';
  tailChars?: number;
  copyable?: boolean;
  tabular?: boolean;
}

export function KeyValueRow({ label, value }: KeyValueRowProps) {
  return (
    <div>
      {label} {value}
    </div>
  );
}
