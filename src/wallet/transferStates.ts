/*
 * Looks up the server's records of transfers and derives from them what a transfer card shows. A
 * card calls ensure, which skips what is known, on its way or asked for too recently, and hands
 * the rest to a batch fetcher. Answers land in the store and in local storage, and cards redraw
 * through their selectors. The sets beside the store follow an ID from asking to answer: whatever
 * ends a request has to clear inFlight, or ensure will not ask for that ID again.
 */
import { useEffect } from 'react';
import { create } from 'zustand';
import { readErrCode } from '@/api/errorText';
import { onAppResume, onPageVisible } from '@/base/appLifecycle';
import { fieldsOf, parseRecord } from '@/base/records';
import { readLocal, writeLocal } from '@/base/storage';
import { BatchFetcher } from '@/store/batchFetcher';
import { selfUserID, useSelfUserID } from '@/store/useUserStore';
import { getTransferStates, type TransferRecord } from './walletApi';
import { WALLET_ERR } from './walletErrors';

const STORED_MAX = 500;
const IDS_PER_REQUEST = 50;
/** After this time a transfer that the server did not know is asked for again. */
export const TRANSFER_ABSENT_RECHECK_MS = 60_000;
const GIVEN_UP_WAIT_MS = 30_000;
const THROTTLE_FLOOR_MS = 30_000;
const RESUME_EVERY_MS = 5000;
const TOO_MANY_REQUESTS: readonly number[] = [WALLET_ERR.tooFrequent, 20952];

interface TransferStateStore {
  /** Final once known. Absent until the first card shows: by then it is known who has signed in. */
  rows?: Readonly<Record<string, TransferRecord>>;
  /** when the server last did not know a transfer */
  absent: Readonly<Record<string, number>>;
  ensure: (transferID: string) => void;
}

const inFlight = new Set<string>();
/**
 * Filled when the fetcher gives up. A Map keeps insertion order, and entries are deleted before a
 * new try, so the latest failures stand at the end.
 */
const givenUpAt = new Map<string, number>();
let resumedAt = Number.NEGATIVE_INFINITY;

function readRecord(value: unknown): TransferRecord | undefined {
  const { transferID, fromUserID, toUserID, amountCents, remark, createdAt } = fieldsOf(value);
  const areTexts = typeof transferID === 'string' && typeof fromUserID === 'string' && typeof toUserID === 'string';
  // Used for server answers and for stored data alike. The amount must already be a number: 500
  // passes, while "500", 0 and 1.5 discard the whole record.
  if (!areTexts || !transferID || !Number.isSafeInteger(amountCents) || Number(amountCents) <= 0) return undefined;
  return {
    transferID,
    fromUserID,
    toUserID,
    amountCents: Number(amountCents),
    remark: typeof remark === 'string' ? remark : '',
    createdAt: Number(createdAt) || 0,
  };
}

/**
 * The user is read at each call, so every account has its own entry.
 */
const storageKey = () => `vrel_transfer_truth_v1:${selfUserID()}` as const;

function storedRows(): Record<string, TransferRecord> {
  const rows: Record<string, TransferRecord> = {};
  for (const [key, value] of Object.entries(parseRecord(readLocal(storageKey())) ?? {})) {
    const record = readRecord(value);
    // An entry filed under another ID than its own is dropped, as a card would otherwise show a
    // different transfer's amount.
    if (record?.transferID === key) rows[key] = record;
  }
  return rows;
}

function storeRows(rows: Record<string, TransferRecord>): void {
  // Records without a usable date carry createdAt 0, so they sort last and are the first to fall
  // out above the limit.
  const newest = Object.values(rows)
    .sort((a, b) => b.createdAt - a.createdAt)
    .slice(0, STORED_MAX);
  writeLocal(storageKey(), JSON.stringify(Object.fromEntries(newest.map((record) => [record.transferID, record]))));
}

/** The server's record of each transfer that a chat shows: what a message says about money counts for nothing. */
export const useTransferStateStore = create<TransferStateStore>()((set, get) => ({
  absent: {},

  ensure: (transferID) => {
    if (!get().rows) set({ rows: storedRows() });
    const { rows = {}, absent } = get();
    if (!transferID || rows[transferID] || inFlight.has(transferID)) return;
    const now = Date.now();
    // A missing time counts as minus infinity, which makes the difference infinite, so a first
    // request passes both waits.
    if (now - (absent[transferID] ?? Number.NEGATIVE_INFINITY) < TRANSFER_ABSENT_RECHECK_MS) return;
    if (now - (givenUpAt.get(transferID) ?? Number.NEGATIVE_INFINITY) < GIVEN_UP_WAIT_MS) return;
    givenUpAt.delete(transferID);
    watchReturns();
    schedule(transferID);
  },
}));

function schedule(transferID: string): void {
  inFlight.add(transferID);
  fetcher.schedule(transferID);
}

