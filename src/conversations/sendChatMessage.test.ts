import { beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand';
import { draftEvents } from '@/im/appEvents';
import type { SendMessageArgument } from '@/im/sdkOperations';
import type { ImMessage } from '@/im/types';
import { newHistory, showNewest } from '@/messages/historyState';
import { hearMessages } from '@/messages/useMessageStore';
import { isReloadHeld } from '@/store/reloadHold';
import { useConnectionStore } from '@/store/useConnectionStore';
import { useUserStore } from '@/store/useUserStore';
import { draftTextOf, saveDraft } from './draftSaver';
import { withGroupEx } from './mediaMessages';
import { deleteFailedMessage, editChatMessage, resendChatMessage } from './messageChanges';
import { type SendInput, sendChatMessage } from './sendChatMessage';
import { sendLeftTexts } from './sendLeftTexts';
import { failedAsTooLarge, sendingSinceOf } from './sendPrepared';
import type { UnstoredText } from './unstoredTexts';

const core = vi.hoisted(() => ({
  builds: 0,
  canBuild: true,
  isLoggedIn: true,
  /** what the local database holds */
  stored: [] as unknown[],
  hints: [] as string[],
  send: vi.fn(),
}));

vi.mock('@/im/imsdk', () => {
  const build = async (fields: Partial<ImMessage>) => {
    if (!core.isLoggedIn) throw { errCode: 10101 };
    if (!core.canBuild) throw { errCode: -1, reason: 'VREL_MESSAGE_CREATE_FAILED' };
    core.builds += 1;
    const data = { clientMsgID: `m${core.builds}`, sendID: '1', recvID: '', groupID: '', status: 1, seq: 0, ex: '' };
    return { data: { ...data, sendTime: core.builds, createTime: Date.now(), ...fields } };
  };
  return {
    IMSDK: {
      createTextMessage: (content: string) => build({ contentType: 101, textElem: { content } }),
      createTextAtMessage: ({ text, atUserIDList }: { text: string; atUserIDList: string[] }) =>
        build({ contentType: 106, atTextElem: { text, atUserList: atUserIDList, atUsersInfo: [], isAtSelf: false } }),
      createQuoteMessage: ({ text, message }: { text: string; message: string }) =>
        build({ contentType: 114, quoteElem: { text, quoteMessage: JSON.parse(message) } }),
      createCustomMessage: ({ data }: { data: string }) =>
        build({ contentType: 110, customElem: { data, extension: '', description: '' } }),
      createSoundMessageByFile: ({ duration }: { duration: number }) =>
        build({ contentType: 103, soundElem: { duration } as ImMessage['soundElem'] }),
      sendMessage: core.send,
      deleteMessage: async () => ({}),
      findMessageList: async () => ({ data: { findResultItems: [{ messageList: core.stored }] } }),
      insertSingleMessageToLocalStorage: async ({ message }: { message: ImMessage }) =>
        core.hints.push(message.customElem?.data ?? ''),
    },
  };
});
vi.mock('@/media/image', () => ({}));
vi.mock('@/media/video', () => ({}));
vi.mock('@/media/upload', () => ({}));
vi.mock('@/media/mediaFormats', () => ({ IMAGE_UPLOAD_EXTENSIONS: ['png'] }));

const CHAT = 'si_1_2';
const FRIEND = { conversationID: CHAT, userID: '2' };
const GROUP = { conversationID: 'sg_9', groupID: '9' };
const hello: SendInput = { kind: 'text', text: 'hello' };

/** Keeps a message on its way until the given function is called. */
function holdSending(): () => void {
  let release = () => {};
  const isReleased = new Promise<void>((resolve) => {
    release = resolve;
  });
  core.send.mockImplementation((argument: SendMessageArgument) => isReleased.then(() => acknowledge(argument)));
  return release;
}

const acknowledge = async ({ message }: SendMessageArgument) => ({ data: { ...message, status: 2, seq: 5 } });
const refuse = (errCode?: number) => async () => {
  throw errCode === undefined ? new Error('broken') : { errCode };
};

const history = createStore(() => newHistory(CHAT));
hearMessages(history);
const listed = () => history.getState().messageList;
const shown = () => listed().map(({ clientMsgID, status }) => `${clientMsgID}:${status}`);

async function sendAndSettle(target: typeof FRIEND | typeof GROUP, input: SendInput, idempotencyKey?: string) {
  const result = await sendChatMessage(target, input, { idempotencyKey });
  if (!result.ok) throw new Error(result.reason);
  return { messages: result.messages, outcomes: await result.settled };
}

beforeEach(() => {
  Object.assign(core, { builds: 0, canBuild: true, stored: [], hints: [] });
  core.send.mockReset().mockImplementation(acknowledge);
  useUserStore.setState({ selfInfo: { userID: '1', nickname: 'Me', faceURL: '' } });
  history.setState(newHistory(CHAT));
});

test('a text shows at once, then as the server has it', async () => {
  const release = holdSending();
  const result = await sendChatMessage(FRIEND, hello);
  expect(shown()).toEqual(['m1:1']);
  release();
  expect(result.ok && (await result.settled)).toEqual([{ clientMsgID: 'm1', status: 'sent' }]);
  expect(listed()[0]).toMatchObject({ status: 2, seq: 5 });
});

test.each<[string, Parameters<typeof sendChatMessage>, string]>([
  ['blanks', [FRIEND, { kind: 'text', text: ' \n' }], 'empty'],
  ['no pictures', [FRIEND, { kind: 'image', files: [], original: false }], 'empty'],
  ['nobody to send to', [{ conversationID: CHAT }, hello], 'noConversation'],
])('%s are refused', async (_, [target, input], reason) => {
  expect(await sendChatMessage(target, input)).toEqual({ ok: false, reason });
  expect(shown()).toEqual([]);
});

test('a large picture is refused as a file too, another file is not', async () => {
  const file = (name: string, type: string) => new File([new Uint8Array(10 * 1024 * 1024 + 1)], name, { type });
  const result = await sendChatMessage(FRIEND, { kind: 'file', file: file('a.PNG', '') });
  expect(result).toEqual({ ok: false, reason: 'tooLarge', tooLargeCount: 1 });
  const document = await sendChatMessage(FRIEND, { kind: 'file', file: file('a.pdf', 'application/pdf') });
  expect(document).toMatchObject({ reason: 'createFailed' });
});

test.each([
  ['of two picked, one was deleted', 'hi @Ann', ['Ann 5', 'Bob 6', 'Ann 5'], ['5']],
  ['one name begins like another', 'hi @Ben Castor ', ['Ben 5', 'Ben Castor 6'], ['6']],
  ['both are called', '@Ben Castor @Ben hi', ['Ben 5', 'Ben Castor 6'], ['5', '6']],
  ['Chinese names have no blank between them', '@林悦你好', ['林 5', '林悦 6'], ['6']],
  ['two people share a name, and the wrong one was taken back', '@Ann', ['Ann 5', 'Ann 6'], ['6']],
  ['two people share a name, and both are called', '@Ann @Ann', ['Ann 5', 'Ann 6'], ['5', '6']],
])("only those whom a group's text names are called: %s", async (_, text, picked, called) => {
  const atUsers = picked.map((user) => ({ userID: user.slice(-1), name: user.slice(0, -2) }));
  const input = { kind: 'text', text, atUsers } as const;
  const inGroup = await sendAndSettle(GROUP, input);
  expect(inGroup.messages[0]).toMatchObject({ contentType: 106, atTextElem: { atUserList: called } });
  const single = await sendAndSettle(FRIEND, input);
  expect(single.messages[0]?.contentType).toBe(101);
  const answer = await sendAndSettle(GROUP, { ...input, quote: single.messages[0] });
  expect(answer.messages[0]?.contentType).toBe(114);
});

test('a key is refused while it is under way and after it has succeeded', async () => {
  core.send.mockImplementationOnce(refuse(90004));
  await sendAndSettle(FRIEND, hello, 'key');
  const again = await sendChatMessage(FRIEND, hello, { idempotencyKey: 'key' });
  expect(again.ok).toBe(true);
  const duplicate = { ok: false, reason: 'duplicate' };
  expect(await sendChatMessage(FRIEND, hello, { idempotencyKey: 'key' })).toEqual(duplicate);
  if (again.ok) await again.settled;
  expect(await sendChatMessage(FRIEND, hello, { idempotencyKey: 'key' })).toEqual(duplicate);
  expect((await sendChatMessage(GROUP, hello, { idempotencyKey: 'key' })).ok).toBe(true);
});

test("a former friend's chat says why, and the friendship can be asked for", async () => {
  const blocked = vi.fn();
  const stop = draftEvents.on('FRIEND_GATE_BLOCKED', blocked);
  core.send.mockImplementation(refuse(1303));
  const { outcomes } = await sendAndSettle(FRIEND, hello);
  expect(outcomes).toEqual([{ clientMsgID: 'm1', status: 'failed', errCode: 1303 }]);
  await vi.waitFor(() => expect(core.hints).toEqual(['{"customType":921,"data":{}}']));
  expect(shown()).toEqual(['m1:3', 'm2:2']);
  expect(blocked).toHaveBeenCalledWith({ conversationID: CHAT, userID: '2' });
  await sendAndSettle(GROUP, hello);
  expect([core.hints.length, blocked.mock.calls.length]).toEqual([1, 1]);
  stop();
});

test('a message that the core is still sending is not sent twice', async () => {
  core.send.mockImplementation(refuse(10204));
  expect((await sendAndSettle(FRIEND, hello)).outcomes).toEqual([{ clientMsgID: 'm1', status: 'pending' }]);
  core.stored = [{ clientMsgID: 'm2', status: 2, seq: 7 }];
  expect((await sendAndSettle(FRIEND, hello)).outcomes).toEqual([{ clientMsgID: 'm2', status: 'sent' }]);
  expect(shown()).toEqual(['m1:1', 'm2:2']);
});

test('a failed message is sent again once, to whom it was meant for', async () => {
  core.send.mockImplementationOnce(refuse());
  await sendAndSettle(FRIEND, hello);
  const [failed] = listed() as [ImMessage];
  expect(shown()).toEqual(['m1:3']);
  core.stored = [{ ...failed }];
  const both = Promise.all([resendChatMessage(FRIEND, failed), resendChatMessage(FRIEND, failed)]);
  expect((await both).map(({ status }) => status)).toEqual(['sent', 'pending']);
  expect(core.send).toHaveBeenCalledTimes(2);
  expect(core.send).toHaveBeenLastCalledWith(expect.objectContaining({ recvID: '2', groupID: '' }));
  expect(shown()).toEqual(['m1:2']);

  core.stored = [{ ...failed, status: 2, seq: 5 }];
  expect(await resendChatMessage(FRIEND, failed)).toEqual({ clientMsgID: 'm1', status: 'sent' });
  expect(core.send).toHaveBeenCalledTimes(2);
});

test('a text that could not be built waits in the chat until it can', async () => {
  core.canBuild = false;
  const result = await sendChatMessage(FRIEND, hello);
  expect(result).toMatchObject({ ok: false, reason: 'createFailed', restoreText: 'hello' });
  const [placeholder] = listed() as [ImMessage];
  expect(placeholder).toMatchObject({ status: 3, recvID: '2', textElem: { content: 'hello' } });
  expect((await resendChatMessage(FRIEND, placeholder)).status).toBe('failed');
  core.canBuild = true;
  expect((await resendChatMessage(FRIEND, placeholder)).status).toBe('pending');
  await vi.waitFor(() => expect(shown()).toEqual(['m1:2']));
  expect(await deleteFailedMessage(CHAT, placeholder)).toBe('deleted');
});

/** Texts of earlier pages in a storage of this test's own. */
function leaveTexts(...left: Partial<UnstoredText>[]): Record<string, string> {
  const storage: Record<string, string> = Object.create({
    getItem: (key: string) => storage[key] ?? null,
    setItem: (key: string, value: string) => {
      storage[key] = value;
    },
    removeItem: (key: string) => delete storage[key],
  });
  for (const [index, text] of left.entries()) {
    const entry = { id: `${index}`, pageID: 'earlier', sentAt: Date.now(), target: FRIEND, ...text };
    storage[`vrel:unstoredtexts::${index}`] = JSON.stringify(entry);
  }
  vi.stubGlobal('localStorage', storage);
  return storage;
}

test('messages go out in the order in which they were written, and none waits for the answer to another', async () => {
  core.isLoggedIn = false;
  const release = holdSending();
  const write = (text: string) => sendChatMessage(FRIEND, { kind: 'text', text });
  const built = { clientMsgID: 'built', createTime: Date.now(), textElem: { content: 'built earlier' } } as ImMessage;
  const storage = leaveTexts(
    { input: { kind: 'text', text: 'left' }, sentAt: Date.now() - 2 },
    { input: { kind: 'text', text: 'built earlier' }, sentAt: Date.now() - 1, message: built },
  );
  const sendingLeft = sendLeftTexts();
  const results = [await write('before the start'), await write('again')];
  expect(listed().map(({ status }) => status)).toEqual([1, 1]);
  core.isLoggedIn = true;
  results.push(await write('during the sync'));
  results.push(
    await sendChatMessage(FRIEND, { kind: 'voice', file: new File([''], 'voice'), duration: 1, levels: [] }),
  );
  expect(isReloadHeld(), 'while a file waits for its turn').toBe(true);
  useConnectionStore.getState().onSyncFinish();
  await sendingLeft;
  results.push(await write('after it'));
  const sent = () => core.send.mock.calls.map(([{ message }]) => message.textElem?.content ?? 'a voice');
  const written = ['left', 'built earlier', 'before the start', 'again', 'during the sync', 'a voice', 'after it'];
  await vi.waitFor(() => expect(sent()).toHaveLength(written.length));
  expect(sent()).toEqual(written);
  expect(core.send.mock.calls[0]?.[0].message.clientMsgID, 'the same from every window that sends it').toBe('0');
  release();
  for (const result of results) if (result.ok) await result.settled;
  await vi.waitFor(() => expect(listed().map(({ status }) => status)).toEqual(written.map(() => 2)));
  await vi.waitFor(() => expect(Object.keys(storage).join()).not.toContain('unstoredtexts'));
  vi.unstubAllGlobals();
});

test('a sync that hangs holds up no text for long, and each stays in a chat that is opened meanwhile', async () => {
  vi.useFakeTimers();
  leaveTexts({ input: { kind: 'text', text: 'left' } });
  useConnectionStore.getState().onSyncStart(false);
  void sendLeftTexts();
  for (const text of ['one', 'two', 'three']) await sendChatMessage(FRIEND, { kind: 'text', text });
  const opened = () => showNewest(newHistory(CHAT), { messageList: [], isEnd: true }, []).messageList;
  expect(opened().map(({ textElem }) => textElem?.content)).toEqual(['one', 'two', 'three']);
  expect(core.send).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(20_000);
  expect(core.send.mock.calls.map(([{ message }]) => message.textElem.content)).toEqual(['one', 'two', 'three']);
  expect(opened()).toEqual([]);
  vi.useRealTimers();
  vi.unstubAllGlobals();
  useConnectionStore.getState().onSyncFinish();
});

test('a deleted text is sent by nobody, whether the core could not build, send or store it', async () => {
  const storage = leaveTexts();
  const left = () => Object.keys(storage).filter((key) => key.includes('unstoredtexts'));
  useConnectionStore.setState({ firstSyncSettled: false });
  core.isLoggedIn = false;
  await sendChatMessage(FRIEND, hello);
  const [placeholder] = listed() as [ImMessage];
  expect([shown(), left().length]).toEqual([[`${placeholder.clientMsgID}:1`], 1]);
  expect(await deleteFailedMessage(CHAT, placeholder)).toBe('deleted');
  expect([shown(), left()]).toEqual([[], []]);

  core.isLoggedIn = true;
  useConnectionStore.getState().onSyncFinish();
  core.send.mockImplementation(refuse(90004));
  await sendAndSettle(FRIEND, hello);
  expect([shown(), left().length]).toEqual([['m1:3'], 1]);
  core.stored = [{ clientMsgID: 'm1', status: 3, seq: 0 }];
  expect(await deleteFailedMessage(CHAT, listed()[0] as ImMessage)).toBe('deleted');
  expect([left(), core.send.mock.calls.length]).toEqual([[], 1]);
  vi.unstubAllGlobals();
});

test('what could not be sent for long comes back as a draft in its order, without what has arrived', async () => {
  const failed = (text: string, createTime: number) => ({
    input: { kind: 'text', text } as const,
    message: { clientMsgID: text, createTime } as ImMessage,
    sentAt: 0,
  });
  const storage = leaveTexts(failed('third', 3), failed('first', 1), failed('second', 2));
  core.stored = [{ clientMsgID: 'second', status: 2, seq: 4 }];
  useConnectionStore.getState().onSyncFinish();
  saveDraft(CHAT, 'typed since');
  await sendLeftTexts();
  expect(draftTextOf(CHAT)).toBe('first\nthird\ntyped since');
  expect(core.send).not.toHaveBeenCalled();
  expect(Object.keys(storage).join()).not.toContain('unstoredtexts');

  leaveTexts({ input: { kind: 'text', text: 'not built' } });
  core.canBuild = false;
  saveDraft(CHAT, '');
  await sendLeftTexts();
  expect(draftTextOf(CHAT)).toBe('not built');
  vi.unstubAllGlobals();
});

test('the time of an upload does not run out, and the page waits for it', async () => {
  const release = holdSending();
  const file = new File(['x'], 'voice.webm', { type: 'audio/webm' });
  const result = await sendChatMessage(FRIEND, { kind: 'voice', file, duration: 0.4, levels: [1] });
  const [voice] = listed() as [ImMessage];
  expect(voice).toMatchObject({ soundElem: { duration: 1 }, ex: expect.stringContaining('voiceWaveform') });
  await vi.waitFor(() => expect(core.send).toHaveBeenCalled());
  const now = vi.spyOn(Date, 'now').mockReturnValue(9e12);
  expect([sendingSinceOf(voice), isReloadHeld()]).toEqual([9e12, true]);
  now.mockRestore();
  release();
  if (result.ok) await result.settled;
  expect([sendingSinceOf(voice), isReloadHeld()]).toEqual([undefined, false]);
});

test('why a message failed is remembered until it is sent', async () => {
  core.send.mockImplementationOnce(refuse(1702));
  await sendAndSettle(FRIEND, hello);
  expect(failedAsTooLarge('m1')).toBe(true);
  await resendChatMessage(FRIEND, listed()[0] as ImMessage);
  expect(failedAsTooLarge('m1')).toBe(false);
});

test('pictures that go together carry their group, and the caption on the last', () => {
  const pictures = ['a', 'b'].map((clientMsgID) => ({ clientMsgID, ex: '' }) as ImMessage);
  const [first, last] = withGroupEx(pictures, ' hello ').map(({ ex }) => JSON.parse(ex));
  expect(first).toEqual({ groupId: last.groupId, groupTotal: 2, groupIndex: 0 });
  expect(last).toMatchObject({ groupIndex: 1, caption: 'hello' });
  expect(withGroupEx(pictures.slice(1), ' hello ').map(({ ex }) => ex)).toEqual(['{"caption":"hello"}']);
  expect(withGroupEx(pictures.slice(1), ' ').map(({ ex }) => ex)).toEqual(['']);
});

test('a message that never reached the server cannot be edited', async () => {
  core.stored = [{ clientMsgID: 'm9', status: 3, seq: 0 }];
  const failed = { clientMsgID: 'm9', seq: 0 } as ImMessage;
  expect(await editChatMessage(CHAT, failed, 'new')).toEqual({ ok: false, reason: 'notEditable' });
  expect(await editChatMessage(CHAT, failed, ' ')).toEqual({ ok: false, reason: 'empty' });
});
