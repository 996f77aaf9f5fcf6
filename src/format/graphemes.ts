type LengthUnit = 'grapheme' | 'codepoint';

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

const PIECE_LENGTH = 256;
const isHighSurrogate = (code: number) => code >= 0xd800 && code <= 0xdbff;

/** Every step costs the segmenter as much as its text is long: a pasted book would take hours, so it gets pieces. */
function* graphemesOf(text: string): Generator<string> {
  if (!segmenter) {
    yield* splitGraphemesFallback(text);
    return;
  }
  let start = 0;
  let length = PIECE_LENGTH;
  while (start < text.length) {
    const end = start + length;
    const piece = text.slice(start, isHighSurrogate(text.charCodeAt(end - 1)) ? end + 1 : end);
    const graphemes = Array.from(segmenter.segment(piece), ({ segment }) => segment);
    // the last one may go on in the next piece
    if (start + piece.length < text.length) graphemes.pop();
    for (const grapheme of graphemes) {
      yield grapheme;
      start += grapheme.length;
    }
    length = graphemes.length > 0 ? PIECE_LENGTH : 2 * length;
  }
}

/** The characters of a text as the user sees them. */
export const splitGraphemes = (text: string): string[] => [...graphemesOf(text)];

export function isLongerThan(text: string, limit: number): boolean {
  if (text.length <= limit) return false;
  let count = 0;
  for (const _ of graphemesOf(text)) if (++count > limit) return true;
  return false;
}

/** Most texts begin with a letter that nothing combines with: the segmenter is slow for a list of thousands. */
const PLAIN_START_RE = /^[\p{Script=Latin}\p{Script=Han}](?![\p{M}\u200d])/u;

export function firstGrapheme(text: string): string | undefined {
  const [plain] = PLAIN_START_RE.exec(text) ?? [];
  return plain ?? splitGraphemes(text)[0];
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
  // a code point takes two places at most: the rest of a long text need not be looked at
  const units = unit === 'codepoint' ? Array.from(text.slice(0, 2 * limit + 2)) : splitGraphemes(text);
  return units.length <= limit ? text : units.slice(0, limit).join('');
}
