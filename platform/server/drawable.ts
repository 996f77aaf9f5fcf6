import { isRecord, parseRecord } from '@/base/records';
import { codePointCount } from '@/format/graphemes';
import { NAME_MAX, TEXT_MAX } from '@/format/text';

/** The last moment that a date can name; nothing that is counted comes near it. */
const NUMBER_MAX = 8.64e15;

/** Far deeper than histories within histories. */
const DEPTH_MAX = 200;

const NAME_FIELD = /name$/i;
/** They hold JSON texts, whose own members are looked at. */
const JSON_FIELDS = new Set(['data', 'detail', 'ex', 'extension', 'localEx']);

function isShort(text: string, field: string, depth: number): boolean {
  const record = JSON_FIELDS.has(field) ? parseRecord(text) : undefined;
  if (record) return isDrawable(record, '', depth + 1);
  if (NAME_FIELD.test(field) && text.length > NAME_MAX) return false;
  return text.length <= TEXT_MAX || codePointCount(text) <= TEXT_MAX;
}

/** False when a text, a name or a number is in it that no app could have made, however deep it stands. */
export function isDrawable(value: unknown, field = '', depth = 0): boolean {
  if (depth > DEPTH_MAX) return false;
  if (typeof value === 'string') return isShort(value, field, depth);
  if (typeof value === 'number') return Math.abs(value) <= NUMBER_MAX;
  if (Array.isArray(value)) return value.every((item) => isDrawable(item, '', depth + 1));
  return !isRecord(value) || Object.entries(value).every(([key, item]) => isDrawable(item, key, depth + 1));
}
