/*
 * Sends messages through a connected device to a server that keeps its data in memory, and
 * compares the error code or the stored message that comes back. The tests share one server, set
 * up beforehand with friendships, a block, an ended friendship and a group, so what one test sends
 * is still there for the next. A table goes through the refusals; the tests after it cover media
 * paths, repeated sends, forged fields, order of delivery and the right to post in a group. The
 * group is dismissed in the last test, so whatever needs it has to run earlier.
 */
import type { OutgoingMessage } from '@platform/wire';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { ImMessage } from '@/im/types';
import { RequestRefused, startTestServer, type TestDevice, text } from './testServer';

let server: Awaited<ReturnType<typeof startTestServer>>;
let alice: TestDevice;
let groupID: string;

beforeAll(async () => {
  server = await startTestServer(':memory:', ['alice', 'ben', 'chen', 'dora', 'eve', 'olive', '10000']);
  // Chen and Dora start as friends too, so that the block and the ended friendship below are what
  // refuses Alice; Eve is left out and stays a stranger.
  for (const friend of ['ben', 'chen', 'dora', 'olive']) server.port.befriend('alice', friend);
  server.port.befriend('olive', 'ben');
  server.port.request('chen', 'addBlack', { toUserID: 'alice' });
  server.port.request('dora', 'deleteFriend', 'alice');
  const members = { memberUserIDs: ['alice', 'ben'] };
  groupID = server.port.request('olive', 'createGroup', { groupInfo: { groupName: 'Walks' }, ...members }).groupID;
  alice = await server.connect('alice');
});
afterAll(() => server.stop());

/**
 * Gives null when the request succeeds, the error code when the server refuses it, and any other
 * error as it is, so that an unexpected failure shows up in the comparison.
 */
const codeOf = async (request: Promise<unknown>) => {
  const error = await request.then(
    () => null,
    (reason: unknown) => reason,
  );
  return error instanceof RequestRefused ? error.error.errCode : error;
};

const to = (recvID: string, message: OutgoingMessage) => ({ recvID, groupID: '', message });
/**
 * A string goes out unchanged, which is how broken JSON such as '{' gets in; other data is
 * serialised first. The ID is cut to 60 characters, 53 of them from the data, so two payloads that
 * begin alike share an ID and the second would count as a repeat.
 */
const custom = (data: unknown): OutgoingMessage => ({
  clientMsgID: `custom-${JSON.stringify(data)}`.slice(0, 60),
  contentType: 110,
  customElem: { data: typeof data === 'string' ? data : JSON.stringify(data), extension: '', description: '' },
});
const merged = (count: number, message: OutgoingMessage) => ({
  clientMsgID: 'merged',
  contentType: 107,
  mergeElem: { title: '', abstractList: [], multiMessage: Array.from({ length: count }, () => message as ImMessage) },
});
const picture = (url: string) => ({ uuid: '', type: 'image/png', size: 1, width: 1, height: 1, url });
const image = (url: string): OutgoingMessage => ({
  clientMsgID: `image ${url}`,
  contentType: 102,
  pictureElem: { sourcePicture: picture(url), bigPicture: picture(url), snapshotPicture: picture(url) },
});
const voice = (url: string): OutgoingMessage => ({
  clientMsgID: `voice ${url}`,
  contentType: 103,
  soundElem: { uuid: '', sourceUrl: url, duration: 2, dataSize: 9, soundType: 'webm' },
});
const call = (customType: number, inviterUserID: string) =>
  custom({ customType, data: { roomID: 'r1', inviterUserID, inviteeUserIDList: ['ben'] } });

// The order of checks in sendMessage decides the code. The call to Eve names Ben as invitee and
// would fail in readCall with 1002, but the receiver is checked first and gives 1303. The call in
// Ben's name does reach readCall: both people belong to the pair, but the inviter is not the
// sender.
test.each([
  ['to the official account', '10000', text('hi'), 1405],
  ['more than a message holds', 'ben', merged(100, text('x'.repeat(3000))), 1409],
  ['to nobody', 'nobody', text('hi'), 1101],
  ['to somebody who blocked the sender', 'chen', text('hi'), 1302],
  ['to somebody who ended the friendship', 'dora', text('hi'), 1303],
  ['a call to a stranger', 'eve', call(200, 'alice'), 1303],
  ['a call in the name of another', 'ben', call(200, 'ben'), 1002],
  ['money', 'ben', custom({ customType: 931, data: { amountCents: 1 } }), 1002],
  ['money, its type as text', 'ben', custom({ customType: '930' }), 1002],
  ['a signal that the app obeys', 'ben', custom({ customType: 'draft_update', text: 'x' }), 1002],
  ['a notice', 'ben', { clientMsgID: 'n', contentType: 1508, notificationElem: { detail: '{}' } }, 1002],
  ['collected money', 'alice', custom({ customType: 300, originalMsg: custom({ customType: 931 }) }), 1407],
  [
    'a forged notice inside a collected message',
    'ben',
    custom({ customType: 300, originalMsg: custom({ customType: 'official_notification' }) }),
    1407,
  ],
  ['custom data that is no JSON', 'ben', custom('{'), 1001],
  ['a text without text', 'ben', { clientMsgID: 't', contentType: 101 }, 1001],
  ['an ID that devices take for another', 'ben', { ...text('hi'), clientMsgID: 'same\0' }, 1001],
  ['a picture on a foreign server', 'ben', image('https://elsewhere.example/a.png'), 1410],
  [
    'a sticker on a foreign server',
    'ben',
    custom({ customType: 902, data: { url: 'https://elsewhere.example/a.png' } }),
    1410,
  ],
  ['the voice of somebody else', 'ben', voice('/object/ben/voice.webm'), 1406],
])('refuses %s', async (_, recvID, message, code) => {
  expect(await codeOf(alice.ask('sendMessage', to(recvID, message)))).toBe(code);
});

