const rootValue = (name: string) =>
  typeof document === 'undefined' ? '' : getComputedStyle(document.documentElement).getPropertyValue(name);

/** Milliseconds of a text such as "0.2s" or "150ms". */
export function parseCssTime(text: string, fallback: number): number {
  const match = /^\s*(\d+\.?\d*|\.\d+)(ms|s)\s*$/.exec(text);
  if (!match) return fallback;
  return Number(match[1]) * (match[2] === 's' ? 1000 : 1);
}

/** A duration token of the root element, in milliseconds. */
export const readCssTime = (name: string, fallback: number) => parseCssTime(rootValue(name), fallback);

/** A size token of the root element, in pixels; undefined when it is missing or not above 0. */
export function readCssPx(name: string): number | undefined {
  const px = Number.parseFloat(rootValue(name));
  return px > 0 ? px : undefined;
}

export const prefersReducedMotion = () =>
  typeof window !== 'undefined' && window.matchMedia?.('(prefers-reduced-motion: reduce)').matches === true;
