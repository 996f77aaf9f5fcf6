// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

/**
 * Module mocks are hoisted above the imports, so the functions they hand out must be hoisted as
 * well or they would not exist yet.
 */
const sdk = vi.hoisted(() => ({ getMultipleConversation: vi.fn(), setConversationDraft: vi.fn() }));
const post = vi.hoisted(() => vi.fn());
vi.mock('@/im/imsdk', () => ({ IMSDK: sdk }));
vi.mock('@/api/client', () => ({ businessApi: { post } }));
vi.mock('@/api/userApi', () => ({}));

import { draftEvents } from '@/im/appEvents';
import { createDraftLedger, draftLedger } from './draftLedger';
import { mergeTexts } from './draftMerge';
import {
  applyDraftPush,
  draftUploadFailure,
  localDraftText,
  reconcileDraftsOnColdStart,
  setLocalDraft,
} from './draftSync';
import { useUserStore } from './useUserStore';

let CHAT = '';
/**
 * The ledger, backoffs and refusals live as long as the module, and clearing the storage does not
 * empty the ledger's memory. A new conversation for each test keeps them apart.
 */
let chats = 0;
const draft = (l: string) => ({ l, s: '', t: 0 });
const push = (text: string, updatedAt: number, more = {}) =>
  applyDraftPush({ conversationID: CHAT, text, hasDraft: text !== '', updatedAt, truncated: false, ...more });
/**
 * Failed attempts count too, because a mock records its call before it rejects.
 */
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
    // No code means no answer: the entry keeps its open upload `u`. A number is thrown as a code,
    // which counts as an answer and drops `u`.
    if (data === undefined) throw new Error('Network Error');
    if (typeof data === 'number') throw { errCode: data };
    return { data };
  });
  // The conversation has to be found here; otherwise nothing is mirrored and a push for an unknown
  // draft is ignored.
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
  // `setLocalDraft` only waits for the mirror. The upload takes a later turn, which this lets run
  // without ending a backoff.
  await vi.advanceTimersByTimeAsync(0);
  expect([sdkDrafts(), uploads()]).toEqual([['{"text":"hello"}'], ['hello']]);
  expect(draftLedger.get(CHAT)).toEqual({ l: 'hello', s: 'hello', t: 1000 });

  // The upload was answered with time 1000, and a copy that is not newer than that is left out.
  await push('stale', 1000);
  expect(localDraftText(CHAT)).toBe('hello');
  await push('', 2000);
  expect(sdkDrafts().at(-1)).toBe('');
  expect(changed).toHaveBeenCalledExactlyOnceWith({ conversationID: CHAT, text: '' });
  draftEvents.off('DRAFT_LEDGER_CHANGED', changed);
});

test.each([
  ['nothing was changed there', 'a', 'b', 'a', 'b'],
  ['nothing was changed here', 'a', 'a', '', ''],
  ['sent here while it was written on there', 'a', '', 'a and more', 'a and more'],
  ['written on here while it was sent there', 'a', 'a and more', '', 'a and more'],
  ['sent here while something was written below', 'a', '', 'a\nb', 'b'],
  ['different texts', '', 'mine', 'theirs', 'theirs\nmine'],
  ['the same line changed in two ways', 'x\na\ny', 'x\na1\ny', 'x\na2\ny', 'x\na2\na1\ny'],
  ['different lines changed', 'a\nb', 'a\nb1', 'a2\nb', 'a2\nb1'],
  ['a line more in both', 'a', 'a\nmine', 'a\ntheirs', 'a\ntheirs\nmine'],
])('two texts become one: %s', (_, base, mine, theirs, expected) => {
  expect(mergeTexts(base, mine, theirs)).toBe(expected);
});