async function fetchStates(ids: string[]): Promise<void> {
  for (let start = 0; start < ids.length; start += IDS_PER_REQUEST) {
    // 120 IDs go out as 50, 50 and 20. Each part is saved before the next is asked for, so an
    // error in the second keeps the first.
    const asked = ids.slice(start, start + IDS_PER_REQUEST);
    const states = (await getTransferStates(asked))?.states ?? [];
    // Read after the await, since the store may have changed meanwhile; the copies give the
    // selectors new objects to compare.
    const store = useTransferStateStore.getState();
    const [rows, absent] = [{ ...store.rows }, { ...store.absent }];
    for (const record of states.map(readRecord)) {
      if (record && asked.includes(record.transferID)) rows[record.transferID] = record;
    }
    for (const transferID of asked) {
      inFlight.delete(transferID);
      // An ID that was asked for but is missing from the answer, or whose record was unreadable,
      // counts as absent from now on.
      if (rows[transferID]) delete absent[transferID];
      else absent[transferID] = Date.now();
    }
    useTransferStateStore.setState({ rows, absent });
    storeRows(rows);
  }
}

const isTooManyRequests = (error: unknown) =>
  TOO_MANY_REQUESTS.includes(readErrCode(error) ?? 0) || fieldsOf(error).status === 429;

const fetcher = new BatchFetcher({
  name: 'TransferStates',
  batchWindowMs: 300,
  maxBackoffMs: 20_000,
  maxAttempts: 6,
  fetch: fetchStates,
  throttleFloorMs: (error) => (isTooManyRequests(error) ? THROTTLE_FLOOR_MS : null),
  onGiveUp: (ids) => {
    for (const transferID of ids) {
      inFlight.delete(transferID);
      givenUpAt.set(transferID, Date.now());
    }
  },
});

/** Whoever comes back to the app, or to the network, need not wait for what was given up. */
function retryGivenUp(): void {
  const now = Date.now();
  const { rows } = useTransferStateStore.getState();
  // Page, network and app events can arrive together for one return; within 5 seconds only the
  // first does anything.
  if (now - resumedAt < RESUME_EVERY_MS) return;
  resumedAt = now;
  // At most the 50 latest failures are taken, one request's worth; older ones stay for a later
  // return or the next ensure. Copying the keys first allows deleting inside the loop.
  for (const transferID of [...givenUpAt.keys()].slice(-IDS_PER_REQUEST)) {
    givenUpAt.delete(transferID);
    if (!rows?.[transferID] && !inFlight.has(transferID)) schedule(transferID);
  }
  fetcher.expedite();
}

let isWatching = false;

function watchReturns(): void {
  // The listeners are added once, at the first real request, and stay for the life of the page.
  if (isWatching) return;
  isWatching = true;
  onPageVisible(retryGivenUp);
  window.addEventListener('online', retryGivenUp);
  onAppResume(retryGivenUp);
}

interface TransferCardState {
  phase: 'verified' | 'unverified' | 'loading';
  amountCents?: number;
  remark: string;
  /** the signed-in user has paid */
  isSelf: boolean;
  labelKey: string;
}

interface TransferFacts {
  transferID: string;
  record: TransferRecord | undefined;
  isAbsent: boolean;
  selfID: string;
  /** the signed-in user has sent the message */
  isSender: boolean;
}

export function transferCardState(facts: TransferFacts): TransferCardState {
  const { transferID, record, isAbsent, selfID, isSender } = facts;
  // A record outranks the absent mark, and who paid is then taken from the record; isSender only
  // fills in while there is none.
  if (record && record.transferID === transferID) {
    const isSelf = record.fromUserID === selfID;
    const labelKey = isSelf ? 'wallet.transferSent' : 'wallet.transferDeposited';
    return { phase: 'verified', amountCents: record.amountCents, remark: record.remark, isSelf, labelKey };
  }
  // An empty ID can never be looked up, so it is unverified at once instead of loading forever.
  const isUnknown = !transferID || isAbsent;
  return {
    phase: isUnknown ? 'unverified' : 'loading',
    remark: '',
    isSelf: isSender,
    labelKey: isUnknown ? 'wallet.transferUnverified' : 'wallet.transferVerifying',
  };
}

export function useTransferCardState(transferID: string, isSender: boolean): TransferCardState {
  const selfID = useSelfUserID();
  const record = useTransferStateStore((state) => state.rows?.[transferID]);
  // ensure leaves the mark in place while it asks again, so the card stays unverified and does not
  // flicker back to loading.
  const isAbsent = useTransferStateStore((state) => transferID in state.absent);
  useEffect(() => {
    // Waits for the user ID because the first ensure reads the storage entry that is named after
    // it.
    if (selfID) useTransferStateStore.getState().ensure(transferID);
  }, [selfID, transferID]);
  return transferCardState({ transferID, record, isAbsent, selfID, isSender });
}
