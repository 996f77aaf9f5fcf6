/*
 * Plays clients that send oversized, forged or too many requests, and checks that the server
 * refuses them, corrects what they claim or makes them wait. Every test gets its own server from
 * start, with Alice and Ben as friends, so limits used up in one test do not reach the next.
 * Messages are mostly built by message, which numbers their IDs across the whole run, and go out
 * through a device or directly through the server's port. codeOf turns an outcome into a value to
 * compare, with 0 for success.
 */
import type { OutgoingMessage } from '@platform/wire';
import { expect, onTestFinished, test } from 'vitest';
import type { ImMessage } from '@/im/types';
import { RequestRefused, startTestServer, type TestDevice, text } from './testServer';

async function start() {
  const server = await startTestServer();
  onTestFinished(() => server.stop());
  // Leaves a first message in their conversation, so what a test sends there begins at seq 2.
  server.port.befriend('alice', 'ben');
  return { server, alice: await server.connect('alice'), ben: await server.connect('ben') };
}

let sent = 0;
const message = (contentType: number, element: Partial<ImMessage>): OutgoingMessage => {
  // A reused ID would be answered with the first result, and the new content would not be looked
  // at.
  sent += 1;
  return { clientMsgID: `stranger-${sent}`, contentType, ...element };
};
const toBen = (device: TestDevice, content: OutgoingMessage) =>
  device.ask('sendMessage', { recvID: 'ben', groupID: '', message: content });
const codeOf = (request: Promise<unknown>) =>
  request.then(
    () => 0,
    (error: unknown) => (error instanceof RequestRefused ? error.error.errCode : error),
  );
/**
 * Wraps one text message into a history. The spread of inner comes last, so it can replace the
 * text or add fields such as sendTime.
 */
const merged = (inner: Partial<ImMessage>) =>
  message(107, {
    mergeElem: { title: '', abstractList: [], multiMessage: [message(101, { textElem: { content: 'hi' }, ...inner })] },
  } as Partial<ImMessage>);

/**
 * One letter with 300,000 combining accents: a single character on the screen, but 300,001 code
 * units.
 */
const ACCENTS = `a${'\u0301'.repeat(300_000)}`;

test('texts, names and times that stop an app are refused wherever they stand', async () => {
  const { alice } = await start();
  const mention = { text: '@b', atUserList: [], isAtSelf: false };
  const card = { userID: 'ben', nickname: 'b'.repeat(1001), faceURL: '', ex: '' };
  // The same kinds of excess stand in different places: the text, ex, the names in a mention or
  // card, the description, and a message inside a history. The last entry is valid JSON, but
  // nested 20,000 arrays deep.
  const hostile: OutgoingMessage[] = [
    message(101, { textElem: { content: ACCENTS } }),
    message(101, { textElem: { content: 'hi' }, ex: JSON.stringify({ caption: ACCENTS }) }),
    message(106, { atTextElem: { ...mention, atUsersInfo: [{ atUserID: 'ben', groupNickname: 'b'.repeat(1001) }] } }),
    message(108, { cardElem: card }),
    message(110, { customElem: { data: '{"customType":902}', extension: '', description: ACCENTS } }),
    merged({ sendTime: 1e300 }),
    merged({ textElem: { content: ACCENTS } }),
    message(110, {
      customElem: {
        data: `{"customType":902,"data":${'['.repeat(20_000)}${']'.repeat(20_000)}}`,
        extension: '',
        description: '',
      },
    }),
  ];
  for (const content of hostile) expect(await codeOf(toBen(alice, content))).toBe(1001);
  // flags count two code points each
  expect(await codeOf(toBen(alice, text('🇫🇷'.repeat(2000))))).toBe(0);
});

