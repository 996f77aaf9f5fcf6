/*
 * Drives a server over real connections, with raw frames from `write` and awaited requests from
 * `ask`, while `server.port` acts from the server's side. Each test gets a fresh server on which
 * alice and ben are friends, and so share the conversation `si_alice_ben`. Frames of one
 * connection are handled in order, so several tests await a harmless `ask` to know that what was
 * sent before it has arrived. That does not mean it is done: requests held back by the pace may be
 * overtaken by those of another name.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startTestServer, text } from './testServer';

let server: Awaited<ReturnType<typeof startTestServer>>;

beforeEach(async () => {
  server = await startTestServer();
  server.port.befriend('alice', 'ben');
});
afterEach(() => server.stop());

/**
 * Leaves out `deviceID`, so that with `toMatchObject` it fits both the signal sent to a connected
 * device and the one sent in answer to a refused hello.
 */
const revoked = {
  k: 'OnRecvCustomBusinessMessage',
  d: { key: 'vrel.session.revoked', data: { reason: 'device_removed' } },
};

test('an ended session hears why before it is cut off, connected or not; others stay', async () => {
  const [phone, laptop] = await Promise.all([server.connect('alice phone'), server.connect('alice laptop')]);
  // Has to come before the phone connects again: its hello then finds a refused session, gets the
  // reason and the goodbye, and no welcome.
  server.refused.set('alice phone', { errCode: 1506, reason: 'device_removed', deviceID: 'phone' });
  server.port.business(['alice'], 'vrel.session.revoked', { reason: 'device_removed', deviceID: 'phone' });
  server.port.closeSessions(['alice phone']);
  // Sent after the goodbye, when the socket is closing; `receive` drops it, so ben is still a
  // friend below.
  phone.write('{"t":"req","id":1,"m":"deleteFriend","p":"ben"}');
  await phone.closed;
  expect(server.port.friendsOf('alice')).toMatchObject([{ userID: 'ben' }]);
  // The first frame is the welcome from before the session ended.
  expect(phone.frames.slice(1)).toMatchObject([revoked, { t: 'bye', code: 1506 }]);
  const late = await server.connect('alice phone');
  expect(late.frames).toMatchObject([revoked, { t: 'bye', code: 1506 }]);
  await laptop.ask('setAppBackgroundStatus', false);
  await expect(server.rest.getUsersInfo('alice phone', () => ({ userIDs: [] }))).rejects.toMatchObject({
    errCode: 1506,
  });
});

test('what a device has waiting is not done any more once it was removed', async () => {
  const [phone, laptop] = await Promise.all([server.connect('alice phone'), server.connect('alice laptop')]);
  const send = (id: number) =>
    phone.write(
      JSON.stringify({ t: 'req', id, m: 'sendMessage', p: { recvID: 'ben', groupID: '', message: text('') } }),
    );
  // more than the server takes in a second; the last answer says that all have arrived
  for (let id = 1; id <= 80; id++) send(id);
  // Is answered although messages still wait, since only requests of the same name queue behind
  // each other. The 80 also stay below WAITING_MAX, at which the server would stop reading.
  await phone.ask('setAppBackgroundStatus', false);
  // A phone that does not read does not answer the close frame either, so the connection lingers
  // and its timer is not cleared by `leave`. The queue has to stop by itself, on seeing that the
  // socket is no longer open.
  phone.stopReading();
  server.port.closeSessions(['alice phone']);
  // has its turn after those of the phone would have had theirs
  const { message } = await laptop.ask('sendMessage', { recvID: 'ben', groupID: '', message: text('hello') });
  // Had all 80 waiting messages been stored first, this one would come after them, with a number
  // above 80.
  expect(message.seq).toBeLessThan(80);
});

