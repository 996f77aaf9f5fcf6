export interface SpinnerProps {
  size?: 'sm' | 'md';
  tone?: 'muted' | 'brand' | 'onBrand' | 'contrast';
}

export function Spinner(_props: SpinnerProps) {
  return null;
}
