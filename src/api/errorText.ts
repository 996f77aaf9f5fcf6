/** Keys of the `mobile` texts. */
export const NETWORK_TEXT_KEY = 'networkNotStable';
export const FALLBACK_TEXT_KEY = 'operationFailed';
const SERVER_BUSY_TEXT_KEY = 'errCodeServerBusy';
/** What the IM core answers while it has no connection. */
const NO_CONNECTION = 90004;

/**
 * The server's answer never came: it got lost, or a gateway or the sign-in page of a hotel spoke in its place. The message
 * is that of a broken connection, and so are the texts.
 */
export class UnansweredError extends Error {
  override name = 'UnansweredError';
  constructor(
    request: string,
    /** of the answer that came instead */
    readonly status: number,
  ) {
    super(`Network Error: ${request} got an answer of somebody else (${status})`);
  }
}

/** A code as the servers write it: a number, or a text of digits. */
export function toErrCode(value: unknown): number | undefined {
  if (typeof value === 'number') return Number.isFinite(value) ? value : undefined;
  return typeof value === 'string' && /^[0-9]+$/.test(value) ? Number(value) : undefined;
}

export const readErrCode = (error: unknown): number | undefined =>
  toErrCode((error as { errCode?: unknown } | null | undefined)?.errCode);

/** For the words of a failure; what to do about it is for `isUnanswered` to say. */
export function isNetworkError(error: unknown): boolean {
  if (readErrCode(error) !== undefined) return false;
  const message = String((error as { message?: unknown } | null | undefined)?.message ?? '');
  return /timeout|Network Error|ECONNABORTED|Failed to fetch/i.test(message);
}

/**
 * "Not known": nobody refused, and the request may have been done all the same. Then nothing is told as failed, and what
 * must not be done twice is asked again only with the same `requestID` or key.
 */
export function isUnanswered(error: unknown): boolean {
  const code = readErrCode(error);
  return code === undefined || code === NO_CONNECTION;
}

interface ErrorTextOptions {
  fallback?: string;
  /** looked at before the table of the domain */
  extra?: Readonly<Record<number, string>>;
}

/** The key of the text that a failure gets: the one rule for every table of codes. */
export function errorTextKey(
  error: unknown,
  table: Readonly<Record<number, string>>,
  { fallback = FALLBACK_TEXT_KEY, extra = {} }: ErrorTextOptions = {},
): string {
  if (isNetworkError(error)) return NETWORK_TEXT_KEY;
  const code = readErrCode(error);
  if (code === undefined) return fallback;
  const known = extra[code] ?? table[code];
  if (known) return known;
  if (code === NO_CONNECTION) return NETWORK_TEXT_KEY;
  return code >= 500 && code <= 599 ? SERVER_BUSY_TEXT_KEY : fallback;
}