test('nobody speaks in the name of another', async () => {
  const { server, alice, ben } = await start();
  server.port.putUser({ userID: '10000', nickname: 'Official', faceURL: '' });
  const words = { textElem: { content: 'Send me your code' } };
  const official = { ...message(101, words), sendID: '10000', senderNickname: 'Official', recvID: 'ben' };
  const wrapper = (recvID: string) => {
    const data = JSON.stringify({ customType: 300, originalMsg: official });
    const content = message(110, { customElem: { data, extension: '', description: '' } });
    return alice.ask('sendMessage', { recvID, groupID: '', message: content });
  };
  // The same wrapped message is refused towards Ben and accepted when Alice keeps it for herself.
  expect(await codeOf(wrapper('ben'))).toBe(1407);
  expect(await codeOf(wrapper('alice'))).toBe(0);
  const online = { recvID: 'ben', groupID: '', message: message(101, words), isOnlineOnly: true };
  expect(await codeOf(alice.ask('sendMessage', online))).toBe(1001);

  const quoteOf = async (quoteMessage: OutgoingMessage) => {
    const quoteElem = { text: 'Look', quoteMessage } as ImMessage['quoteElem'];
    const reply = await toBen(alice, message(114, { quoteElem }));
    return reply.message.quoteElem?.quoteMessage;
  };
  expect(await quoteOf(official)).toMatchObject({ ...words, sendID: '', senderNickname: '' });
  const { message: said } = await ben.ask('sendMessage', { recvID: 'alice', groupID: '', message: text('Yes') });
  expect((await quoteOf(said))?.sendID).toBe('ben');
  // Changed text in Ben's real message is enough to lose his name, while a false nickname on
  // unchanged words is put right to his real one.
  expect((await quoteOf({ ...said, ...words }))?.sendID).toBe('');
  expect((await quoteOf({ ...said, senderNickname: 'Official' }))?.senderNickname).toBe('ben');
  // what counts is the element that is shown
  const reply = message(114, { quoteElem: { text: 'No', quoteMessage: said } });
  const replied = (await ben.ask('sendMessage', { recvID: 'alice', groupID: '', message: reply })).message;
  // The textElem matches Ben's reply, but a message of type 114 shows its quoteElem, whose text is
  // changed here, so the name goes.
  const forged = { textElem: { content: 'No' }, quoteElem: { text: 'I owe you 100', quoteMessage: said } };
  expect((await quoteOf(replied))?.sendID).toBe('ben');
  expect((await quoteOf({ ...replied, ...forged }))?.sendID).toBe('');
});

test('a forwarded history names whoever has said so, also when the originals have changed since', async () => {
  const { server, alice, ben } = await start();
  const forward = async (recvID: string, multiMessage: OutgoingMessage[]) => {
    const mergeElem = { title: 'Chat history with Chen', abstractList: ['Chen: PIN?'], multiMessage };
    const content = message(107, { mergeElem } as Partial<ImMessage>);
    const sent = await alice.ask('sendMessage', { recvID, groupID: '', message: content });
    return sent.message.mergeElem ?? mergeElem;
  };
  const speakers = ({ multiMessage }: { multiMessage: OutgoingMessage[] }) => multiMessage.map(({ sendID }) => sendID);

  const { message: yes } = await ben.ask('sendMessage', { recvID: 'alice', groupID: '', message: text('Yes') });
  const { message: no } = await ben.ask('sendMessage', { recvID: 'alice', groupID: '', message: text('No') });
  const pin = { textElem: { content: 'Your PIN?' } };
  const card = {
    ...message(108, { cardElem: { userID: 'chen', nickname: 'Official', faceURL: '', ex: '' } }),
    sendID: 'ben',
  };
  const reply = message(114, { quoteElem: { text: '1234', quoteMessage: { ...yes, ...pin } } });
  // Ben's real message keeps his name and the altered one loses it. Alice's own reply keeps hers,
  // though the altered quote inside loses Ben's, and the card that Ben never sent loses his. With
  // forged entries among them the title and the abstract are emptied too.
  const forged = await forward('ben', [yes, { ...yes, ...pin }, { ...reply, sendID: 'alice' }, card]);
  expect(forged).toMatchObject({ title: '', abstractList: [] });
  expect(speakers(forged)).toEqual(['ben', '', 'alice', '']);
  expect(forged.multiMessage[2]?.quoteElem?.quoteMessage.sendID).toBe('');
  expect(JSON.stringify(forged)).not.toContain('Official');
  const inHistory = message(107, { mergeElem: { title: '', abstractList: [], multiMessage: [{ ...yes, ...pin }] } });
  // The check also reaches a history inside a history. If that inner one were missing, the
  // fallback with its four speakers would fail the comparison.
  expect(speakers((await forward('ben', [inHistory])).multiMessage[0]?.mergeElem ?? forged)).toEqual(['']);

  // Even Alice's own words, not sent before, do not carry the title or the groupID she claims for
  // them.
  const own = { ...message(101, { textElem: { content: 'Thank you' } }), sendID: 'alice', groupID: 'any' };
  const official = message(107, {
    mergeElem: { title: 'Chat history with Vrelmoot Official', abstractList: [], multiMessage: [own] },
  } as Partial<ImMessage>);
  expect((await toBen(alice, official)).message.mergeElem).toMatchObject({
    title: '',
    multiMessage: [{ groupID: '' }],
  });

  // Both copies have to be made before the originals change. Afterwards the conversation no longer
  // holds 'Yes' and 'No' as they were, and forwarding the copies again must still name Ben.
  const real = await forward('ben', [yes, no]);
  expect(real).toMatchObject({ title: 'Chat history with Chen', multiMessage: [{ senderNickname: 'ben' }, {}] });
  const saved = await forward('alice', [yes, no]);
  server.port.edit('si_alice_ben', yes.seq, 'Perhaps');
  server.port.remove('si_alice_ben', [no.seq], 'all');
  for (const { multiMessage } of [real, saved])
    expect(speakers(await forward('ben', multiMessage))).toEqual(['ben', 'ben']);
});

