import { readLocal, removeLocal, writeLocal } from '@/base/storage';
import { describeError, diagLog } from './diagLog';

const RESTORE_KEY = 'vrelmoot:preventive-restore';
const PREVENTIVE_RESTORE_TTL_MS = 10 * 60_000;

/** Which chat was open when the page reloaded by itself. */
interface PreventiveRestore {
  /** '' = none was open */
  conversationID: string;
  /** always '': drafts are kept by their own ledger */
  draft: string;
  at: number;
}

let isRestorePending = readRecord() !== null;

export function savePreventiveRestore(conversationID: string): void {
  const record: PreventiveRestore = { conversationID, draft: '', at: Date.now() };
  if (!writeLocal(RESTORE_KEY, JSON.stringify(record))) diagLog('preventive restore save failed', 'warn');
}

/** The record counts once: it is removed whether or not it could be read. */
export function takePreventiveRestore(): PreventiveRestore | null {
  const record = readRecord();
  removeLocal(RESTORE_KEY);
  return record;
}

export function endPreventiveRestoreUi(reason: string): void {
  if (!isRestorePending) return;
  isRestorePending = false;
  diagLog(`preventive restore ui end: ${reason}`);
}

function readRecord(): PreventiveRestore | null {
  try {
    const record: unknown = JSON.parse(readLocal(RESTORE_KEY) ?? 'null');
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
