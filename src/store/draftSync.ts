import { businessApi } from '@/api/client';
import { getUserID } from '@/api/credentials';
import { readErrCode } from '@/api/errorText';
import { isSessionExpiredCode } from '@/api/sessionPolicy';
import { newOperationID } from '@/base/ids';
import { createLanes } from '@/base/lane';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { emitDraftEvent } from '@/im/appEvents';
import { IMSDK } from '@/im/imsdk';
import type { ImConversation } from '@/im/types';
import { draftLedger } from './draftLedger';
import { type DraftEntry, isDraftDirty, mergeServerDraft, mergeTexts, NO_DRAFT, type ServerDraft } from './draftMerge';
import { formatDraftText, parseDraftText } from './draftText';
import { useConversationStore } from './useConversationStore';
import { selfUserID, useUserStore } from './useUserStore';

/** Why the server does not take a draft, which then stays on this device. */
interface DraftRefusal {
  text: string;
  kind: 'tooLong' | 'rejected';
}

/** What a "draft_update" message of the user's other device says. */
export interface DraftPush {
  conversationID: string;
  text: string;
  hasDraft: boolean;
  updatedAt: number;
  truncated: boolean;
}

const TOO_LONG = 21101;
const RETRYABLE_CODES = [0, 21102, 21103];
const FIRST_BACKOFF_MS = 2000;
const MAX_BACKOFF_MS = 30_000;
/** Another device may write at the same moment, again and again. */
const UPLOADS_AT_ONCE = 3;

/** All that concerns one conversation's draft is done one after the other. */
const inTurn = createLanes();
/** Conversations whose upload has not begun yet. */
const submitted = new Set<string>();
/** Conversations whose upload has failed; until the timer ends nothing is sent. */
const backoffs = new Map<string, { failures: number; timer?: ReturnType<typeof setTimeout> }>();
const refusals = new Map<string, DraftRefusal>();
/** Conversations into whose record in the IM core the draft still has to be copied. */
const pendingMirrors = new Set<string>();

const warn = (what: string, conversationID: string, error: unknown, detail = '') =>
  diagLog(`draftSync: ${what} conv=${conversationID.slice(-6)}${detail} ${describeError(error)}`, 'warn');

function liftRefusal(conversationID: string, text: string): void {
  if (refusals.delete(conversationID)) {
    emitDraftEvent('DRAFT_UPLOAD_STATE', { conversationID, text, failure: null });
  }
}

function adoptDraftOwner(userID: string): void {
  if (!draftLedger.adopt(userID)) return;
  for (const [conversationID, { l }] of draftLedger.all()) {
    if (l !== null) emitDraftEvent('DRAFT_LEDGER_CHANGED', { conversationID, text: l });
  }
}

function syncDraftOwner(): void {
  adoptDraftOwner(selfUserID());
}

const readConversation = async (conversationID: string): Promise<ImConversation | undefined> =>
  (await IMSDK.getMultipleConversation([conversationID])).data?.find((item) => item.conversationID === conversationID);

/**
 * The chats list shows and orders drafts by the copy in the IM core's conversation. `draftTextTime`: of a draft that was
 * written elsewhere; without it the text is a new one.
 */
async function mirrorDraftToSdk(conversationID: string, draftTextTime?: number): Promise<void> {
  pendingMirrors.add(conversationID);
  try {
    if (!(await readConversation(conversationID))) return;
    const text = localDraftText(conversationID) ?? '';
    await IMSDK.setConversationDraft({ conversationID, draftText: formatDraftText(text), draftTextTime });
    if ((localDraftText(conversationID) ?? '') === text) pendingMirrors.delete(conversationID);
  } catch (error) {
    warn('本地草稿字段镜像失败', conversationID, error);
  }
}

