import { randomUUID } from 'node:crypto';
import type { OutgoingMessage } from '@platform/wire';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { isRecord, parseRecord } from '@/base/records';
import type { ImMessage } from '@/im/types';
import { withoutImageGroup } from '@/messages/messageMedia';
import { startTestServer, text } from './testServer';

let server: Awaited<ReturnType<typeof startTestServer>>;

beforeAll(async () => {
  server = await startTestServer();
  server.port.putUser({ userID: 'chen', nickname: 'chen', faceURL: '/chen.png' });
  server.port.befriend('alice', 'ben');
  server.port.befriend('ben', 'chen');
});
afterAll(() => server.stop());

const message = (contentType: number, element: object, ex = ''): OutgoingMessage => ({
  clientMsgID: randomUUID(),
  contentType,
  ...element,
  ex,
});
const send = (from: string, recvID: string, content: OutgoingMessage): ImMessage =>
  server.port.request(from, 'sendMessage', { recvID, groupID: '', message: content }).message;
const history = (...multiMessage: OutgoingMessage[]) =>
  message(107, { mergeElem: { title: 'Chat history with ben', abstractList: ['ben: Hi'], multiMessage } });
const custom = (customType: number | string, data: object) =>
  message(110, { customElem: { data: JSON.stringify({ customType, data }), extension: '', description: '' } });

const link = (name: string) => `/object/ben/${name}`;
const picture = (name: string) => ({ uuid: name, type: 'image/png', size: 9, width: 3, height: 2, url: link(name) });
const pictures = { sourcePicture: picture('1'), bigPicture: picture('2'), snapshotPicture: picture('3') };
const film = { videoUrl: link('film'), videoType: 'video/mp4', videoSize: 9, duration: 2 };
const cover = { snapshotUrl: link('cover'), snapshotWidth: 3, snapshotHeight: 2, snapshotType: 'image/png' };
const hill = JSON.stringify({ name: 'Heron Point', latitude: 54.6, longitude: -3.1 });
const mention = { text: '@a', atUserList: ['alice'], atUsersInfo: [{ atUserID: 'alice', groupNickname: 'Al' }] };

/** Nobody forwards what somebody else has spoken. */
const spoken = { uuid: '', sourceUrl: link('voice'), duration: 2, dataSize: 9, soundType: 'webm' };

const SAID: [kind: string, write: () => OutgoingMessage][] = [
  ['text', () => text('Yes')],
  ['picture', () => message(102, { pictureElem: pictures }, '{"caption":"Dawn","groupId":"grp_1"}')],
  ['voice', () => message(103, { soundElem: spoken })],
  ['film', () => message(104, { videoElem: { ...film, ...cover } })],
  ['file', () => message(105, { fileElem: { sourceUrl: link('f'), fileName: 'f', fileSize: 9, fileType: 'pdf' } })],
  ['mention', () => message(106, { atTextElem: mention })],
  ['contact', () => message(108, { cardElem: { userID: 'chen', nickname: '', faceURL: '', ex: '' } })],
  ['place', () => message(109, { locationElem: { description: hill } })],
  ['sticker', () => custom(902, { url: link('sticker'), width: 3, height: 2 })],
  ['contact card', () => custom('personal_card', { userID: 'chen' })],
  ['face', () => message(115, { faceElem: { data: JSON.stringify({ url: link('face'), width: 3 }) } })],
  ['answer', () => message(114, { quoteElem: { text: 'Yes', quoteMessage: text('Tea?') } })],
  ['history', () => history({ ...text('Hi'), sendID: 'ben' })],
  ['long history', () => history(...Array(60).fill({ ...text('x'.repeat(900)), sendID: 'ben' }))],
];

/** A message with all that is in it, as an app asks for it before it hands it on. */
function whole({ conversationID = '', seq }: ImMessage): ImMessage {
  const found = server.port.readableMessage('alice', conversationID, seq);
  if (!found) throw new Error('no such message');
  return found;
}

const quote = (quoteMessage: OutgoingMessage) =>
  send('alice', 'ben', message(114, { quoteElem: { text: 'Look', quoteMessage } })).quoteElem?.quoteMessage;
const forward = (content: OutgoingMessage) => whole(send('alice', 'ben', history(content))).mergeElem?.multiMessage[0];
const forwardTwice = (content: OutgoingMessage) => forward(history(content))?.mergeElem?.multiMessage[0];
function forwardSaved(content: OutgoingMessage) {
  const data = JSON.stringify({ customType: 300, originalMsg: withoutImageGroup(content as ImMessage) });
  const saved = send('alice', 'alice', message(110, { customElem: { data, extension: '', description: '' } }));
  return forward(JSON.parse(saved.customElem?.data ?? '').originalMsg);
}

/** What is looked at by itself, differs for everybody, or makes a message that may not be forwarded. */
const UNTOLD = ['multiMessage', 'quoteMessage', 'isAtSelf', 'customType'];

/** Every text, number and flag in it, changed one at a time, also in the JSON texts. */
function* forgeriesOf(value: unknown): Generator<unknown> {
  const inner = parseRecord(value);
  if (inner) for (const forged of forgeriesOf(inner)) yield JSON.stringify(forged);
  else if (typeof value === 'string') yield link('other');
  else if (typeof value === 'number') yield value + 1;
  else if (Array.isArray(value))
    for (const [at, item] of value.entries()) for (const forged of forgeriesOf(item)) yield value.with(at, forged);
  else if (isRecord(value)) {
    for (const [name, item] of Object.entries(value)) {
      if (UNTOLD.includes(name)) continue;
      for (const forged of forgeriesOf(item)) yield { ...value, [name]: forged };
    }
  }
}

test.each(SAID)('%s: it is handed on under the name of its speaker, unless anything in it was changed', (_, write) => {
  const heard = send('ben', 'alice', write());
  const said = whole(heard);
  const ways = said.soundElem ? [quote] : [quote, forward, forwardTwice, forwardSaved];
  const [[name = '', element] = []] = Object.entries(said).filter(([field]) => field.endsWith('Elem'));
  const forgeries = [...forgeriesOf(element)].map((forged) => ({ ...said, [name]: forged }));
  expect(forgeries).not.toEqual([]);
  for (const forged of forgeries) {
    for (const handOn of ways) expect(handOn(forged)?.sendID, `${handOn.name} ${JSON.stringify(forged)}`).toBe('');
  }
  expect(quote({ ...said, ex: '{"edited":true}' })?.sendID).toBe('');

  const copies = ways.map((handOn) => handOn(handOn === quote ? heard : said));
  // and on again, when the original is gone
  server.port.remove('si_alice_ben', [said.seq], 'all');
  for (const [at, handOn] of ways.entries()) {
    const again = copies[at] && handOn(copies[at]);
    expect(
      [copies[at], again, again && handOn(again)].map((copy) => copy?.sendID),
      handOn.name,
    ).toEqual(['ben', 'ben', 'ben']);
  }
});

test('a saved history whose title names the service is handed on and on under the name of its speaker', () => {
  const multiMessage = [{ ...text('Hi'), sendID: 'ben' }];
  const saved = message(107, { mergeElem: { title: 'Chat history with Vrelmoot', abstractList: [], multiMessage } });
  const handedOn = whole(send('ben', 'alice', history(send('ben', 'ben', saved)))).mergeElem?.multiMessage[0];
  expect([handedOn, handedOn && forward(handedOn)].map((copy) => copy?.sendID)).toEqual(['ben', 'ben']);
});