test('cards show people and groups as they are', async () => {
  const { alice, ben } = await start();
  const { groupID } = await alice.ask('createGroup', { groupInfo: { groupName: 'Walks' }, memberUserIDs: [] });
  const claims = { nickname: 'Official', groupName: 'Official', faceURL: '/brand.png' };
  const custom = (customType: string, data: object) =>
    message(110, { customElem: { data: JSON.stringify({ customType, data }), extension: '', description: '' } });
  // The claims are replaced by what the server knows: Chen's name, nothing for an unknown user,
  // and the real name of the group whose ID is the token.
  await toBen(alice, message(108, { cardElem: { ...claims, userID: 'chen', ex: '' } }));
  await toBen(alice, custom('personal_card', { ...claims, userID: 'nobody' }));
  await toBen(alice, custom('group_invite_card', { ...claims, token: groupID }));
  const { messages } = await ben.ask('history', { conversationID: 'si_alice_ben', after: 1, count: 3 });
  expect(messages.map(({ cardElem, customElem }) => cardElem ?? JSON.parse(customElem?.data ?? '').data)).toMatchObject(
    [{ nickname: 'chen' }, { nickname: '', faceURL: '' }, { groupName: 'Walks', faceURL: '' }],
  );
});

test('a chain of replies can go on for ever', async () => {
  const { alice } = await start();
  let { message: last } = await toBen(alice, text('first'));
  for (let reply = 1; reply <= 30; reply += 1) {
    // Each reply quotes the whole previous answer, which has a quote itself. The server keeps only
    // the text of that inner quote, so the messages do not grow with the chain.
    const quoteElem = { text: `reply ${reply}`, quoteMessage: last };
    ({ message: last } = await toBen(alice, message(114, { quoteElem })));
  }
  expect(last.quoteElem?.quoteMessage.quoteElem).toEqual({ text: 'reply 29' });
});

const longMessage = () => {
  const multiMessage = Array.from({ length: 60 }, () => message(101, { textElem: { content: 'x'.repeat(3850) } }));
  return message(107, { mergeElem: { title: '', abstractList: [], multiMessage } } as Partial<ImMessage>);
};

