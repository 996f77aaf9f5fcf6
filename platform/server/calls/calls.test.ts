/*
 * Plays whole calls between demo people on a running platform, through the same HTTP routes and
 * sockets that a page uses. A call is started, the callee is invited by a chat message, both fetch
 * room tokens, and someone reports the end or the server finds it out. What the tests mostly wait
 * for is the record, a custom message of type 205 that tells how the call ended. Times are
 * shortened by settings or moved back in the database, so that no test sits through the real ones.
 */
import { join } from 'node:path';
import type { RoomClientFrame, RoomServerFrame } from '@platform/roomWire';
import { openDatabase } from '@platform/server/database';
import { connect } from '@platform/server/testConnection';
import { PASSWORD, startTestPlatform } from '@platform/server/testing';
import { expect, onTestFinished, test, vi } from 'vitest';
import WebSocket from 'ws';

type TestPlatform = Awaited<ReturnType<typeof startTestPlatform>>;

/** Somebody on one device, who can call. */
async function person(server: TestPlatform, account: string, deviceID?: string) {
  const { data } = await server.signIn(account, deviceID);
  const im = await connect(server.url(), data.imToken);
  const ask = async (path: string, body: object) => (await server.call(path, body, data.chatToken)).errCode;
  return {
    userID: data.userID as string,
    im,
    start: (callId: string, calleeUserID: string) => ask('/call/start', { callId, calleeUserID, callType: 'audio' }),
    finish: (callId: string, reason: string, duration = 0) => ask('/call/finish', { callId, reason, duration }),
    // The endpoint reads the room alone and takes the user from the session, so the foreign
    // identity changes nothing.
    openRoom: (room: string) => server.call('/user/rtc/get_token', { room, identity: 'somebody else' }, data.chatToken),
    signal: async (
      customType: number,
      roomID: string,
      inviterUserID: string,
      inviteeUserID: string,
      recvID: string,
    ) => {
      const invitation = { inviterUserID, inviteeUserIDList: [inviteeUserID], roomID, sessionType: 1 };
      const customElem = { data: JSON.stringify({ customType, data: invitation }), extension: '', description: '' };
      // Made of type, room and sender, so different signals within one call do not share an ID.
      const message = { clientMsgID: `${customType} ${roomID} ${data.userID}`, contentType: 110, customElem };
      const { err } = await im.request('sendMessage', { recvID, groupID: '', message, isOnlineOnly: false });
      return err?.errCode ?? 0;
    },
  };
}

type Person = Awaited<ReturnType<typeof person>>;
const invite = (caller: Person, callee: Person, callID: string) =>
  caller.signal(200, callID, caller.userID, callee.userID, callee.userID);

/** Three demo people, each a friend of the others. */
async function startCalls(settings = {}) {
  // The settings come last, so a test can override these defaults.
  const server = await startTestPlatform({ demoData: true, demoPassword: PASSWORD, rateLimits: false, ...settings });
  const [alice, ben, olive] = await Promise.all([
    person(server, 'alice'),
    person(server, 'ben'),
    person(server, 'olive'),
  ]);
  return { server, alice, ben, olive };
}

test('a call belongs to the device that answered, and leaves one record', async () => {
  const { server, alice, ben } = await startCalls();
  const benAtHome = await person(server, 'ben', 'bens-tablet');
  expect(await alice.start('c1', ben.userID)).toBe(0);
  // The same start sent again by the same device is accepted, not refused as a second call.
  expect(await alice.start('c1', ben.userID)).toBe(0);
  // Ben has no way into the room until the invitation has reached him; the same request succeeds
  // after it.
  expect((await ben.openRoom('c1')).errCode).toBe(1002);
  expect(await invite(alice, ben, 'c1')).toBe(0);
  expect((await alice.openRoom('c1')).data).toMatchObject({ serverUrl: '/ws/room', iceServers: [] });
  expect((await ben.openRoom('c1')).errCode).toBe(0);
  // Ben's first device has opened the room and so answered; his tablet comes too late.
  expect((await benAtHome.openRoom('c1')).errCode).toBe(20605);

  // the tablet slept through it all
  expect(await benAtHome.finish('c1', 'missed')).toBe(0);
  // The tablet's report was answered with 0 but did not end the call, since Ben's talking device
  // still gets in.
  expect((await ben.openRoom('c1')).errCode).toBe(0);
  expect(await ben.finish('c1', 'ended', 99_999)).toBe(0);
  // A second report is accepted as well, yet the record below keeps the first reason, "ended".
  expect(await alice.finish('c1', 'cancelled')).toBe(0);
  const record = await benAtHome.im.nextCustom(205);
  expect(record.data).toEqual({ callId: 'c1', mediaType: 'audio', status: 'ended', duration: expect.any(Number) });
  // The 99,999 that Ben's device claimed is not taken over; the record holds a far smaller
  // duration.
  expect(record.data.duration).toBeLessThan(100);
  expect((await alice.openRoom('c1')).errCode).toBe(1002);
});

