import './spinner.css';

interface SpinnerProps {
  size?: 'sm' | 'md';
  /** "current": the colour of the text around it */
  tone?: 'muted' | 'brand' | 'onBrand' | 'contrast' | 'current';
}

/** A drawing only: what is loading says so itself to screen readers. */
export function Spinner({ size = 'md', tone = 'muted' }: SpinnerProps) {
  return <span className={`vq-spin vq-spin--${size} vq-spin--${tone}`} aria-hidden="true" />;
}
