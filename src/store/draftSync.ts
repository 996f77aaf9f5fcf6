import { businessApi } from '@/api/client';
import { getUserID } from '@/api/credentials';
import { readErrCode } from '@/api/errorText';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { emitDraftEvent } from '@/im/appEvents';
import { IMSDK } from '@/im/imsdk';
import type { ImConversation } from '@/im/types';
import {
  type DraftEntry,
  draftLedger,
  isDraftDirty,
  mergeRemoteDraft,
  NO_DRAFT,
  type RemoteDraft,
} from './draftLedger';
import { formatDraftText, parseDraftText } from './draftText';
import { createDraftUploadQueue } from './draftUploadQueue';
import { useConversationStore } from './useConversationStore';
import { selfUserID, useUserStore } from './useUserStore';

/** `skipped`: nothing could be decided; `kept`: what was typed here stays. */
type DraftOutcome = 'skipped' | 'ignored' | 'kept' | 'applied';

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

const refusals = new Map<string, DraftRefusal>();
/** Conversations into whose record in the IM core the draft still has to be copied. */
const pendingMirrors = new Set<string>();

const warn = (what: string, conversationID: string, error: unknown, detail = '') =>
  diagLog(`draftSync: ${what} conv=${conversationID.slice(-6)}${detail} ${describeError(error)}`, 'warn');

const queue = createDraftUploadQueue({
  upload: async (conversationID, text) => {
    draftLedger.set(conversationID, { ...(draftLedger.get(conversationID) ?? NO_DRAFT), u: true });
    const { data } = await businessApi.post<{ updatedAt?: number }>('/conversation/set_draft', {
      conversationID,
      text,
    });
    return data?.updatedAt ?? 0;
  },
  onUploaded: (conversationID, text, updatedAt) => {
    syncDraftOwner();
    const { l, t } = draftLedger.get(conversationID) ?? { l: text, t: 0 };
    draftLedger.set(conversationID, { l: l ?? text, s: text, t: Math.max(t, updatedAt) });
    liftRefusal(conversationID, text);
  },
  onFailed: (conversationID, text, error) => {
    const code = readErrCode(error);
    if (code === undefined || RETRYABLE_CODES.includes(code)) {
      warn('草稿上传失败（脏标记保留，连网 / 打开会话 / 冷启动重放）', conversationID, error);
      return;
    }
    const kind = code === TOO_LONG ? 'tooLong' : 'rejected';
    refusals.set(conversationID, { text, kind });
    emitDraftEvent('DRAFT_UPLOAD_STATE', { conversationID, text, failure: kind });
    warn('草稿被服务端拒收，仅保存在本机、文本不变不再传', conversationID, error, ` kind=${kind}`);
  },
});

function liftRefusal(conversationID: string, text: string): void {
  if (refusals.delete(conversationID)) {
    emitDraftEvent('DRAFT_UPLOAD_STATE', { conversationID, text, failure: null });
  }
}