test('nobody gets into the call of others, or rings without one', async () => {
  const { alice, ben, olive } = await startCalls();
  await alice.start('c1', ben.userID);
  expect(await invite(olive, ben, 'c1')).toBe(1002);
  expect(await invite(olive, ben, 'made up')).toBe(1002);
  await invite(alice, ben, 'c1');
  // Knowing the ID of a call does not help Olive to start it as her own.
  expect(await olive.start('c1', ben.userID)).toBe(1002);
  expect((await olive.openRoom('c1')).errCode).toBe(1002);
  expect(await olive.finish('c1', 'ended')).toBe(1002);
  expect(await olive.signal(203, 'c1', olive.userID, ben.userID, ben.userID)).toBe(1002);
  expect((await ben.openRoom('c1')).errCode).toBe(0);
});

test('somebody whom the caller has blocked can answer, but not call, and say nothing once it is over', async () => {
  const { server, alice, ben } = await startCalls();
  await ben.im.request('addBlack', { toUserID: alice.userID });
  expect(await alice.start('a1', ben.userID)).toBe(1302);
  await ben.start('b1', alice.userID);
  await invite(ben, alice, 'b1');
  // The block stops Alice from starting a call, but not from answering the one that Ben himself
  // began.
  expect(await alice.signal(202, 'b1', ben.userID, alice.userID, ben.userID)).toBe(0);

  await ben.finish('b1', 'rejected');
  const db = openDatabase(join(server.dataDir, 'platform.sqlite'));
  // Moves the end a minute into the past through a second connection to the same file, instead of
  // waiting.
  db.run('update registeredCalls set endedAt = endedAt - 60000');
  expect(await alice.signal(204, 'b1', ben.userID, alice.userID, ben.userID)).toBe(1002);
});

test('who calls whom at the same moment: the first one rings, and a call given up before it rang is in nobody’s way', async () => {
  const { alice, ben, olive } = await startCalls();
  await alice.start('a1', ben.userID);
  // Not awaited here: Ben asks while Alice's call has yet to ring, and his answer is read after
  // her invitation has gone out.
  const refused = ben.start('b1', alice.userID);
  await invite(alice, ben, 'a1');
  expect(await refused).toBe(20604);
  // Olive sends the same call twice and is refused both times.
  for (const _ of [1, 2]) expect(await olive.start('d1', ben.userID)).toBe(20604);
  expect((await ben.im.nextCustom(205)).data).toMatchObject({ callId: 'd1', status: 'busy' });
  // Alice tries again: her former call is over
  expect(await alice.start('a2', ben.userID)).toBe(0);
  expect((await ben.im.nextCustom(205)).data).toMatchObject({ callId: 'a1', status: 'cancelled' });
  // and gives up before it rings
  expect(await olive.start('d2', ben.userID)).toBe(0);
});

test('two calls that have crossed on slow lines leave one record', async () => {
  const { server, alice, ben } = await startCalls();
  await alice.start('a1', ben.userID);
  const db = openDatabase(join(server.dataDir, 'platform.sqlite'));
  // Makes Alice's call four seconds old. Ben's start is now accepted, where in the test before it
  // got 20604.
  db.run('update registeredCalls set startedAt = startedAt - 4000');
  expect(await ben.start('b1', alice.userID)).toBe(0);
  await Promise.all([invite(alice, ben, 'a1'), invite(ben, alice, 'b1')]);
  await ben.finish('b1', 'cancelled');
  await alice.finish('a1', 'cancelled');
  // Ben gave up his call first, but the record is that of Alice's, which was started earlier.
  expect((await ben.im.nextCustom(205)).data).toMatchObject({ callId: 'a1', status: 'cancelled' });
});