test('what another device wrote while this one was offline stays, whether something was typed or sent here', async () => {
  const server = { drafts: [{ conversationID: CHAT, text: 'from the laptop' }], serverTime: 3000 };
  answers = {};
  await setLocalDraft(CHAT, 'from the phone');
  await vi.advanceTimersByTimeAsync(0);
  await setLocalDraft(CHAT, '');
  answers = {
    '/conversation/list_drafts': server,
    '/conversation/get_draft': { ...server.drafts[0], serverTime: 3000 },
  };
  await reconcileDraftsOnColdStart();
  // The server reports no arrival, so the base is the last seen copy, ''. The emptied text equals
  // it and counts as unchanged, and the laptop's text wins.
  expect(localDraftText(CHAT)).toBe('from the laptop');

  answers = {};
  await setLocalDraft(CHAT, 'from the laptop, and the phone', 'from the laptop');
  server.drafts = [{ conversationID: CHAT, text: 'another one' }];
  server.serverTime = 4000;
  answers = {
    '/conversation/list_drafts': server,
    '/conversation/get_draft': { text: 'another one', serverTime: 4000 },
    '/conversation/set_draft': { updatedAt: 5000 },
  };
  // Ends the first backoff of 2000 ms. As the failed upload is still open, the retry asks the
  // server for its copy before it sends.
  await vi.advanceTimersByTimeAsync(2000);
  await reconcileDraftsOnColdStart();
  await vi.advanceTimersByTimeAsync(0);
  // Base 'from the laptop' was changed on both sides in its only line, so the server's line comes
  // first and the local one below. The merged text differs from the server's and is uploaded.
  expect(uploads().at(-1)).toBe('another one\nfrom the laptop, and the phone');
});

test('a text that was sent does not come back from the server, although the answer to its upload was lost', async () => {
  const server = { text: '', arrived: '' };
  post.mockImplementation(async (path: string, { text, requestID, openRequestID }: Record<string, string>) => {
    if (path === '/conversation/get_draft') {
      return { data: { text: server.text, serverTime: 3000, arrivedAt: openRequestID === server.arrived ? 1000 : 0 } };
    }
    // Has to be read before the assignment below fills `arrived`: the first upload is stored but
    // its answer gets lost, later ones are answered.
    const isAnswered = server.arrived !== '';
    Object.assign(server, { text, arrived: requestID });
    if (!isAnswered) throw new Error('Network Error');
    return { data: { updatedAt: 4000 } };
  });
  await setLocalDraft(CHAT, 'hello');
  await vi.advanceTimersByTimeAsync(0);
  await setLocalDraft(CHAT, '');
  await vi.advanceTimersByTimeAsync(0);
  // The server names 'hello' as arrived, which makes it the base, and the empty text a change made
  // here. Against the last seen copy, '', it would count as unchanged and 'hello' would return.
  expect([server.text, localDraftText(CHAT)]).toEqual(['', '']);
});

test('a text whose upload was not answered goes when another device has sent it', async () => {
  answers = {};
  await setLocalDraft(CHAT, 'hello');
  await vi.advanceTimersByTimeAsync(0);
  // `arrivedAt` makes 'hello' the base, equal to the local text, so the push's '' is taken.
  // Without it the base would be '', and 'hello' would stay.
  answers['/conversation/get_draft'] = { text: '', serverTime: 3000, arrivedAt: 1000 };
  await push('', 2000);
  expect(localDraftText(CHAT)).toBe('');
});

test('a sent text goes from the other device too, although the first upload of the empty draft fails', async () => {
  await setLocalDraft(CHAT, 'hello');
  await vi.advanceTimersByTimeAsync(0);
  answers = {};
  await setLocalDraft(CHAT, '');
  // The retry at 2000 ms fails while asking for the server's copy, so it uploads nothing. The wait
  // doubles to 4000 ms and the next attempt comes at 6000 ms.
  await vi.advanceTimersByTimeAsync(5000);
  answers = { '/conversation/set_draft': { updatedAt: 2000 }, '/conversation/get_draft': { text: 'hello' } };
  await vi.advanceTimersByTimeAsync(10_000);
  expect(uploads()).toEqual(['hello', '', '']);
  expect(draftLedger.get(CHAT)).toEqual({ l: '', s: '', t: 2000 });
});

test('an old draft keeps its time on a new device', async () => {
  answers['/conversation/list_drafts'] = {
    drafts: [{ conversationID: CHAT, text: 'later', updatedAt: 500 }],
    serverTime: 9000,
  };
  await reconcileDraftsOnColdStart();
  // `serverTime` 9000 orders the copies in the ledger, while the list gets the time of writing,
  // 500, so that an old draft does not move up as new.
  expect(sdk.setConversationDraft).toHaveBeenCalledWith({
    conversationID: CHAT,
    draftText: '{"text":"later"}',
    draftTextTime: 500,
  });
});

