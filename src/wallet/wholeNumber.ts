import type { CSSProperties } from 'react';

const FULL_SIZE = '40px';
/** of a digit, for a font of 1 px; points and commas are narrower */
const DIGIT_WIDTH = 0.56;
/** what cards and sheets leave free at the sides of a phone */
const SIDES = '80px';

/** A large amount on a small phone gets smaller, rather than a break between two digits. */
export function wholeNumber(text: string): CSSProperties {
  const longest = Math.max(...text.split(/\s/).map((word) => word.length));
  return { fontSize: `min(${FULL_SIZE}, calc((100vw - ${SIDES}) / ${(longest * DIGIT_WIDTH).toFixed(2)}))` };
}
