export type LengthUnit = 'grapheme' | 'codepoint';

const isRegionalIndicator = (code: number) => code >= 0x1f1e6 && code <= 0x1f1ff;
const isSkinToneModifier = (code: number) => code >= 0x1f3fb && code <= 0x1f3ff;
const isTagChar = (code: number) => code >= 0xe0020 && code <= 0xe007f;
const isVariationSelector = (code: number) => code === 0xfe0f || code === 0xfe0e;
const ZERO_WIDTH_JOINER = 0x200d;
const KEYCAP = 0x20e3;
const COMBINING_MARK_RE = /^\p{M}$/u;

const extendsCluster = (char: string, code: number) =>
  isVariationSelector(code) ||
  isSkinToneModifier(code) ||
  isTagChar(code) ||
  code === KEYCAP ||
  COMBINING_MARK_RE.test(char);

/** For web views that cannot segment text: keeps together the sequences that people type. */
export function splitGraphemesFallback(text: string): string[] {
  const chars = Array.from(text);
  const codes = chars.map((char) => char.codePointAt(0) ?? 0);
  const clusters: string[] = [];
  let i = 0;
  while (i < chars.length) {
    const start = i++;
    const first = codes[start] ?? 0;
    if (isRegionalIndicator(first) && isRegionalIndicator(codes[i] ?? 0)) i++;
    else if (chars[start] === '\r' && chars[i] === '\n') i++;
    for (;;) {
      const code = codes[i];
      if (code === undefined) break;
      if (code === ZERO_WIDTH_JOINER) i += 2;
      else if (extendsCluster(chars[i] ?? '', code)) i++;
      else break;
    }
    clusters.push(chars.slice(start, i).join(''));
  }
  return clusters;
}

const segmenter =
  typeof Intl !== 'undefined' && 'Segmenter' in Intl
    ? new Intl.Segmenter(undefined, { granularity: 'grapheme' })
    : null;

/** The characters of a text as the user sees them. */
export const splitGraphemes = (text: string): string[] =>
  segmenter ? Array.from(segmenter.segment(text), ({ segment }) => segment) : splitGraphemesFallback(text);

/** Cheaper than splitting a text of which only the beginning is shown. */
export function firstGrapheme(text: string): string | undefined {
  if (!segmenter) return splitGraphemesFallback(text)[0];
  const [first] = segmenter.segment(text);
  return first?.segment;
}

export function codePointCount(text: string): number {
  let count = 0;
  for (const _ of text) count++;
  return count;
}

export const countGraphemes = (text: string, unit: LengthUnit = 'grapheme') =>
  unit === 'codepoint' ? codePointCount(text) : splitGraphemes(text).length;

/** The first `limit` units of a text; the whole text without a positive limit. */
export function truncateGraphemes(text: string, limit: number | undefined, unit: LengthUnit = 'grapheme'): string {
  if (!limit || limit < 0 || text.length <= limit) return text;
  const units = unit === 'codepoint' ? Array.from(text) : splitGraphemes(text);
  return units.length <= limit ? text : units.slice(0, limit).join('');
}