function submitDraftIfDirty(conversationID: string): void {
  const entry = draftLedger.get(conversationID);
  if (!entry || entry.l === null || !isDraftDirty(entry)) return;
  if (refusals.get(conversationID)?.text !== entry.l) queue.submit(conversationID, entry.l);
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

/** The chats list shows and orders drafts by the copy in the IM core's conversation. */
async function mirrorDraftToSdk(conversationID: string): Promise<void> {
  pendingMirrors.add(conversationID);
  try {
    if (!(await readConversation(conversationID))) return;
    const text = localDraftText(conversationID) ?? '';
    await IMSDK.setConversationDraft({ conversationID, draftText: formatDraftText(text) });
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
    const current = draftLedger.get(conversationID) ?? NO_DRAFT;
    const isTypedMeanwhile = current !== NO_DRAFT && current.l !== null;
    if (isTypedMeanwhile) return current;
    const entry = { ...current, l: parseDraftText(conversation.draftText) };
    draftLedger.set(conversationID, entry);
    return entry;
  } catch (error) {
    warn('读本地草稿字段失败', conversationID, error);
    return null;
  }
}

async function fetchServerDraft(conversationID: string): Promise<RemoteDraft | null> {
  try {
    const { data } = await businessApi.post<{ text?: unknown; serverTime?: number; updatedAt?: number }>(
      '/conversation/get_draft',
      { conversationID },
    );
    const text = typeof data?.text === 'string' ? data.text : '';
    return { text, at: data?.serverTime || data?.updatedAt || 0 };
  } catch (error) {
    warn('get_draft 失败', conversationID, error);
    return null;
  }
}

async function applyRemoteDraft(
  conversationID: string,
  remote: RemoteDraft,
  sdkDraftText?: string,
): Promise<DraftOutcome> {
  const entry = await ensureDraftEntry(conversationID);
  if (!entry) return 'skipped';
  let merge = mergeRemoteDraft(entry, remote);
  if (merge.outcome === 'needFull') {
    const full = await fetchServerDraft(conversationID);
    if (!full) return 'skipped';
    // The user may have typed while the server was asked.
    merge = mergeRemoteDraft(draftLedger.get(conversationID) ?? entry, full);
  }
  if (merge.outcome === 'needFull') return 'skipped';
  if (merge.outcome === 'ignored') return 'ignored';
  if (merge.outcome === 'kept') {
    draftLedger.set(conversationID, merge.entry);
    return 'kept';
  }
  if (merge.changed) draftLedger.set(conversationID, merge.entry);
  else draftLedger.note(conversationID, merge.entry);
  const text = merge.entry.l ?? '';
  const isMirrorStale = sdkDraftText !== undefined && sdkDraftText !== text;
  if (merge.changed || isMirrorStale || pendingMirrors.has(conversationID)) {
    await mirrorDraftToSdk(conversationID);
  }
  if (merge.changed) emitDraftEvent('DRAFT_LEDGER_CHANGED', { conversationID, text });
  return 'applied';
}

/** Keeps what the user typed, shows it in the chats list and sends it to their other devices. */
export async function setLocalDraft(conversationID: string, text: string): Promise<void> {
  if (!conversationID) return;
  syncDraftOwner();
  const entry = draftLedger.get(conversationID) ?? NO_DRAFT;
  if (entry.l !== text) {
    // Stored at once, not behind a slow upload: the page may be about to go.
    draftLedger.set(conversationID, { ...entry, l: text });
    queue.clearBackoff(conversationID);
    if (refusals.get(conversationID)?.text !== text) liftRefusal(conversationID, text);
    pendingMirrors.add(conversationID);
  }
  await queue.run(conversationID, async () => {
    if (pendingMirrors.has(conversationID)) await mirrorDraftToSdk(conversationID);
    submitDraftIfDirty(conversationID);
  });
}

export const localDraftText = (conversationID: string): string | undefined =>
  draftLedger.get(conversationID)?.l ?? undefined;

export const draftUploadFailure = (conversationID: string): DraftRefusal | undefined => refusals.get(conversationID);

export async function refreshDraftFromServer(conversationID: string): Promise<DraftOutcome> {
  return queue.run(conversationID, async () => {
    const remote = await fetchServerDraft(conversationID);
    const outcome = remote ? await applyRemoteDraft(conversationID, remote) : 'skipped';
    submitDraftIfDirty(conversationID);
    return outcome;
  });
}

export async function applyDraftPush(push: DraftPush): Promise<DraftOutcome> {
  const { conversationID, text, hasDraft, updatedAt, truncated } = push;
  if (!conversationID) return 'skipped';
  const remote = { text: hasDraft ? text : '', at: updatedAt, truncated: hasDraft && truncated };
  return queue.run(conversationID, () => applyRemoteDraft(conversationID, remote));
}

interface ServerDraft {
  conversationID?: unknown;
  text?: unknown;
}

async function listServerDrafts(): Promise<{ texts: Map<string, string>; serverTime: number }> {
  const { data } = await businessApi.post<ServerDraft[] | { drafts?: ServerDraft[]; serverTime?: number }>(
    '/conversation/list_drafts',
    { conversationIDs: [], withServerTime: true },
  );
  const { drafts = [], serverTime = 0 } = Array.isArray(data) ? { drafts: data } : (data ?? {});
  const texts = new Map<string, string>();
  for (const { conversationID, text } of drafts) {
    if (typeof conversationID === 'string' && conversationID) {
      texts.set(conversationID, typeof text === 'string' ? text : '');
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
      const remote = { text: texts.get(conversationID) ?? '', at: serverTime };
      const outcome = await queue.run(conversationID, () =>
        applyRemoteDraft(conversationID, remote, sdkDrafts.get(conversationID)),
      );
      if (outcome === 'applied') applied += 1;
    }
    draftLedger.save();
    diagLog(`draftSync: 冷启动对账 候选=${candidates.size} 云端=${texts.size} 采用=${applied}`);
    for (const [conversationID] of draftLedger.all()) submitDraftIfDirty(conversationID);
  } catch (error) {
    diagLog(`draftSync: list_drafts 批量刷新失败 ${describeError(error)}`, 'warn');
  }
}

draftLedger.follow((conversationID, text) => emitDraftEvent('DRAFT_LEDGER_CHANGED', { conversationID, text }));

let isWatchingOwner = false;

export function watchDraftOwner(): void {
  syncDraftOwner();
  if (isWatchingOwner) return;
  isWatchingOwner = true;
  useUserStore.subscribe(syncDraftOwner);
}