/** The draft with its local text, which the IM core knows when the ledger doesn't. */
async function ensureDraftEntry(conversationID: string): Promise<DraftEntry | null> {
  const known = draftLedger.get(conversationID);
  if (known && known.l !== null) return known;
  try {
    const conversation = await readConversation(conversationID);
    if (!conversation) return null;
    const text = parseDraftText(conversation.draftText);
    return draftLedger.change(conversationID, (entry) =>
      // Something may have been typed meanwhile.
      entry === NO_DRAFT || entry.l === null ? { ...entry, l: text } : entry,
    );
  } catch (error) {
    warn('读本地草稿字段失败', conversationID, error);
    return null;
  }
}

async function fetchServerDraft(conversationID: string): Promise<ServerDraft | null> {
  const { u } = draftLedger.get(conversationID) ?? {};
  try {
    const { data } = await businessApi.post<{
      text?: unknown;
      serverTime?: number;
      updatedAt?: number;
      arrivedAt?: number;
    }>('/conversation/get_draft', { conversationID, openRequestID: u?.id });
    const text = typeof data?.text === 'string' ? data.text : '';
    const { serverTime, updatedAt: writtenAt, arrivedAt } = data ?? {};
    return { text, at: serverTime || writtenAt || 0, writtenAt, arrived: arrivedAt ? u?.text : undefined };
  } catch (error) {
    warn('get_draft 失败', conversationID, error);
    return null;
  }
}

/** Gives whether the text on this device has become another one. */
async function takeServerDraft(conversationID: string, draft: ServerDraft, sdkDraftText?: string): Promise<boolean> {
  const before = localDraftText(conversationID);
  const { l } = draftLedger.change(conversationID, (entry) => mergeServerDraft(entry, draft));
  const text = l ?? '';
  const isChanged = text !== (before ?? '');
  if (isChanged) emitDraftEvent('DRAFT_LEDGER_CHANGED', { conversationID, text });
  const isMirrorStale = sdkDraftText !== undefined && sdkDraftText !== text;
  if (isChanged || isMirrorStale || pendingMirrors.has(conversationID)) {
    await mirrorDraftToSdk(conversationID, text === draft.text ? draft.writtenAt : undefined);
  }
  return isChanged;
}

/** For a copy that the server has told of, which may be only its beginning. */
async function hearOfServerDraft(
  conversationID: string,
  told: ServerDraft & { truncated?: boolean },
  sdkDraftText?: string,
): Promise<boolean> {
  const entry = await ensureDraftEntry(conversationID);
  if (!entry) return false;
  // Was it made from what this device has sent last? Only the server knows, when no answer came.
  const isUnclear = entry.u !== undefined && entry.u.text !== told.text;
  const draft = told.truncated || isUnclear ? await fetchServerDraft(conversationID) : told;
  return draft !== null && takeServerDraft(conversationID, draft, sdkDraftText);
}

/** What has to be uploaded; nothing when the server has it, or has refused it. */
function unsentText(conversationID: string): string | undefined {
  const entry = draftLedger.get(conversationID);
  if (!entry || entry.l === null || !isDraftDirty(entry)) return undefined;
  return refusals.get(conversationID)?.text === entry.l ? undefined : entry.l;
}

function endBackoff(conversationID: string): void {
  clearTimeout(backoffs.get(conversationID)?.timer);
  backoffs.delete(conversationID);
}

function tryAgainLater(conversationID: string): void {
  const failures = (backoffs.get(conversationID)?.failures ?? 0) + 1;
  endBackoff(conversationID);
  const wait = Math.min(MAX_BACKOFF_MS, FIRST_BACKOFF_MS * 2 ** (failures - 1));
  const timer = setTimeout(() => {
    backoffs.set(conversationID, { failures });
    submitDraftIfDirty(conversationID);
  }, wait);
  backoffs.set(conversationID, { failures, timer });
}

