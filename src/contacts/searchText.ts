import { splitGraphemes } from '@/format/graphemes';
import { foldForSearch } from '@/format/searchFold';
import type { ImMessage } from '@/im/types';
import { collectedOriginalOf } from '@/messages/customPayload';
import { imageCaptionOf } from '@/messages/messageMedia';

const SNIPPET_CONTEXT_GRAPHEMES = 20;

export interface TextPart {
  text: string;
  /** this is what was searched for */
  hit: boolean;
}

/** Folded texts may be longer or shorter: they are compared as a whole, and the place is found by characters. */
function findKeywordRange(text: string, keyword: string): [start: number, end: number] | undefined {
  const wanted = foldForSearch(keyword.trim());
  const folded = foldForSearch(text);
  const found = wanted ? folded.indexOf(wanted) : -1;
  if (found < 0) return undefined;
  if (folded.length === text.length) return [found, found + wanted.length];
  let foldedEnd = 0;
  let end = 0;
  let start: number | undefined;
  for (const character of splitGraphemes(text)) {
    foldedEnd += foldForSearch(character).length;
    if (foldedEnd > found) start ??= end;
    end += character.length;
    if (foldedEnd >= found + wanted.length) break;
  }
  return [start ?? 0, end];
}

export const includesKeyword = (text: string, keyword: string): boolean =>
  findKeywordRange(text, keyword) !== undefined;

/** The text in up to three parts, so that the keyword can be highlighted. */
export function splitAtHit(text: string, keyword: string): TextPart[] {
  const [start, end] = findKeywordRange(text, keyword) ?? [text.length, text.length];
  return [
    { text: text.slice(0, start), hit: false },
    { text: text.slice(start, end), hit: true },
    { text: text.slice(end), hit: false },
  ].filter((part) => part.text !== '');
}

const keepFirst = (text: string, count: number) => {
  const graphemes = splitGraphemes(text);
  return graphemes.length > count ? `${graphemes.slice(0, count).join('')}…` : text;
};

const keepLast = (text: string, count: number) => {
  const graphemes = splitGraphemes(text);
  return graphemes.length > count ? `…${graphemes.slice(-count).join('')}` : text;
};

/** One line of a message: the keyword with a few words around it. */
export function messageSnippet(message: string, keyword: string): TextPart[] {
  const text = message.replace(/\s+/g, ' ').trim();
  const range = findKeywordRange(text, keyword);
  if (!range) return splitAtHit(keepFirst(text, 2 * SNIPPET_CONTEXT_GRAPHEMES), '');
  const [start, end] = range;
  return [
    { text: keepLast(text.slice(0, start), SNIPPET_CONTEXT_GRAPHEMES), hit: false },
    { text: text.slice(start, end), hit: true },
    { text: keepFirst(text.slice(end), SNIPPET_CONTEXT_GRAPHEMES), hit: false },
  ].filter((part) => part.text !== '');
}

function ownTextOf(message: ImMessage): string {
  const { textElem, atTextElem, quoteElem, fileElem, pictureElem } = message;
  const text = textElem?.content || atTextElem?.text || quoteElem?.text || fileElem?.fileName;
  return text || (pictureElem ? imageCaptionOf(message) : '');
}

/** What was found in a message: its own text, or that of the message it answers. */
export function messageHitText(message: ImMessage, keyword: string): string {
  const shown = collectedOriginalOf(message) ?? message;
  const own = ownTextOf(shown);
  const quoted = shown.quoteElem?.quoteMessage;
  if (!quoted || includesKeyword(own, keyword)) return own;
  const quotedText = ownTextOf(quoted);
  return includesKeyword(quotedText, keyword) ? quotedText : own;
}

/** Somebody may be looking for a person by user name or ID. */
export const looksLikeAccountID = (keyword: string): boolean =>
  /^(?:[A-Za-z0-9]{4,20}|[0-9]{1,20})$/.test(keyword.trim());