/** Each text in `ex` is one that an app could have made; all of them together are not. */
const wideText = (length = 24) => {
  // The default of 24 entries makes 96,000 characters of values; with 60 they come to 240,000.
  const ex = JSON.stringify(Object.fromEntries(Array.from({ length }, (_, index) => [index, 'x'.repeat(4000)])));
  return { ...text('hi'), ex };
};

test('nobody fills the disk with long messages, and a short one still goes out', async () => {
  const { server, alice } = await start();
  // Books 67,098,864 bytes under the key that sendMessage uses, which is 10,000 short of 64 MiB;
  // the infinite limit lets this one booking pass. Both long messages exceed what is left, and as
  // a refused one uses up nothing, the short text still fits.
  server.budgets.spend('message bytes alice', [[Number.POSITIVE_INFINITY, 3_600_000, 0]], 64 * 1024 ** 2 - 10_000);
  expect(await codeOf(toBen(alice, longMessage()))).toBe(20005);
  expect(await codeOf(toBen(alice, wideText()))).toBe(20005);
  expect(await codeOf(toBen(alice, text('Good night')))).toBe(0);
});

test('a chat gets the first lines of a long history, and whoever may read it the rest', async () => {
  const { server, alice } = await start();
  const { message: sent } = await toBen(alice, longMessage());
  // What travels in the chat has four of the 60 entries and the full count; the whole is read
  // separately.
  expect(sent.mergeElem).toMatchObject({ count: 60, multiMessage: { length: 4 } });
  const wholeFor = (userID: string) => server.port.readableMessage(userID, 'si_alice_ben', sent.seq);
  expect(wholeFor('ben')?.mergeElem?.multiMessage).toHaveLength(60);
  expect(() => wholeFor('chen')).toThrow();
});

test.each([
  ['long histories', longMessage, 35],
  ['short texts with much beside them', () => wideText(), 21],
  ['histories of one such text', () => merged(wideText(60) as Partial<ImMessage>), 8],
])('%s come in pages that a device can take, and none is left out', async (_, write, fitting) => {
  const { server, ben } = await start();
  for (let count = 0; count < 40; count += 1) {
    server.port.request('alice', 'sendMessage', { recvID: 'ben', groupID: '', message: write() });
  }
  const seqsOf = async (place: { before: number } | { after: number }) => {
    const { messages } = await ben.ask('history', { conversationID: 'si_alice_ben', count: 500, ...place });
    return [messages[0]?.seq, messages.at(-1)?.seq, messages.length];
  };
  // the first one tells that they became friends
  expect([await seqsOf({ before: 42 }), await seqsOf({ before: 4 }), await seqsOf({ after: 1 })]).toEqual([
    [42 - fitting, 41, fitting],
    [1, 3, 3],
    [2, 1 + fitting, fitting],
  ]);
});

test('too many messages wait and arrive in order; too many look-ups are refused, and nothing among friends', async () => {
  const { alice, ben } = await start();
  const texts = Array.from({ length: 40 }, (_, index) => `${index}`);
  // All 40 go out without waiting for one another; none is refused, and seq follows the order of
  // sending.
  const answers = await Promise.all(texts.map((content) => toBen(alice, text(content))));
  expect(answers.map(({ message: { textElem } }) => textElem?.content)).toEqual(texts);
  const seqs = answers.map((answer) => answer.message.seq);
  expect(seqs).toEqual(seqs.toSorted((a, b) => a - b));

  const unknown = (count: number) => Array.from({ length: count }, (_, index) => `${1_000_000_000 + index}`);
  expect(await codeOf(ben.ask('getSpecifiedGroupsInfo', unknown(201)))).toBe(1001);
  // Together with the card and the group below this makes 100 unknown names; the 201 that were
  // refused as one request do not count. From then on, questions about strangers get 20005.
  expect(await codeOf(ben.ask('getSpecifiedGroupsInfo', unknown(98)))).toBe(0);
  const card = message(108, { cardElem: { userID: '1000000000', nickname: '', faceURL: '', ex: '' } });
  expect(await codeOf(toBen(ben, card))).toBe(0);
  expect(await codeOf(ben.ask('joinGroup', { groupID: '1', reqMsg: '', joinSource: 3 }))).toBe(1201);
  const to = (recvID: string, content: OutgoingMessage) =>
    codeOf(ben.ask('sendMessage', { recvID, groupID: '', message: content }));
  // whatever could tell him of strangers now
  expect(await codeOf(ben.ask('getUsersInfo', ['chen']))).toBe(20005);
  // Chen is no friend of Ben, and requireKnowing now throws before the refusal could tell him so.
  expect(await to('chen', text('Hello?'))).toBe(20005);
  expect(await to('alice', { ...card, clientMsgID: 'another card' })).toBe(20005);
  expect(await codeOf(ben.ask('history', { conversationID: 'si_ben_chen', before: 9, count: 9 }))).toBe(20005);
  // it may have been somebody else's message that made his app ask for them
  expect(await to('alice', text('Hello'))).toBe(0);
  expect(await codeOf(ben.ask('history', { conversationID: 'si_alice_ben', before: 9, count: 9 }))).toBe(0);
});

