import { parseRecord } from '@/base/records';
import { CODE } from './codes';
import type { Im } from './im';
import { ImError } from './imError';

const DEPTH_LIMIT = 40;
const URL_FIELD = /url$/i;

/** The path of an object in our own storage, which every device places on the address it uses; null for any other URL. */
function ownPath(im: Im, url: string): string | null {
  const start = url.indexOf('/object/');
  return start >= 0 && im.host.uploadedBy(url) !== null ? url.slice(start) : null;
}

export function requireOwnPath(im: Im, url: string): string {
  const path = ownPath(im, url);
  if (path === null) throw new ImError(CODE.foreignMedia, 'not in our storage');
  return path;
}

/**
 * Cards, quoted and forwarded messages are drawn like any other: addresses outside our storage are emptied in them,
 * or a picture could tell somebody else's server who looks at it.
 */
export function withOwnMedia<T>(im: Im, value: T): T {
  return clean(im, value, '', 0) as T;
}

function clean(im: Im, value: unknown, field: string, depth: number): unknown {
  if (depth > DEPTH_LIMIT) throw new ImError(CODE.badArgument, 'nested too deeply');
  if (typeof value === 'string') return cleanText(im, value, field, depth);
  if (Array.isArray(value)) return value.map((item) => clean(im, item, '', depth + 1));
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, clean(im, item, key, depth + 1)]));
}

/** Contents of custom and face messages are JSON texts, or a plain address, in a field `data`. */
function cleanText(im: Im, value: string, field: string, depth: number): string {
  if (URL_FIELD.test(field)) return ownPath(im, value) ?? '';
  if (field !== 'data') return value;
  if (/^\s*(https?:)?\/\//i.test(value)) return ownPath(im, value) ?? '';
  const inner = parseRecord(value);
  return inner ? JSON.stringify(clean(im, inner, '', depth + 1)) : value;
}