test('malformed frames and arguments get their code and change nothing', async () => {
  const alice = await server.connect('alice');
  alice.frames.length = 0;
  // The first three cannot be read as frames, so the answer carries id 0. `constructor` is a name
  // that plain objects inherit, so a careless look-up would find it. The quote in the last one
  // must stay part of an unknown user's ID.
  const frames = [
    '{',
    'null',
    '{"t":"req","id":"x","m":"sync"}',
    '{"t":"req","id":101,"m":"constructor","p":{}}',
    '{"t":"req","id":102,"m":"sendMessage","p":null}',
    '{"t":"req","id":103,"m":"setConversation","p":{"conversationID":"si_alice_ben","isPinned":"yes"}}',
    '{"t":"req","id":104,"m":"getUsersInfo","p":["alice\' or 1=1 --"]}',
  ];
  for (const frame of frames) alice.write(frame);
  const { items } = await alice.ask('sync', { part: 'conversations', since: 0, offset: 0 });
  // Drops the answer to `sync`. A request that went through by mistake would appear as `false` in
  // the list.
  expect(alice.frames.slice(0, -1).map((frame) => 'err' in frame && [frame.id, frame.err?.errCode])).toEqual([
    [0, 1001],
    [0, 1001],
    [0, 1001],
    [101, 1001],
    [102, 1001],
    [103, 1001],
    [104, 10100],
  ]);
  expect(items).toMatchObject([{ isPinned: false }]);
});

test('a call waits two minutes for devices that are away or begin anew, unless it was answered', async () => {
  const call = (from: string, to: string, customType: number, roomID: string) => {
    const data = { roomID, inviterUserID: 'alice', inviteeUserIDList: ['ben'], mediaType: 'audio' };
    const customElem = { data: JSON.stringify({ customType, data }), extension: '', description: '' };
    const message = { clientMsgID: `${roomID} ${customType}`, contentType: 110, customElem };
    return server.port.request(from, 'sendMessage', { recvID: to, groupID: '', message });
  };
  const sent = call('alice', 'ben', 200, 'first');
  expect(sent.message.seq).toBe(0);
  expect(sent.conversation).toBeUndefined();
  await vi.waitFor(() => expect(server.pushed).toEqual(['ben 110 0']));
  call('alice', 'ben', 200, 'second');
  // Ben's 201 for the same room answers the second call, so only the first is still waiting when
  // he connects.
  call('ben', 'alice', 201, 'second');

  const ben = await server.connect('ben');
  // Asks from the version in the welcome, which is later than the call, and still has to get it.
  const signals = await ben.ask('sync', { part: 'signals', since: ben.welcome?.ver ?? 0, offset: 0 });
  expect(signals.items).toMatchObject([{ clientMsgID: 'first 200', sendID: 'alice', seq: 0 }]);
  const chats = await ben.ask('sync', { part: 'conversations', since: 0, offset: 0 });
  // Three signals went between the two, yet nothing is unread and `maxSeq` is 1: they do not count
  // as messages.
  expect(chats.items).toMatchObject([{ maxSeq: 1, unreadCount: 0 }]);
});

test('presence is told to operators who follow it, for as long as they are that', async () => {
  server.operators.add('alice');
  server.port.watchPresence('alice', ['ben']);
  const alice = await server.connect('alice');
  // Chen is asked for too but is not among those watched, so the list holds ben alone.
  expect(await alice.ask('subscribeUsersStatus', ['ben', 'chen'])).toMatchObject([{ userID: 'ben', status: 0 }]);
  alice.events();
  const [ben] = await Promise.all([server.connect('ben'), server.connect('chen')]);
  server.port.setAway('ben', 5, true);
  ben.close();
  await ben.closed;
  // The news that ben has left must reach alice before she stops being an operator on the next
  // line.
  await alice.ask('setAppBackgroundStatus', false);
  server.operators.delete('alice');
  await server.connect('ben');
  expect(await alice.ask('subscribeUsersStatus', ['ben'])).toEqual([]);
  // Arrays must match in length here, so an event about chen, about ben being away or about his
  // second arrival would fail the test.
  expect(alice.events()).toMatchObject([
    { k: 'OnUserStatusChanged', d: { userID: 'ben', status: 1, platformIDs: [5] } },
    { k: 'OnUserStatusChanged', d: { userID: 'ben', status: 0, platformIDs: [] } },
  ]);
});
