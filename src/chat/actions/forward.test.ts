import { beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand';
import { pairConversationID } from '@/im/conversationIds';
import type { ImFriend, ImMessage, MergeElem } from '@/im/types';
import { newHistory } from '@/messages/historyState';
import { hearMessages } from '@/messages/useMessageStore';
import { useContactStore } from '@/store/useContactStore';
import { useUserStore } from '@/store/useUserStore';
import { collectMessages, forwardMessages } from './forward';

let copies = 0;
const sdk = vi.hoisted(() => ({
  createForwardMessage: vi.fn(async (message: ImMessage) => {
    copies += 1;
    return { data: { ...message, clientMsgID: `${message.clientMsgID}#${copies}` } };
  }),
  createMergerMessage: vi.fn(async (merged: { messageList: ImMessage[] }) => ({
    data: { clientMsgID: merged.messageList.map(({ clientMsgID }) => clientMsgID).join('+') },
  })),
  createCustomMessage: vi.fn(async ({ data }: { data: string }) => ({
    data: { clientMsgID: `saved ${JSON.parse(data).originalMsg.clientMsgID}` },
  })),
  sendMessage: vi.fn(async ({ message: data }: { recvID: string; groupID: string; message: ImMessage }) => ({ data })),
  findMessageList: vi.fn(async () => ({ data: {} })),
}));
vi.mock('@/im/imsdk', () => ({ IMSDK: sdk }));
const api = vi.hoisted(() => ({ post: vi.fn() }));
vi.mock('@/api/client', () => ({ businessApi: api }));

const NOW = Date.now();
const message = (clientMsgID: string, minute: number, fields: Partial<ImMessage> = {}) =>
  ({
    clientMsgID,
    contentType: 101,
    sendTime: NOW + minute,
    ex: '',
    sendID: 'ann',
    senderNickname: 'Ann',
    ...fields,
  }) as ImMessage;
const custom = (clientMsgID: string, minute: number, payload: object) =>
  message(clientMsgID, minute, {
    contentType: 110,
    customElem: { data: JSON.stringify(payload), extension: '', description: '' },
  });

const first = message('a', 1);
const second = message('b', 2);
const wrapped = (clientMsgID: string, originalMsg: ImMessage) => ({
  ...custom(clientMsgID, 3, { customType: 300, originalMsg }),
  sendID: 'me',
  recvID: 'me',
});
const saved = wrapped('wrapper', wrapped('inner wrapper', message('c', -60_000)));
const packet = custom('packet', 4, { customType: 930 });
const gonePicture = message('old', 0, { contentType: 102, sendTime: NOW - 91 * 86_400_000 });
const chats = [{ userID: 'ben' }, { groupID: 'choir' }];

const originalID = ({ clientMsgID }: ImMessage) => clientMsgID.replace(/#.*/, '');
const sent = () =>
  sdk.sendMessage.mock.calls.map(([{ recvID, groupID, message: copy }]) => `${originalID(copy)}>${recvID}${groupID}`);

beforeEach(() => {
  sdk.sendMessage.mockReset();
  useUserStore.getState().updateSelfInfo({ userID: 'me' });
});

test('every chat gets the messages in their order, without what is gone', async () => {
  const outcome = await forwardMessages([saved, second, gonePicture, first], chats);
  expect(sent()).toEqual(['a>ben', 'a>choir', 'b>ben', 'b>choir', 'c>ben', 'c>choir']);
  expect(outcome).toEqual({ sent: 2, failed: [], skippedExpired: 1, toast: 'sent' });
  expect(await forwardMessages([gonePicture], chats)).toMatchObject({ sent: 0, toast: 'allExpired' });
});

test('a forward into the open chat shows at once, and nothing waits for the answer to what was sent before', async () => {
  const history = createStore(() => newHistory(pairConversationID('me', 'ben')));
  hearMessages(history);
  const answers: (() => void)[] = [];
  sdk.sendMessage.mockImplementation(
    ({ message: data }) => new Promise((resolve) => answers.push(() => resolve({ data }))),
  );
  const forwarding = forwardMessages([first, second], chats);
  await vi.waitFor(() => expect(sent()).toHaveLength(4));
  expect(history.getState().messageList.map(originalID)).toEqual(['a', 'b']);
  for (const answer of answers) answer();
  expect(await forwarding).toMatchObject({ sent: 2 });
});

test('what was chosen while it was on its way is forwarded as it has arrived', async () => {
  const photo = (url: string) =>
    message('photo', 1, { contentType: 102, pictureElem: { sourcePicture: { url } } as ImMessage['pictureElem'] });
  const history = createStore(() => newHistory('chat', [photo('/object/photo.jpg')]));
  const stopHearing = hearMessages(history);
  await forwardMessages([photo('blob:photo')], chats.slice(0, 1));
  expect(sdk.sendMessage.mock.lastCall?.[0].message).toMatchObject({
    pictureElem: { sourcePicture: { url: '/object/photo.jpg' } },
  });
  stopHearing();
  // inside another message it would never be uploaded
  expect(await forwardMessages([photo('blob:photo')], chats, { merge: true })).toMatchObject({ toast: 'failed' });
  expect(await collectMessages([photo('blob:photo')])).toEqual({ ok: false, reason: 'server' });
});

test('a chat that refuses does not hold up the others', async () => {
  sdk.sendMessage.mockImplementation(async ({ recvID, message: data }) => {
    if (recvID === 'ben') throw new Error('blocked');
    return { data };
  });
  expect(await forwardMessages([first, second], chats)).toMatchObject({
    sent: 1,
    failed: [chats[0]],
    toast: 'partial',
  });
  expect(sent()).toContain('b>choir');
  expect(await forwardMessages([first], chats.slice(0, 1))).toMatchObject({ sent: 0, toast: 'failed' });
});

test('a forwarded album is one of its own', async () => {
  const picture = (clientMsgID: string, minute: number) =>
    message(clientMsgID, minute, { contentType: 102, ex: '{"groupId":"old","caption":"hi"}' });
  await forwardMessages([picture('a', 1), picture('b', 2)], chats.slice(0, 1));
  const [one, two] = sdk.sendMessage.mock.calls.map(([{ message: copy }]) => JSON.parse(copy.ex));
  expect(one).toEqual(two);
  expect(one).toEqual({ groupId: expect.stringMatching(/^grp_/), caption: 'hi' });
  await forwardMessages([picture('b', 2)], chats.slice(0, 1));
  expect(sdk.sendMessage.mock.lastCall?.[0].message.ex).toBe('{}');
});

test('combined, each chat gets one message that holds them all', async () => {
  await forwardMessages([second, first], chats, { merge: true });
  expect(sent()).toEqual(['a+b>ben', 'a+b>choir']);
});

test('of a long history all is forwarded, not only what the chat shows', async () => {
  const long = (fields: Pick<MergeElem, 'multiMessage' | 'count'>) => ({
    mergeElem: { title: '', abstractList: [], ...fields },
  });
  const whole = long({ multiMessage: [first, second] });
  api.post.mockResolvedValue({ data: { ...first, ...whole } });
  const shown = message('h', 1, { contentType: 107, seq: 7, ...long({ multiMessage: [first], count: 2 }) });
  await forwardMessages([shown], chats.slice(0, 1));
  expect(sdk.sendMessage.mock.lastCall?.[0].message).toMatchObject(whole);
});

test('what is too much for one message is told so', async () => {
  sdk.sendMessage.mockRejectedValue({ errCode: 1409 });
  expect(await forwardMessages([second, first], chats, { merge: true })).toMatchObject({ toast: 'tooLarge' });
  const many = Array.from({ length: 1001 }, (_, index) => message(`m${index}`, index));
  expect(await collectMessages(many)).toEqual({ ok: false, reason: 'tooLarge' });
});

test.each([
  ['one text beside a red packet', [packet, first], { ok: true }, ['saved a>me']],
  ['several texts', [second, first], { ok: true }, ['a+b>me']],
  ['red packets alone', [packet], { ok: false, reason: 'financeOnly' }, []],
])('saving %s', async (_, messages, result, expected) => {
  expect(await collectMessages(messages)).toEqual(result);
  expect(sent()).toEqual(expected);
});

test('a forwarded history never tells others the names that the reader gave people', async () => {
  useContactStore.setState({ friendList: [{ userID: 'ann', remark: 'Plumber', nickname: 'Ann' } as ImFriend] });
  const card = message('card', 3, {
    contentType: 108,
    cardElem: { userID: 'ann', nickname: 'Ann', faceURL: '', ex: '' },
  });
  await forwardMessages([first, card], [{ userID: 'ben' }], { merge: true });
  expect(JSON.stringify(sdk.createMergerMessage.mock.lastCall)).not.toContain('Plumber');
});
