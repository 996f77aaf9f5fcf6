// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

const sdk = vi.hoisted(() => ({ getMultipleConversation: vi.fn(), setConversationDraft: vi.fn() }));
const post = vi.hoisted(() => vi.fn());
vi.mock('@/im/imsdk', () => ({ IMSDK: sdk }));
vi.mock('@/api/client', () => ({ businessApi: { post } }));
vi.mock('@/api/userApi', () => ({}));

import { draftEvents } from '@/im/appEvents';
import { createDraftLedger, draftLedger } from './draftLedger';
import {
  applyDraftPush,
  draftUploadFailure,
  localDraftText,
  reconcileDraftsOnColdStart,
  setLocalDraft,
} from './draftSync';
import { useUserStore } from './useUserStore';

let CHAT = '';
let chats = 0;
const draft = (l: string) => ({ l, s: '', t: 0 });
const push = (text: string, updatedAt: number, more = {}) =>
  applyDraftPush({ conversationID: CHAT, text, hasDraft: text !== '', updatedAt, truncated: false, ...more });
const uploads = () =>
  post.mock.calls.filter(([path]) => path === '/conversation/set_draft').map(([, body]) => body.text);
const sdkDrafts = () => sdk.setConversationDraft.mock.calls.map(([{ draftText }]) => draftText);

/** What the business server answers, by path; a rejection when there is nothing. */
let answers: Record<string, unknown>;

beforeEach(() => {
  chats += 1;
  CHAT = `si_me_${chats}`;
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
  localStorage.clear();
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

test('the ledger takes over older drafts and what was typed before the user was known', () => {
  localStorage.setItem('vrel:draftbase:ann', '[["a","from the server"],["b",7]]');
  const ledger = createDraftLedger(2);
  ledger.set('typed', draft('early'));
  ledger.adopt('ann');
  expect(Object.keys(localStorage)).toEqual(['vrel:draftledger:ann']);
  expect(ledger.all()).toEqual([
    ['a', { l: null, s: 'from the server', t: 0 }],
    ['typed', draft('early')],
  ]);
  ledger.set('newest', draft('x'));
  expect(ledger.all().map(([id]) => id)).toEqual(['typed', 'newest']);
});

test('two tabs keep the drafts of both, also what one of them could not store at once', () => {
  const [here, there] = [createDraftLedger(), createDraftLedger()];
  for (const tab of [here, there]) tab.adopt('ann');
  const heard = vi.fn();
  there.follow(heard);
  there.note('a', { l: 'noted', s: 'noted', t: 5 });
  here.set('b', draft('written here'));
  expect(heard).toHaveBeenCalledExactlyOnceWith('b', 'written here');
  there.set('c', draft('written there'));
  here.set('b', draft(''));
  const kept = [...createDraftLedger().all(), ...there.all()].map(([id, { l }]) => [id, l]);
  expect(kept).toEqual([
    ['a', 'noted'],
    ['c', 'written there'],
  ]);
});
