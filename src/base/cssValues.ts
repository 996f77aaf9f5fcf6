/** Sizes and times of the design stay the same while the app runs; to read one can cost a whole style pass. */
const known = new Map<string, string>();

function rootValue(name: string): string {
  const value = known.get(name);
  if (value || typeof document === 'undefined') return value ?? '';
  const read = getComputedStyle(document.documentElement).getPropertyValue(name);
  if (read) known.set(name, read);
  return read;
}

/** Milliseconds of a text such as "0.2s" or "150ms". */
function parseCssTime(text: string, fallback: number): number {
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
