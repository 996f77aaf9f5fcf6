/** The longest text that is sent or drawn, in code points. */
export const TEXT_MAX = 4000;
/** The longest name that is looked for in a text. */
export const NAME_MAX = 1000;

type Range = readonly [first: number, last: number];

const INVISIBLE_RANGES: readonly Range[] = [
  [0x0000, 0x0020],
  [0x007f, 0x00a0],
  [0x00ad, 0x00ad],
  [0x034f, 0x034f],
  [0x061c, 0x061c],
  [0x115f, 0x1160],
  [0x1680, 0x1680],
  [0x17b4, 0x17b5],
  [0x180b, 0x180f],
  [0x2000, 0x200f],
  [0x2028, 0x202f],
  [0x205f, 0x206f],
  [0x2800, 0x2800],
  [0x3000, 0x3000],
  [0x3164, 0x3164],
  [0xfe00, 0xfe0f],
  [0xfeff, 0xfeff],
  [0xffa0, 0xffa0],
  [0xfff0, 0xfff8],
  [0x1bca0, 0x1bca3],
  [0x1d173, 0x1d17a],
  [0xe0000, 0xe0fff],
];

/** Signs that turn the direction of the text after them. */
const BIDI_CONTROL_RANGES: readonly Range[] = [
  [0x061c, 0x061c],
  [0x200e, 0x200f],
  [0x202a, 0x202e],
  [0x2066, 0x2069],
];

const isIn = (ranges: readonly Range[], char: string) => {
  const code = char.codePointAt(0) ?? 0;
  return ranges.some(([first, last]) => code >= first && code <= last);
};

/** Every run of line breaks and tabs becomes one space. */
export const toSingleLine = (text: string) => text.replace(/[\r\n\t\u2028\u2029]+/g, ' ');

/** True when there is nothing to see, also for the empty text. */
export const isInvisibleOnly = (text: string) => Array.from(text).every((char) => isIn(INVISIBLE_RANGES, char));

export const hasBidiControl = (text: string) => Array.from(text).some((char) => isIn(BIDI_CONTROL_RANGES, char));

/** A text that was decoded from the wrong bytes. */
export const hasReplacementChar = (text: string) => text.includes('\ufffd');

/** A name that shows nothing, or that a server made of a missing one. */
export function isBlankName(value: unknown): boolean {
  if (typeof value !== 'string') return true;
  const text = value.trim();
  return text === '' || text === 'null' || text === 'undefined' || isInvisibleOnly(text);
}