function noteUploadFailure(conversationID: string, text: string, error: unknown): void {
  const code = readErrCode(error);
  // A refusal is an answer too.
  if (code !== undefined) draftLedger.change(conversationID, ({ u: _, ...entry }) => entry);
  if (code === undefined || RETRYABLE_CODES.includes(code) || isSessionExpiredCode(code)) {
    tryAgainLater(conversationID);
    warn('草稿上传失败（脏标记保留，连网 / 打开会话 / 冷启动重放）', conversationID, error);
    return;
  }
  const kind = code === TOO_LONG ? 'tooLong' : 'rejected';
  refusals.set(conversationID, { text, kind });
  emitDraftEvent('DRAFT_UPLOAD_STATE', { conversationID, text, failure: kind });
  warn('草稿被服务端拒收，仅保存在本机、文本不变不再传', conversationID, error, ` kind=${kind}`);
}

/** Gives whether the server has answered. */
async function uploadDraft(conversationID: string, text: string): Promise<boolean> {
  const id = newOperationID();
  const { t } = draftLedger.change(conversationID, (entry) => ({ ...entry, u: { id, text } }));
  try {
    const body = { conversationID, text, seenAt: t, requestID: id };
    const { data } = await businessApi.post<{ updatedAt?: number; unseenText?: string }>(
      '/conversation/set_draft',
      body,
    );
    endBackoff(conversationID);
    const { updatedAt: at = 0, unseenText } = data ?? {};
    if (unseenText === undefined) {
      liftRefusal(conversationID, text);
      await takeServerDraft(conversationID, { text, at, arrived: text });
    } else {
      draftLedger.change(conversationID, ({ u: _, ...entry }) => entry);
      await takeServerDraft(conversationID, { text: unseenText, at });
    }
    return true;
  } catch (error) {
    noteUploadFailure(conversationID, text, error);
    return false;
  }
}

async function uploadWhatIsUnsent(conversationID: string): Promise<void> {
  for (let uploads = 0; uploads < UPLOADS_AT_ONCE; uploads += 1) {
    if (draftLedger.get(conversationID)?.u) {
      const draft = await fetchServerDraft(conversationID);
      if (!draft) return tryAgainLater(conversationID);
      await takeServerDraft(conversationID, draft);
    }
    const text = unsentText(conversationID);
    if (text === undefined || !(await uploadDraft(conversationID, text))) return;
  }
}

function submitDraftIfDirty(conversationID: string): void {
  const isHeldBack = backoffs.get(conversationID)?.timer !== undefined;
  if (isHeldBack || submitted.has(conversationID) || unsentText(conversationID) === undefined) return;
  submitted.add(conversationID);
  void inTurn(conversationID, () => {
    submitted.delete(conversationID);
    return uploadWhatIsUnsent(conversationID);
  });
}

/**
 * Keeps what the user typed, shows it in the chats list and sends it to their other devices. `basedOn` is the text that
 * it was made from: what has come since stays beside it.
 */
export async function setLocalDraft(conversationID: string, typed: string, basedOn?: string): Promise<void> {
  if (!conversationID) return;
  syncDraftOwner();
  const before = localDraftText(conversationID);
  // Stored at once, not behind a slow upload: the page may be about to go.
  const entry = draftLedger.change(conversationID, (stored) => {
    const l = mergeTexts(basedOn ?? stored.l ?? '', typed, stored.l ?? basedOn ?? '');
    return l === stored.l ? stored : { ...stored, l };
  });
  const text = entry.l ?? '';
  if (text !== typed) emitDraftEvent('DRAFT_LEDGER_CHANGED', { conversationID, text });
  if (text !== before) {
    endBackoff(conversationID);
    if (refusals.get(conversationID)?.text !== text) liftRefusal(conversationID, text);
    pendingMirrors.add(conversationID);
  }
  await inTurn(conversationID, async () => {
    if (pendingMirrors.has(conversationID)) await mirrorDraftToSdk(conversationID);
    submitDraftIfDirty(conversationID);
  });
}

