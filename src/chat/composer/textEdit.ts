import { clamp } from '@/base/numbers';
import { splitGraphemes } from '@/format/graphemes';

/** The counter shows from this share of the longest text on. */
export const COUNTER_SHOW_RATIO = 0.9;

/** A text after an edit; positions count in UTF-16 units, as text fields do. */
export interface EditedText {
  text: string;
  caret: number;
}

function aroundSelection(text: string, start: number, end: number): [before: string, after: string] {
  const from = clamp(start, 0, text.length);
  return [text.slice(0, from), text.slice(Math.max(from, end))];
}

export function insertAtSelection(text: string, start: number, end: number, insert: string): EditedText {
  const [before, after] = aroundSelection(text, start, end);
  return { text: before + insert + after, caret: before.length + insert.length };
}

/** Removes the selection, else the character before the caret as the user sees it. */
export function deleteBackward(text: string, start: number, end: number): EditedText {
  const [before, after] = aroundSelection(text, start, end);
  const isSelection = before.length + after.length < text.length;
  const removed = isSelection ? 0 : (splitGraphemes(before).at(-1)?.length ?? 0);
  const kept = before.slice(0, before.length - removed);
  return { text: kept + after, caret: kept.length };
}

/** What may stand before the "@" of an e-mail address. */
const IN_ADDRESS = /[\w.%+-]/;

/** Where an "@" was typed just now that calls somebody; -1 for any other change. */
export function mentionTriggerIndex(before: string, text: string, caret: number): number {
  const index = caret - 1;
  const isTyped = text.length === before.length + 1 && text[index] === '@';
  return isTyped && !IN_ADDRESS.test(text[index - 1] ?? '') ? index : -1;
}

/** Puts "@name" in place of the "@" at the index, or at the end when that is gone. */
export function insertMention(text: string, index: number, name: string): EditedText {
  const mention = `@${name} `;
  if (text[index] === '@') return insertAtSelection(text, index, index + 1, mention);
  const space = /(^|[ \n])$/.test(text) ? '' : ' ';
  return insertAtSelection(text, text.length, text.length, space + mention);
}