test('what nobody reports ends by itself: a call that rang out, and one whose two phones have vanished', async () => {
  // One second of ringing and half a second apart are enough here.
  const { server, alice, ben } = await startCalls({ callRingMs: 1000, callApartMs: 500 });
  await alice.start('c1', ben.userID);
  await invite(alice, ben, 'c1');
  expect((await ben.im.nextCustom(205)).data).toMatchObject({ callId: 'c1', status: 'missed' });

  await alice.start('c2', ben.userID);
  await invite(alice, ben, 'c2');
  const there = await joinRoom(server, (await alice.openRoom('c2')).data.token, 'a');
  const here = await joinRoom(server, (await ben.openRoom('c2')).data.token, 'b');
  // Ends both connections without a close frame, as when a phone loses its network. The seats
  // stay, but nobody sits in them, and after callApartMs the call is over.
  there.socket.terminate();
  here.socket.terminate();
  expect((await ben.im.nextCustom(205)).data).toMatchObject({ callId: 'c2', status: 'ended' });

  // the caller closes the page: it stops ringing at once
  await alice.start('c3', ben.userID);
  await invite(alice, ben, 'c3');
  // Code 1001 from the caller stops the ringing without waiting for a report.
  (await joinRoom(server, (await alice.openRoom('c3')).data.token, 'a')).socket.close(1001);
  expect((await ben.im.nextCustom(205)).data).toMatchObject({ callId: 'c3', status: 'cancelled' });

  // the caller leaves the room, and says a moment later why
  await alice.start('c4', ben.userID);
  await invite(alice, ben, 'c4');
  const leaving = await joinRoom(server, (await alice.openRoom('c4')).data.token, 'a');
  leaving.socket.close(1000);
  // The report has to follow the leaving. The room waits three seconds for it, so "busy" is
  // recorded and not "cancelled", as for the call before.
  await leaving.closed;
  await alice.finish('c4', 'busy');
  expect((await ben.im.nextCustom(205)).data).toMatchObject({ callId: 'c4', status: 'busy' });
});

test('beside a media server the two say that they have met; an answered call in which they never do ends too', async () => {
  const mediaServer = { url: 'wss://media.example', key: 'k', secret: 's' };
  const { server, alice, ben } = await startCalls({ callRingMs: 1500, callApartMs: 300, mediaServer });
  // Beside a media server the token for our own room comes under attendance.
  const open = async (who: Person, callID: string, id: string) =>
    joinRoom(server, (await who.openRoom(callID)).data.attendance.token, id);
  await alice.start('c1', ben.userID);
  await invite(alice, ben, 'c1');
  await open(alice, 'c1', 'a');
  expect((await ben.openRoom('c1')).data.serverUrl).toBe(mediaServer.url);
  // Ben answered, but neither side ever said "connected", so the call counts as missed.
  expect((await ben.im.nextCustom(205)).data).toMatchObject({ callId: 'c1', status: 'missed' });

  await alice.start('c2', ben.userID);
  await invite(alice, ben, 'c2');
  const there = await open(alice, 'c2', 'a');
  await ben.openRoom('c2');
  // One side's word is enough, although Ben never joins our room.
  there.send({ t: 'connected' });
  there.send({ t: 'ping' });
  // Frames are handled in order, so the pong proves that "connected" was taken in before the line
  // is cut.
  expect([await there.next(), await there.next()]).toEqual([{ t: 'joined' }, { t: 'pong' }]);
  there.socket.terminate();
  expect((await ben.im.nextCustom(205)).data).toMatchObject({ callId: 'c2', status: 'ended' });
});

async function joinRoom(server: TestPlatform, token: string, id: string) {
  const socket = new WebSocket(`${server.url().replace('http', 'ws')}/ws/room`);
  onTestFinished(() => socket.terminate());
  const frames: RoomServerFrame[] = [];
  let look = () => {};
  socket.on('message', (data) => {
    frames.push(JSON.parse(data.toString()));
    look();
  });
  // Listens before the socket opens, so that a quick refusal is not missed.
  const closed = new Promise<number>((resolve) => socket.once('close', resolve));
  await new Promise((resolve) => socket.once('open', resolve));
  const send = (frame: RoomClientFrame) => socket.send(JSON.stringify(frame));
  send({ t: 'join', token, id, state: { mic: true, cam: false } });
  return {
    socket,
    send,
    closed,
    next: () =>
      new Promise<RoomServerFrame | undefined>((resolve) => {
        // Frames that come early wait in the list. One caller can wait at a time: a second next()
        // before the first has its frame would take its place, and the first would never resolve.
        look = () => {
          if (frames.length === 0) return;
          look = () => {};
          resolve(frames.shift());
        };
        look();
      }),
  };
}