export const localDraftText = (conversationID: string): string | undefined =>
  draftLedger.get(conversationID)?.l ?? undefined;

export const draftUploadFailure = (conversationID: string): DraftRefusal | undefined => refusals.get(conversationID);

export async function refreshDraftFromServer(conversationID: string): Promise<void> {
  await inTurn(conversationID, async () => {
    const entry = await ensureDraftEntry(conversationID);
    const draft = entry && (await fetchServerDraft(conversationID));
    if (draft) await takeServerDraft(conversationID, draft);
    submitDraftIfDirty(conversationID);
  });
}

export async function applyDraftPush(push: DraftPush): Promise<void> {
  const { conversationID, text, hasDraft, updatedAt, truncated } = push;
  if (!conversationID) return;
  const told = { text: hasDraft ? text : '', at: updatedAt, truncated: hasDraft && truncated };
  await inTurn(conversationID, () => hearOfServerDraft(conversationID, told));
  submitDraftIfDirty(conversationID);
}

interface ListedDraft {
  conversationID?: unknown;
  text?: unknown;
  updatedAt?: number;
}

interface ListedText {
  text: string;
  writtenAt?: number;
}

async function listServerDrafts(): Promise<{ texts: Map<string, ListedText>; serverTime: number }> {
  const { data } = await businessApi.post<ListedDraft[] | { drafts?: ListedDraft[]; serverTime?: number }>(
    '/conversation/list_drafts',
    { conversationIDs: [], withServerTime: true },
  );
  const { drafts = [], serverTime = 0 } = Array.isArray(data) ? { drafts: data } : (data ?? {});
  const texts = new Map<string, ListedText>();
  for (const { conversationID, text, updatedAt } of drafts) {
    if (typeof conversationID === 'string' && conversationID) {
      texts.set(conversationID, { text: typeof text === 'string' ? text : '', writtenAt: updatedAt });
    }
  }
  return { texts, serverTime };
}

/** Brings all drafts of this device and of the server together, after a login and after every sync. */
export async function reconcileDraftsOnColdStart(): Promise<void> {
  try {
    adoptDraftOwner(selfUserID() || getUserID());
    const { texts, serverTime } = await listServerDrafts();
    const sdkDrafts = new Map(
      useConversationStore
        .getState()
        .conversationList.map(({ conversationID, draftText }) => [conversationID, parseDraftText(draftText)]),
    );
    const withSdkDraft = [...sdkDrafts].filter(([, text]) => text).map(([conversationID]) => conversationID);
    const candidates = new Set([...texts.keys(), ...draftLedger.all().map(([id]) => id), ...withSdkDraft]);
    let applied = 0;
    for (const conversationID of candidates) {
      const remote = { text: '', ...texts.get(conversationID), at: serverTime };
      const isChanged = await inTurn(conversationID, () =>
        hearOfServerDraft(conversationID, remote, sdkDrafts.get(conversationID)),
      );
      if (isChanged) applied += 1;
    }
    draftLedger.save();
    diagLog(`draftSync: 冷启动对账 候选=${candidates.size} 云端=${texts.size} 采用=${applied}`);
    for (const [conversationID] of draftLedger.all()) {
      // The server can be reached again.
      endBackoff(conversationID);
      submitDraftIfDirty(conversationID);
    }
  } catch (error) {
    diagLog(`draftSync: list_drafts 批量刷新失败 ${describeError(error)}`, 'warn');
  }
}

draftLedger.follow((conversationID, text) => emitDraftEvent('DRAFT_LEDGER_CHANGED', { conversationID, text }));

// Before anything is drawn: a chat that seems to have no draft would let go of what that answers.
adoptDraftOwner(getUserID());

let isWatchingOwner = false;

export function watchDraftOwner(): void {
  syncDraftOwner();
  if (isWatchingOwner) return;
  isWatchingOwner = true;
  useUserStore.subscribe(syncDraftOwner);
}
