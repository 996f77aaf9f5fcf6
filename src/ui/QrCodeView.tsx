export interface QrCodeViewProps {
  value: string;
  /** side in pixels */
  size?: number;
  level?: 'L' | 'M' | 'Q' | 'H';
  /** accessible name */
  label?: string;
}

export function QrCodeView(_props: QrCodeViewProps) {
  return null;
}
