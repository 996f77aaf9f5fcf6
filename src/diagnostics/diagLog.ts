import { isRecord } from '@/base/records';
import { readLocalList, writeLocal } from '@/base/storage';
import { redactSecrets } from './redact';

type DiagLevel = 'info' | 'warn' | 'error';

interface DiagEntry {
  ts: number;
  /** milliseconds since the page came back to the front; -1 when it never left */
  wakeOffsetMs: number;
  level: DiagLevel;
  msg: string;
}

const RING_KEY = 'vrelmoot:diag:ring';
const DIAG_RING_MAX = 200;
const DIAG_MSG_MAX = 300;

let ring: DiagEntry[] = [];
let loaded = false;
let wakeAt = 0;

export const cut = (text: string, max: number) => (text.length > max ? `${text.slice(0, max)}…` : text);

const isEntry = (value: unknown): value is DiagEntry => isRecord(value) && typeof value.msg === 'string';

/** Reads what earlier pages wrote; what this page wrote before comes after it. */
export function loadDiagRing(): void {
  if (loaded) return;
  loaded = true;
  ring = readLocalList(RING_KEY)
    .slice(-DIAG_RING_MAX)
    .filter(isEntry)
    .map((entry) => ({ ...entry, msg: redactSecrets(entry.msg) }));
}

function store(): void {
  if (writeLocal(RING_KEY, JSON.stringify(ring))) return;
  ring = ring.slice(-DIAG_RING_MAX / 2);
  writeLocal(RING_KEY, JSON.stringify(ring));
}

/** Writes one line into the log that the user can read, copy and upload. */
export function diagLog(message: string, level: DiagLevel = 'info'): void {
  loadDiagRing();
  const ts = Date.now();
  const msg = cut(redactSecrets(message), DIAG_MSG_MAX);
  ring.push({ ts, wakeOffsetMs: wakeAt ? ts - wakeAt : -1, level, msg });
  ring = ring.slice(-DIAG_RING_MAX);
  store();
}

/** The entries, oldest first. */
export function diagEntries(): DiagEntry[] {
  loadDiagRing();
  return [...ring];
}

const clearHooks = new Set<() => void>();
/** Runs whenever the user empties the log. */
export const onDiagCleared = (hook: () => void) => void clearHooks.add(hook);

export function clearDiag(): void {
  loaded = true;
  ring = [];
  store();
  for (const hook of clearHooks) hook();
}

export function noteWake(at: number): void {
  wakeAt = at;
}

const WAKE_SUPPRESS_MS = 45_000;
/** Errors right after a return to the front are side effects of the sleep. */
export const isWakeWindow = () => wakeAt > 0 && Date.now() - wakeAt < WAKE_SUPPRESS_MS;

export function formatDiagTime(ts: number): string {
  const time = new Date(ts);
  const two = (value: number) => String(value).padStart(2, '0');
  const clock = [time.getHours(), time.getMinutes(), time.getSeconds()].map(two).join(':');
  return `${clock}.${String(time.getMilliseconds()).padStart(3, '0')}`;
}

export const diagText = () =>
  diagEntries()
    .map(({ ts, wakeOffsetMs, level, msg }) => {
      const wake = wakeOffsetMs >= 0 ? ` +${wakeOffsetMs}ms` : '';
      return `${formatDiagTime(ts)}${wake} [${level.charAt(0).toUpperCase()}] ${msg}`;
    })
    .join('\n');

const ERROR_FIELDS = ['errCode', 'errMsg', 'message', 'code', 'reason'] as const;

function toJsonText(value: object): string {
  const seen = new WeakSet<object>();
  try {
    const text = JSON.stringify(value, (_, field: unknown) => {
      if (typeof field !== 'object' || field === null) return field;
      if (seen.has(field)) return '[circular]';
      seen.add(field);
      return field;
    });
    return text ?? String(value);
  } catch {
    return `[unserializable ${Object.prototype.toString.call(value)}]`;
  }
}

/** Any error value as one line. */
export function describeError(error: unknown): string {
  if (error instanceof Error) return `${error.name}: ${error.message}`;
  if (typeof error !== 'object' || error === null) return String(error);
  const record = error as Record<string, unknown>;
  const fields = ERROR_FIELDS.filter((name) => record[name] !== undefined).map((name) => `${name}=${record[name]}`);
  return [...fields, toJsonText(error)].join(' ');
}
