import { describeError, diagLog } from './diagLog';

const RESTORE_KEY = 'vrelmoot:preventive-restore';
const PREVENTIVE_RESTORE_TTL_MS = 10 * 60_000;

/** Which chat was open when the page reloaded by itself. */
export interface PreventiveRestore {
  /** '' = none was open */
  conversationID: string;
  draft: string;
  at: number;
}

let isRestorePending = readRecord() !== null;

export function savePreventiveRestore(conversationID: string): void {
  try {
    const record: PreventiveRestore = { conversationID, draft: '', at: Date.now() };
    localStorage.setItem(RESTORE_KEY, JSON.stringify(record));
  } catch (error) {
    diagLog(`preventive restore save failed: ${describeError(error)}`, 'warn');
  }
}

/** The record counts once: it is removed whether or not it could be read. */
export function takePreventiveRestore(): PreventiveRestore | null {
  const record = readRecord();
  clearPreventiveRestore();
  return record;
}

export function clearPreventiveRestore(): void {
  if (typeof localStorage === 'undefined') return;
  try {
    localStorage.removeItem(RESTORE_KEY);
  } catch (error) {
    diagLog(`preventive restore clear failed: ${describeError(error)}`, 'warn');
  }
}

export function endPreventiveRestoreUi(reason: string): void {
  if (!isRestorePending) return;
  isRestorePending = false;
  diagLog(`preventive restore ui end: ${reason}`);
}

/** Drafts are kept by their own ledger, so a restored chat needs nothing here. */
export function restoreDraftHook(_conversationID: string, _draft: string): void {}

function readRecord(): PreventiveRestore | null {
  if (typeof localStorage === 'undefined') return null;
  try {
    const text = localStorage.getItem(RESTORE_KEY);
    const record: unknown = text === null ? null : JSON.parse(text);
    if (!isRestoreRecord(record)) return null;
    const ageMs = Date.now() - record.at;
    if (ageMs <= PREVENTIVE_RESTORE_TTL_MS) return record;
    diagLog(`preventive restore expired (${ageMs}ms)`);
  } catch (error) {
    diagLog(`preventive restore read failed: ${describeError(error)}`, 'warn');
  }
  return null;
}

function isRestoreRecord(value: unknown): value is PreventiveRestore {
  const record = value as Partial<PreventiveRestore> | null;
  return (
    typeof record?.conversationID === 'string' && typeof record.draft === 'string' && typeof record.at === 'number'
  );
}