test('a shortened push is completed from the server', async () => {
  await push('beg', 2000, { truncated: true });
  expect(localDraftText(CHAT)).toBeUndefined();
  answers['/conversation/get_draft'] = { text: 'beginning and end', updatedAt: 2000 };
  // The same time is accepted again, because the failed fetch before left no newer time in the
  // ledger.
  await push('beg', 2000, { truncated: true });
  expect(localDraftText(CHAT)).toBe('beginning and end');
});

test('a refused draft stays on this device until its text changes', async () => {
  answers['/conversation/set_draft'] = 21101;
  await setLocalDraft(CHAT, 'too long');
  await vi.advanceTimersByTimeAsync(0);
  expect(draftUploadFailure(CHAT)).toEqual({ text: 'too long', kind: 'tooLong' });
  // Equal to the refused text, so it is not sent; only a different text lifts the refusal.
  await setLocalDraft(CHAT, 'too long');
  answers['/conversation/set_draft'] = {};
  await setLocalDraft(CHAT, 'short');
  await vi.advanceTimersByTimeAsync(0);
  expect(uploads()).toEqual(['too long', 'short']);
  expect(draftUploadFailure(CHAT)).toBeUndefined();
});

test('the end of the session refuses no draft', async () => {
  // Such a code leads to a later retry, not to a refusal.
  answers['/conversation/set_draft'] = 1503;
  await setLocalDraft(CHAT, 'hello');
  await vi.advanceTimersByTimeAsync(0);
  expect(uploads()).toEqual(['hello']);
  expect(draftUploadFailure(CHAT)).toBeUndefined();
});

test('text is kept at once, although an upload is still on its way', async () => {
  post.mockReturnValue(new Promise(() => {}));
  await setLocalDraft(CHAT, 'first');
  await vi.advanceTimersByTimeAsync(0);
  // Not awaited, since its turn comes after an upload that never ends. The ledger is changed
  // before the first await.
  void setLocalDraft(CHAT, 'second');
  expect(localDraftText(CHAT)).toBe('second');
});

test('the ledger takes over older drafts and what was typed before the user was known', () => {
  localStorage.setItem('vrel:draftbase:ann', '[["a","from the server"],["b",7]]');
  localStorage.setItem('vrel:draftledger:ben', '[["a",{"l":"open","s":"","t":0,"u":true}]]');
  const ledger = createDraftLedger(2);
  const set = (id: string, text: string, s = '') => ledger.change(id, (entry) => ({ ...entry, l: text, s }));
  set('typed', 'early');
  ledger.adopt('ann');
  expect(ledger.all()).toEqual([
    ['a', { l: null, s: 'from the server', t: 0 }],
    ['typed', draft('early')],
  ]);
  // Makes three entries where two fit: 'a' has no local text and is dropped. Next, 'uploaded'
  // equals its server copy and goes itself, as the two older ones are unsent.
  set('newest', 'x');
  set('uploaded', 'y', 'y');
  // what no server has stays, however many there are
  expect(ledger.all().map(([id]) => id)).toEqual(['typed', 'newest']);

  const withOpenUpload = createDraftLedger();
  withOpenUpload.adopt('ben');
  // An open upload stored as `true` has neither id nor text, so it is left out and the rest of the
  // entry is kept.
  expect(withOpenUpload.get('a')).toEqual(draft('open'));
});

test('two tabs keep the drafts of both', () => {
  const [here, there] = [createDraftLedger(), createDraftLedger()];
  for (const tab of [here, there]) tab.adopt('ann');
  const heard = vi.fn();
  there.follow(heard);
  here.change('b', () => draft('written here'));
  expect(heard).toHaveBeenCalledExactlyOnceWith('b', 'written here');
  there.change('c', () => draft('written there'));
  // An entry with nothing in it is removed, not stored. Each change reads the storage first, so
  // 'c' from the other tab survives this write.
  here.change('b', () => draft(''));
  const kept = [...createDraftLedger().all(), ...there.all()].map(([id, { l }]) => [id, l]);
  expect(kept).toEqual([['c', 'written there']]);
});
