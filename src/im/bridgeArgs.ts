/*
 * Turns values into the text the core takes, gives files a name with an extension, and evens out
 * records. Merging and filling share one idea of empty: undefined, null, '' and 0 give way to the
 * other record's value, while false and empty lists count as values. Only `fillEmptyFields` writes
 * into a record it was given; the other helpers return a new value or the one they got.
 */
import { fieldsOf, isRecord, type JsonRecord } from '@/base/records';

/** Encodes arguments and results on their way between the app and the phone shell's core. */

const MIME_EXTENSIONS: Record<string, string> = {
  'image/jpeg': 'jpg',
  'image/jpg': 'jpg',
  'image/png': 'png',
  'image/gif': 'gif',
  'image/webp': 'webp',
  'image/bmp': 'bmp',
  'image/heic': 'heic',
  'image/heif': 'heif',
  'video/mp4': 'mp4',
  'video/webm': 'webm',
  'video/quicktime': 'mov',
  'video/3gpp': '3gp',
  'audio/webm': 'webm',
  'audio/mp4': 'm4a',
  'audio/mpeg': 'mp3',
  'audio/ogg': 'ogg',
  'audio/wav': 'wav',
  'audio/x-wav': 'wav',
  'audio/aac': 'aac',
  'application/pdf': 'pdf',
};
const HAS_EXTENSION = /\.[A-Za-z0-9]{1,8}$/;

/**
 * `JSON.stringify(undefined)` gives no text at all, so undefined is sent as `null`.
 */
export const toJson = (value: unknown) => JSON.stringify(value ?? null);
/**
 * Text passes as it is; encoding it again would wrap it in a second pair of quotes.
 */
export const toJsonText = (value: unknown) => (typeof value === 'string' ? value : toJson(value));
export const toText = (value: unknown) => (value === undefined || value === null ? '' : String(value));

/**
 * Judges by shape, so a plain Blob passes too, although it has no `name`.
 */
export const isBlobLike = (value: unknown): value is File =>
  isRecord(value) && typeof value.slice === 'function' && typeof value.size === 'number';

export function requireBlob(value: unknown, label: string): File {
  if (!isBlobLike(value)) throw new Error(`native bridge: ${label} is not a File/Blob`);
  return value;
}

/**
 * A file called `rec` of type `audio/mp4` becomes `rec.m4a`, and an unknown type gives `.bin`. The
 * fallback name gets its extension unchecked, so it is to be passed without one.
 */
export function fileNameWithExtension(
  file: { name?: string; type?: string },
  fallbackName: string,
  fallbackType = '',
): string {
  const name = file.name || fallbackName;
  if (file.name && HAS_EXTENSION.test(file.name)) return name;
  // Parameters are cut off before the lookup: `audio/webm;codecs=opus` is found as `audio/webm`.
  const type = (file.type || fallbackType).split(';')[0]?.trim().toLowerCase() ?? '';
  return `${name}.${MIME_EXTENSIONS[type] ?? 'bin'}`;
}

const isEmpty = (value: unknown) => value === undefined || value === null || value === '' || value === 0;

/** The base without its `uuid`, with the non-empty fields of the source over it. */
export function mergeNonEmpty(source: unknown, base: unknown): JsonRecord {
  // The rest pattern makes a new record, so the base stays unchanged. Only the base loses its
  // `uuid`; a non-empty one in the source is still copied.
  const { uuid: _, ...merged } = fieldsOf(base);
  for (const [field, value] of Object.entries(fieldsOf(source))) {
    if (!isEmpty(value)) merged[field] = value;
  }
  return merged;
}

/** Fills what the target leaves empty. */
export function fillEmptyFields(target: JsonRecord, source: JsonRecord): void {
  for (const [field, value] of Object.entries(source)) {
    // With a target of `dataSize: 0, duration: 3` and a source of `dataSize: 5, duration: 4`, the
    // target ends with 5 and 3.
    if (isEmpty(target[field]) && !isEmpty(value)) target[field] = value;
  }
}

function normalizeBlockUser(record: unknown): unknown {
  if (!isRecord(record) || typeof record.blockUserID !== 'string') return record;
  const hasUserID = typeof record.userID === 'string' && record.userID !== '';
  return hasUserID ? record : { ...record, userID: record.blockUserID };
}

/** The phone's core names a blocked user by another field. */
export const normalizeBlockUsers = (value: unknown): unknown =>
  Array.isArray(value) ? value.map(normalizeBlockUser) : value;