test('whoever does not read is cut off before the other side fills the memory', async () => {
  const { server, alice, ben } = await startCalls();
  await alice.start('c1', ben.userID);
  await invite(alice, ben, 'c1');
  const flooding = await joinRoom(server, (await alice.openRoom('c1')).data.token, 'a1');
  const silent = await joinRoom(server, (await ben.openRoom('c1')).data.token, 'b1');
  await silent.next();
  silent.socket.pause();
  const candidate = { candidate: 'x'.repeat(60_000) };
  // About 30 MB in total against a backlog limit of 1 MB. A single frame of some 60,000 characters
  // stays below the 65,536 that readFrame accepts, so the flooding side is not closed itself.
  for (let count = 0; count < 500; count += 1) flooding.send({ t: 'ice', to: 'b1', n: 1, candidate });
  // it answers once it has read them all
  flooding.send({ t: 'ping' });
  // The first tries get the frames "joined" and "peer" and fail; waitFor goes on until the pong
  // turns up.
  await vi.waitFor(async () => expect(await flooding.next()).toEqual({ t: 'pong' }), 30_000);
  // A paused socket would not notice its end, so it has to read again first.
  silent.socket.resume();
  // 1006 is what a client sees when the connection broke off without a close frame, as terminate()
  // does.
  expect(await silent.closed).toBe(1006);
});

test('the room passes on what is meant for the other side as it is now', async () => {
  const { server, alice, ben } = await startCalls();
  await alice.start('c1', ben.userID);
  await invite(alice, ben, 'c1');
  const aliceToken = (await alice.openRoom('c1')).data.token;
  const benToken = (await ben.openRoom('c1')).data.token;
  expect(await (await joinRoom(server, 'guessed', 'x')).closed).toBe(4001);

  const one = await joinRoom(server, aliceToken, 'a1');
  expect(await one.next()).toEqual({ t: 'joined' });
  const other = await joinRoom(server, benToken, 'b1');
  const state = { mic: true, cam: false };
  // Alice came first, with arrival 1 against Ben's 2, so she makes the offers; the guessed token
  // was turned away before it could count.
  expect(await other.next()).toEqual({ t: 'joined', peer: { id: 'a1', state, offers: true } });
  expect(await one.next()).toEqual({ t: 'peer', peer: { id: 'b1', state, offers: false } });

  // another window of Ben's device wakes up while the two hear each other
  one.send({ t: 'connected' });
  // The pong shows that the room knows of their meeting before the report goes out by another way,
  // over HTTP.
  one.send({ t: 'ping' });
  expect(await one.next()).toEqual({ t: 'pong' });
  expect(await ben.finish('c1', 'missed')).toBe(0);
  expect((await ben.openRoom('c1')).errCode).toBe(0);

  // Nobody in the room has this ID, so the frame is dropped and the next one is the first that Ben
  // gets.
  one.send({ t: 'restart', to: 'gone' });
  one.send({ t: 'restart', to: 'b1' });
  expect(await other.next()).toEqual({ t: 'restart', to: 'b1' });

  // a lost connection keeps the seat, also who makes the offers
  one.socket.terminate();
  // The same ID takes back its seat with arrival 1. Counted as a newcomer Alice would get 3, and
  // the offers would pass to Ben.
  const again = await joinRoom(server, aliceToken, 'a1');
  expect(await again.next()).toEqual({ t: 'joined', peer: { id: 'b1', state, offers: false } });
  expect(await other.next()).toEqual({ t: 'peer', peer: { id: 'a1', state, offers: true } });
  // Unlike the lost connection, this code gives up the seat, and Ben is told that she hung up.
  again.socket.close(1000);
  expect(await other.next()).toEqual({ t: 'gone', id: 'a1', hasHungUp: true });
});
