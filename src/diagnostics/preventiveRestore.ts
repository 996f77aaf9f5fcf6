import { readLocal, removeLocal, writeLocal } from '@/base/storage';
import { describeError, diagLog } from './diagLog';

const RESTORE_KEY = 'vrelmoot:preventive-restore';
const PREVENTIVE_RESTORE_TTL_MS = 10 * 60_000;

/** Where somebody was reading further up in a chat. */
export interface ReadingPlace {
  messageID: string;
  /** how many below it the person had only been told of */
  unseenCount: number;
  /** Messages with a higher number are new. */
  newestSeq: number;
}

/** Which chat was open when the page reloaded by itself. */
interface PreventiveRestore {
  /** '' = none was open */
  conversationID: string;
  /** always '': drafts are kept by their own ledger */
  draft: string;
  at: number;
  /** nothing at the newest end */
  place?: ReadingPlace;
}

/** as the page before has left it, until a chat has been opened on this one */
let left = readRecord();
let isRestorePending = left !== null;
/** the chat that was looked at last, also on the page before */
let reading: Pick<PreventiveRestore, 'conversationID' | 'place'> | null = left;
/** the chat of the notification that was tapped last */
let announcedID = '';

export function noteReadingPlace(conversationID: string, place: ReadingPlace | undefined): void {
  left = null;
  reading = { conversationID, place };
}

/** Where the person was reading before the reload. */
export const placeLeftIn = (conversationID: string): ReadingPlace | undefined =>
  left?.conversationID === conversationID ? left.place : undefined;

/** What a tapped notification has announced comes before the place where the person was reading. */
export function noteAnnounced(conversationID: string): void {
  announcedID = conversationID;
}
export const isAnnounced = (conversationID: string): boolean => conversationID === announcedID;

export function savePreventiveRestore(conversationID: string): void {
  const place = reading?.conversationID === conversationID ? reading.place : undefined;
  const record: PreventiveRestore = { conversationID, draft: '', at: Date.now(), place };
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

function isReadingPlace(value: unknown): value is ReadingPlace {
  const place = value as Partial<ReadingPlace> | null;
  return (
    typeof place?.messageID === 'string' && typeof place.unseenCount === 'number' && typeof place.newestSeq === 'number'
  );
}

function isRestoreRecord(value: unknown): value is PreventiveRestore {
  const record = value as Partial<PreventiveRestore> | null;
  return (
    typeof record?.conversationID === 'string' &&
    typeof record.draft === 'string' &&
    typeof record.at === 'number' &&
    (record.place === undefined || isReadingPlace(record.place))
  );
}
