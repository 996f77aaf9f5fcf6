import { afterEach, beforeEach, expect, test, vi } from 'vitest';

const sdk = vi.hoisted(() => ({ getMultipleConversation: vi.fn(), setConversationDraft: vi.fn() }));
const post = vi.hoisted(() => vi.fn());
vi.mock('@/im/imsdk', () => ({ IMSDK: sdk }));
vi.mock('@/api/client', () => ({ businessApi: { post } }));
vi.mock('@/api/userApi', () => ({}));

import { draftEvents } from '@/im/appEvents';
import { createDraftLedgerStore, draftLedger } from './draftLedger';
import {
  applyDraftPush,
  draftUploadFailure,
  localDraftText,
  reconcileDraftsOnColdStart,
  refreshDraftFromServer,
  resetDrafts,
  setLocalDraft,
} from './draftSync';
import { useUserStore } from './useUserStore';

const CHAT = 'si_me_ann';
const push = (text: string, updatedAt: number, more = {}) =>
  applyDraftPush({ conversationID: CHAT, text, hasDraft: text !== '', updatedAt, truncated: false, ...more });
const uploads = () =>
  post.mock.calls.filter(([path]) => path === '/conversation/set_draft').map(([, body]) => body.text);
const sdkDrafts = () => sdk.setConversationDraft.mock.calls.map(([{ draftText }]) => draftText);

/** What the business server answers, by path; a rejection when there is nothing. */
let answers: Record<string, unknown>;

beforeEach(() => {
  vi.useFakeTimers();
  answers = { '/conversation/set_draft': { updatedAt: 1000 } };
  post.mockImplementation(async (path: string) => {
    const data = answers[path];
    if (data === undefined) throw new Error('Network Error');
    if (typeof data === 'number') throw { errCode: data };
    return { data };
  });
  sdk.getMultipleConversation.mockImplementation(async ([conversationID]: string[]) => ({
    data: [{ conversationID, draftText: '' }],
  }));
  useUserStore.getState().updateSelfInfo({ userID: 'me' });
});
afterEach(() => {
  resetDrafts();
  globalThis.localStorage?.clear();
  vi.useRealTimers();
  vi.resetAllMocks();
});

test('a draft reaches the list and the server; one from another device replaces it', async () => {
  const changed = vi.fn();
  draftEvents.on('DRAFT_LEDGER_CHANGED', changed);
  await setLocalDraft(CHAT, 'hello');
  await vi.runAllTimersAsync();
  expect([sdkDrafts(), uploads()]).toEqual([['{"text":"hello"}'], ['hello']]);
  expect(draftLedger.get(CHAT)).toEqual({ l: 'hello', s: 'hello', t: 1000 });

  expect(await push('stale', 1000)).toBe('ignored');
  expect(await push('', 2000)).toBe('applied');
  expect(sdkDrafts().at(-1)).toBe('');
  expect(changed).toHaveBeenCalledExactlyOnceWith({ conversationID: CHAT, text: '' });
  draftEvents.off('DRAFT_LEDGER_CHANGED', changed);
});

test('what was typed here and not sent yet wins, and is sent after the next sync', async () => {
  answers = {};
  await setLocalDraft(CHAT, 'mine');
  await vi.runAllTimersAsync();
  expect(await push('theirs', 2000)).toBe('kept');
  expect(localDraftText(CHAT)).toBe('mine');
  answers = { '/conversation/list_drafts': { drafts: [], serverTime: 3000 }, '/conversation/set_draft': {} };
  await vi.advanceTimersByTimeAsync(2000);
  await reconcileDraftsOnColdStart();
  await vi.runAllTimersAsync();
  expect(uploads()).toEqual(['mine', 'mine']);
});

test('a text that was sent does not come back from the server, although the answer to its upload was lost', async () => {
  let onServer = '';
  post.mockImplementation(async (path: string, { text }: { text: string }) => {
    if (path === '/conversation/list_drafts') {
      return { data: { drafts: [{ conversationID: CHAT, text: onServer }], serverTime: 3000 } };
    }
    const isAnswered = onServer !== '';
    onServer = text;
    if (!isAnswered) throw new Error('Network Error');
    return { data: { updatedAt: 2000 } };
  });
  await setLocalDraft(CHAT, 'hello');
  await vi.runAllTimersAsync();
  expect(onServer).toBe('hello');
  await setLocalDraft(CHAT, '');
  await vi.runAllTimersAsync();
  expect(onServer).toBe('');
  await reconcileDraftsOnColdStart();
  expect(localDraftText(CHAT)).toBe('');
});

test('a shortened push is completed from the server', async () => {
  expect(await push('beg', 2000, { truncated: true })).toBe('skipped');
  answers['/conversation/get_draft'] = { text: 'beginning and end', updatedAt: 2000 };
  expect(await push('beg', 2000, { truncated: true })).toBe('applied');
  expect(localDraftText(CHAT)).toBe('beginning and end');
});

test('a refused draft stays on this device until its text changes', async () => {
  answers['/conversation/set_draft'] = 21101;
  await setLocalDraft(CHAT, 'too long');
  await vi.runAllTimersAsync();
  expect(draftUploadFailure(CHAT)).toEqual({ text: 'too long', kind: 'tooLong' });
  await setLocalDraft(CHAT, 'too long');
  answers['/conversation/set_draft'] = {};
  await setLocalDraft(CHAT, 'short');
  await vi.runAllTimersAsync();
  expect(uploads()).toEqual(['too long', 'short']);
  expect(draftUploadFailure(CHAT)).toBeUndefined();
});

test('text is kept at once, although an upload is still on its way', async () => {
  post.mockReturnValue(new Promise(() => {}));
  await setLocalDraft(CHAT, 'first');
  await vi.runAllTimersAsync();
  void setLocalDraft(CHAT, 'second');
  expect(localDraftText(CHAT)).toBe('second');
});

test("an answer that comes after the sign-out does not touch the next user's drafts", async () => {
  let answer = (_: unknown) => {};
  post.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  const refresh = refreshDraftFromServer(CHAT);
  await vi.runAllTimersAsync();
  resetDrafts();
  useUserStore.getState().updateSelfInfo({ userID: 'ann' });
  answer({ data: { text: 'secret of the last user', updatedAt: 1 } });
  expect(await refresh).toBe('skipped');
  expect(draftLedger.all()).toEqual([]);
});

test('the ledger takes over older drafts and what was typed before the user was known', () => {
  const stored = new Map([['vrel:draftbase:me', '[["a","from the server"],["b",7]]']]);
  const ledger = createDraftLedgerStore(
    {
      read: (key) => stored.get(key) ?? null,
      write: (key, text) => void stored.set(key, text),
      remove: (key) => void stored.delete(key),
    },
    2,
  );
  ledger.set('typed', { l: 'early', s: '', t: 0 });
  ledger.adopt('me');
  expect([...stored.keys()]).toEqual(['vrel:draftledger:me']);
  expect(ledger.all()).toEqual([
    ['a', { l: null, s: 'from the server', t: 0 }],
    ['typed', { l: 'early', s: '', t: 0 }],
  ]);
  ledger.set('newest', { l: 'x', s: '', t: 0 });
  expect(ledger.all().map(([id]) => id)).toEqual(['typed', 'newest']);
});
