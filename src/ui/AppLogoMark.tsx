import { useId } from 'react';

interface AppLogoMarkProps {
  /** side in pixels */
  size?: number;
  className?: string;
}

const PRODUCT_NAME = 'Vrelmoot';

/** The ring that gives way to a dot; the mask needs a name of its own for every mark on the page. */
export function AppLogoMark({ size = 42, className }: AppLogoMarkProps) {
  const maskId = useId();
  return (
    <svg className={className} width={size} height={size} viewBox="0 0 64 64" role="img" aria-label={PRODUCT_NAME}>
      <mask id={maskId}>
        <rect width="64" height="64" fill="#fff" />
        <circle cx="43" cy="40" r="13" fill="#000" />
      </mask>
      <rect width="64" height="64" rx="14" fill="#00796B" />
      <g transform="translate(-4.8 -4.8) scale(1.15)">
        <circle cx="28" cy="31" r="14" fill="none" stroke="#fff" strokeWidth="5" mask={`url(#${maskId})`} />
        <circle cx="43" cy="40" r="9" fill="#fff" />
      </g>
    </svg>
  );
}

/** The mark without its square, in the colour of the text around it. */
export function BareLogoMark({ className }: Pick<AppLogoMarkProps, 'className'>) {
  const maskId = useId();
  return (
    <svg className={className} viewBox="9.5 12.5 40.5 34.5" aria-hidden="true">
      <mask id={maskId}>
        <rect width="64" height="64" fill="#fff" />
        <circle cx="41" cy="38" r="13" fill="#000" />
      </mask>
      <circle cx="26" cy="29" r="14" fill="none" stroke="currentColor" strokeWidth="5" mask={`url(#${maskId})`} />
      <circle cx="41" cy="38" r="9" fill="currentColor" />
    </svg>
  );
}