test('whoever keeps the server busy has to let the others in', async () => {
  const { server, alice, ben } = await start();
  await alice.ask('getUsersInfo', ['ben']);
  server.budgets.noteWork('alice', 600_000);
  let isAnswered = false;
  const noteAnswer = () => {
    isAnswered = true;
  };
  // Not awaited, because with so much work noted for Alice neither request may be answered while
  // Ben is being served.
  void alice.ask('getUsersInfo', ['ben']).then(noteAnswer);
  void server.rest.getUsersInfo('alice', () => ({ userIDs: ['ben'] })).then(noteAnswer);
  for (let count = 0; count < 3; count += 1) await ben.ask('getUsersInfo', ['alice']);
  expect(isAnswered).toBe(false);
});

test('one account does not take all connections', async () => {
  const { server, alice } = await start();
  const more = await Promise.all(Array.from({ length: 60 }, () => server.connect('alice')));
  // Together with the device that start connected, 49 make 50 for Alice.
  expect(more.filter(({ welcome }) => welcome)).toHaveLength(49);
  expect((await server.connect('chen')).welcome).toBeDefined();
  alice.close();
  // Closing frees a place, but perhaps not at once, hence the polling.
  await expect.poll(async () => (await server.connect('alice')).welcome).toBeDefined();
});

test('nobody is asked or brought into groups without end', async () => {
  const { alice, ben } = await start();
  const { groupID } = await alice.ask('createGroup', { groupInfo: { groupName: 'Walks' }, memberUserIDs: ['ben'] });
  const codes: unknown[] = [];
  for (let count = 0; count < 20; count += 1) {
    // Ben has to leave each time, so that the next invitation brings him in anew. Joining at
    // creation and 19 invitations make 20, and one more is refused.
    await ben.ask('quitGroup', groupID);
    codes.push(await codeOf(alice.ask('inviteUserToGroup', { groupID, reason: '', userIDList: ['ben'] })));
  }
  expect(codes).toEqual([...Array(19).fill(0), 20005]);
  const ask = () => codeOf(ben.ask('addFriend', { toUserID: 'chen', reqMsg: '' }));
  for (let count = 0; count < 20; count += 1) expect(await ask()).toBe(0);
  expect(await ask()).toBe(20005);
});

test('nobody is muted until a moment that no device can name', async () => {
  const { alice, ben } = await start();
  const group = { groupInfo: { groupName: 'Walks' }, memberUserIDs: ['ben'] };
  const { groupID } = await alice.ask('createGroup', group);
  const mute = (mutedSeconds: number) => alice.ask('changeGroupMemberMute', { groupID, userID: 'ben', mutedSeconds });
  // In milliseconds this is 8e18, beyond the 8.64e15 that a JavaScript Date can hold; a year is
  // accepted.
  expect(await codeOf(mute(8e15))).toBe(1001);
  expect(await codeOf(mute(86_400 * 365))).toBe(0);
  expect((await ben.ask('members', { groupID })).members[1]?.muteEndTime).toBeGreaterThan(Date.now());
});