test('keeps the path of own media only, and empties foreign addresses in quotes', async () => {
  const sent = await alice.ask('sendMessage', to('ben', image('http://192.168.1.5:4180/object/alice/a.png')));
  expect(sent.message.pictureElem?.sourcePicture.url).toBe('/object/alice/a.png');
  // The spread puts a foreign picture over the real one. In a quote its address is emptied, while
  // the same picture sent directly is refused with 1410.
  const quote = { text: 'look', quoteMessage: { ...sent.message, ...image('https://elsewhere.example/spy.png') } };
  const quoted = await alice.ask('sendMessage', to('ben', { clientMsgID: 'q', contentType: 114, quoteElem: quote }));
  expect(quoted.message.quoteElem?.quoteMessage.pictureElem?.sourcePicture).toEqual(picture(''));
});

test('a repeated send answers the first result and posts nothing; a taken ID is refused', async () => {
  const ben = await server.connect('ben');
  // Takes out what has gathered until now, so that the count at the end covers the sends of this
  // test alone.
  ben.events();
  const first = await alice.ask('sendMessage', to('ben', { ...text('once'), clientMsgID: 'same' }));
  const second = await alice.ask('sendMessage', to('ben', { ...text('twice'), clientMsgID: 'same' }));
  expect(second).toEqual(first);
  // The ID is looked up over all conversations, so Ben can use it neither towards Alice nor
  // towards himself.
  for (const receiver of ['alice', 'ben']) {
    const taken = to(receiver, { ...text('mine now'), clientMsgID: 'same' });
    expect(await codeOf(ben.ask('sendMessage', taken)), receiver).toBe(1001);
  }
  expect(ben.events().filter(({ k }) => k === 'message')).toHaveLength(1);
  ben.close();
});

test('what a client says about itself is not believed', async () => {
  const forged = { ...text('hi'), sendID: 'ben', senderNickname: 'Boss', seq: 99, sendTime: 5, status: 4 as const };
  const { message } = await alice.ask('sendMessage', to('ben', forged));
  expect(message).toMatchObject({ sendID: 'alice', senderNickname: 'alice', status: 2 });
  expect(message.seq).toBeLessThan(99);
  expect(message.sendTime).toBeGreaterThan(5);
});

test('messages of both sides arrive once, in one order, on every device but the sending one', async () => {
  const devices = await Promise.all(['ben', 'ben 2', 'alice 2'].map((token) => server.connect(token)));
  const [ben] = devices as [TestDevice, ...TestDevice[]];
  for (const device of [alice, ...devices]) device.events();
  const sends = Array.from({ length: 50 }, (_, i) =>
    i % 2 ? alice.ask('sendMessage', to('ben', text(`a${i}`))) : ben.ask('sendMessage', to('alice', text(`b${i}`))),
  );
  const seqs = (await Promise.all(sends)).map(({ message }) => message.seq).sort((a, b) => a - b);
  // One more answer on every device, so that messages pushed before it have arrived when the
  // events are read.
  await Promise.all(devices.map((device) => device.ask('setAppBackgroundStatus', false)));
  const received = (device: TestDevice) =>
    device.events().flatMap((event) => (event.k === 'message' ? [event.d.message.seq] : []));
  expect(received(devices[1] as TestDevice)).toEqual(seqs);
  expect(received(devices[2] as TestDevice)).toEqual(seqs);
  // Ben's sending device gets Alice's 25 alone, since its own come back as answers; the second
  // devices of both get all 50.
  expect(received(ben)).toHaveLength(25);
  for (const device of devices) device.close();
});

test('groups: mutes, membership and dismissal decide who may write', async () => {
  const { port } = server;
  const send = (userID: string) => port.mayPost(userID, groupID);
  expect([send('alice'), send('eve'), port.mayPost('alice', '1')]).toEqual([0, 1203, 1101]);
  port.request('olive', 'changeGroupMemberMute', { groupID, userID: 'alice', mutedSeconds: 60 });
  port.request('olive', 'changeGroupMute', { groupID, isMute: true });
  // Alice's own mute is reported rather than that of the whole group, and Olive, who made the
  // group, can still write.
  expect([send('alice'), send('ben'), send('olive')]).toEqual([1402, 1403, 0]);
  port.request('olive', 'dismissGroup', groupID);
  expect(await codeOf(alice.ask('sendMessage', { recvID: '', groupID, message: text('hi') }))).toBe(1204);
});
