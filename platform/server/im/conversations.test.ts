/*
 * Runs conversations through a real test server: unread counts, read marks, mentions, edits,
 * clearing, catching up after an absence, closed conversations and rollback. Each test gets a
 * fresh server on which alice is a friend of ben and of chen. Requests go either straight through
 * `server.port` or over a connected device, and results are read from the `sync` states or from
 * the events a device has received.
 */
import type { ConvState, ImEvents } from '@platform/wire';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startTestServer, type TestDevice, text } from './testServer';

let server: Awaited<ReturnType<typeof startTestServer>>;
const PAIR = 'si_alice_ben';

beforeEach(async () => {
  server = await startTestServer();
  server.port.befriend('alice', 'ben');
  server.port.befriend('alice', 'chen');
});
afterEach(() => server.stop());

const write = (sendID: string, recvID: string, content: string) =>
  server.port.request(sendID, 'sendMessage', { recvID, groupID: '', message: text(content) }).message;

/**
 * Asks for the whole list from version 0, so it shows the stored state and does not depend on any
 * event. Undefined means that the user has no such conversation.
 */
const stateOf = (userID: string, conversationID: string): ConvState | undefined =>
  server.port
    .request(userID, 'sync', { part: 'conversations', since: 0, offset: 0 })
    .items.find((item): item is ConvState => 'unreadCount' in item && item.conversationID === conversationID);

async function eventsOf<K extends keyof ImEvents>(device: TestDevice, k: K): Promise<ImEvents[K][]> {
  // The answer travels over the same connection as the events sent before it, so once it is here
  // they have arrived too. `events()` hands out what has gathered since the last call, which is
  // why the tests also call it just to empty it.
  await device.ask('setAppBackgroundStatus', false);
  return device.events().flatMap((event) => (event.k === k ? [event.d as ImEvents[K]] : []));
}

test('unread counts follow new messages, deletions and reading, on all devices', async () => {
  const [ben, ben2, alice] = await Promise.all(['ben', 'ben 2', 'alice'].map((token) => server.connect(token)));
  if (!ben || !ben2 || !alice) throw new Error('no devices');
  const [first, , third] = ['one', 'two', 'three'].map((content) => write('alice', 'ben', content));
  // Each event carries the state as it was at its own message, not the final one.
  const counts = (await eventsOf(ben, 'message')).map(({ conversation }) => conversation?.unreadCount);
  expect(counts).toEqual([1, 2, 3]);

  // Removed for ben alone while still unread, so his count drops from 3 to 2.
  server.port.remove(PAIR, [first?.seq ?? 0], 'ben');
  expect(stateOf('ben', PAIR)?.unreadCount).toBe(2);
  // Three texts were written and this one gets 5: befriending had already left a message at seq 1,
  // which the counts above did not include.
  expect(write('ben', 'alice', 'own').seq).toBe(5);
  // One's own message is never unread to oneself.
  expect(stateOf('ben', PAIR)?.unreadCount).toBe(2);

  ben2.events();
  alice.events();
  await ben.ask('markConversationMessageAsRead', { conversationID: PAIR, seq: third?.seq ?? 0 });
  expect(await eventsOf(ben2, 'conversation')).toMatchObject([{ unreadCount: 0, hasReadSeq: third?.seq }]);
  expect(await eventsOf(alice, 'read')).toMatchObject([{ conversationID: PAIR, hasReadSeq: third?.seq }]);
  const { messages } = await alice.ask('history', { conversationID: PAIR, before: 9, count: 9 });
  // ben has read up to seq 4, so alice sees the first four as read and the fifth, written by ben
  // after them, as unread.
  expect(messages.map(({ isRead }) => isRead)).toEqual([true, true, true, true, false]);
});

test('what does not count as unread is read by whoever has nothing else to read', async () => {
  const alice = await server.connect('alice');
  const postQuietly = () =>
    server.port.post({ sendID: 'alice', recvID: 'ben', contentType: 101, content: { content: 'a call' }, quiet: true });
  // ben has nothing unread at this point, so his mark moves over the quiet message at once and
  // alice is told.
  const { seq } = postQuietly();
  expect(await eventsOf(alice, 'read')).toMatchObject([{ conversationID: PAIR, hasReadSeq: seq }]);
  write('alice', 'ben', 'unread');
  // Now an unread text lies before the quiet message. Moving the mark would swallow that text, so
  // it stays and alice hears nothing.
  postQuietly();
  expect(await eventsOf(alice, 'read')).toEqual([]);
  expect(stateOf('ben', PAIR)?.unreadCount).toBe(1);
});

test('being named shows until the group is read; only managers name everybody', () => {
  const { port } = server;
  const { groupID } = port.request('alice', 'createGroup', {
    groupInfo: { groupName: 'Walks' },
    memberUserIDs: ['ben', 'chen'],
  });
  const name = (sendID: string, atUserList: string[]) => {
    // The sender claims `isAtSelf: true` on purpose; the checks below show that the value is
    // worked out for each reader instead.
    const atTextElem = { text: '@', atUserList, atUsersInfo: [], isAtSelf: true };
    const message = { ...text(''), contentType: 106, atTextElem };
    return port.request(sendID, 'sendMessage', { recvID: '', groupID, message }).message;
  };
  const atTypes = () => ['alice', 'ben', 'chen'].map((userID) => stateOf(userID, `sg_${groupID}`)?.groupAtType);

  port.request('alice', 'setGroupInfo', { groupID, notification: 'Sunday at nine' });
  // A new notification gives 4 to the others, not to alice who set it.
  expect(atTypes()).toEqual([0, 4, 4]);
  name('ben', ['chen', 'AtAllTag']);
  // ben is no manager, so his `AtAllTag` has no effect: he keeps his 4, and chen is called by name
  // alone, which gives 1.
  expect(atTypes()).toEqual([0, 4, 1]);
  const last = name('alice', ['AtAllTag']);
  // From the owner the tag counts: ben gets 2, and chen gets 3 because he was also named before.
  expect(atTypes()).toEqual([0, 2, 3]);
  expect(last.atTextElem?.isAtSelf).toBe(false);
  expect(stateOf('ben', `sg_${groupID}`)?.latestMsg?.atTextElem?.isAtSelf).toBe(true);
  port.remove(`sg_${groupID}`, [last.seq], 'all');
  // ben falls to 0 and not back to the earlier 4, while chen keeps the 1 from ben's message, which
  // still exists.
  expect(atTypes(), 'a message that is gone names nobody').toEqual([0, 0, 1]);
  const read = (userID: string, seq: number) =>
    port.request(userID, 'markConversationMessageAsRead', { conversationID: `sg_${groupID}`, seq });
  read('chen', last.seq);
  expect(atTypes()).toEqual([0, 0, 0]);

  port.request('alice', 'setGroupInfo', { groupID, notification: 'Sunday at ten' });
  const { seq } = name('alice', ['chen']);
  // Both read only up to the older message, so the later notification and the later naming must
  // survive.
  read('ben', last.seq);
  read('chen', last.seq);
  expect(atTypes(), 'what was read before they were called').toEqual([0, 4, 1]);
  read('ben', seq);
  read('chen', seq);
  expect(atTypes()).toEqual([0, 0, 0]);
});

test('edits and deletions reach every device, also those that were away', async () => {
  const sent = ['one', 'two', 'three'].map((content) => write('alice', 'ben', content));
  const [one = 0, two = 0, three = 0] = sent.map(({ seq }) => seq);
  const ben = await server.connect('ben');
  // The version at connecting serves as the starting point for the `sync` below, as if the device
  // had been away from here on.
  const since = ben.welcome?.ver ?? 0;
  ben.events();

  server.port.edit(PAIR, one, 'ONE');
  server.port.remove(PAIR, [three], 'all');
  server.port.remove(PAIR, [two], 'alice');
  // Three operations but two events: what alice removes for herself is not told to ben, and `two`
  // stays his latest message.
  const live = await eventsOf(ben, 'change');
  expect(live).toMatchObject([
    { items: [{ seq: one, textElem: { content: 'ONE' }, ex: '{"edited":true}' }] },
    { items: [{ seq: three, status: 4 }], conversation: { latestMsg: { seq: two } } },
  ]);
  // A removed message goes out without its text.
  expect(live[1]?.items[0]).not.toHaveProperty('textElem');

  const seenBy = (userID: string) => {
    const { items } = server.port.request(userID, 'sync', { part: 'changes', since, offset: 0 });
    return items.flatMap((item) => ('items' in item ? item.items.map(({ seq, status }) => [seq, status]) : []));
  };
  expect(seenBy('ben')).toEqual([
    [one, 2],
    [three, 4],
  ]);
  // The same changes seen by alice contain her private removal as well, with status 4 like a
  // removal for everybody.
  expect(seenBy('alice')).toEqual([
    [one, 2],
    [two, 4],
    [three, 4],
  ]);
  // In the history a message removed for all keeps its place with status 4 instead of leaving a
  // gap.
  const { messages } = await ben.ask('history', { conversationID: PAIR, after: one, count: 10 });
  expect(messages.map(({ seq, status }) => [seq, status])).toEqual([
    [two, 2],
    [three, 4],
  ]);
  // For alice `two` and `three` are both gone, so the preview falls back to `one`.
  expect(stateOf('alice', PAIR)?.latestMsg?.seq).toBe(one);
});

test('a cleared chat keeps its place, a deleted one stays hidden until somebody writes', () => {
  const { sendTime, seq } = write('ben', 'alice', 'hello');
  const history = { conversationID: PAIR, seq };
  server.port.request('alice', 'clearConversationAndDeleteAllMsg', history);
  // Cleared: no message is left, yet the time of the last one still places the chat in the list.
  expect(stateOf('alice', PAIR)).toMatchObject({ latestMsg: null, latestMsgSendTime: sendTime, unreadCount: 0 });
  server.port.request('alice', 'deleteConversationAndDeleteAllMsg', history);
  expect(stateOf('alice', PAIR)).toMatchObject({ latestMsg: null, latestMsgSendTime: 0 });
  expect(stateOf('ben', PAIR)?.latestMsgSendTime).toBe(sendTime);
  const next = write('ben', 'alice', 'still there?');
  // Only messages up to `seq` were cleared, so the next one is the first visible one and brings
  // the hidden chat back.
  expect(stateOf('alice', PAIR)).toMatchObject({ minSeq: next.seq, latestMsg: { seq: next.seq }, unreadCount: 1 });
  expect(server.port.request('alice', 'history', { conversationID: PAIR, before: 99, count: 9 }).messages).toHaveLength(
    1,
  );
  // asked again over the next connection, after the message that nobody has seen
  server.port.request('alice', 'deleteConversationAndDeleteAllMsg', history);
  expect(stateOf('alice', PAIR)).toMatchObject({ latestMsg: { seq: next.seq }, unreadCount: 1 });
});

test('a device that was away learns what changed, and only that', async () => {
  write('alice', 'ben', 'before');
  write('alice', 'chen', 'before');
  const first = await server.connect('alice');
  const { ver = 0, epoch = '' } = first.welcome ?? {};
  first.close();
  write('ben', 'alice', 'while away');
  server.port.request('ben', 'markConversationMessageAsRead', { conversationID: PAIR, seq: 2 });
  server.port.request('chen', 'deleteFriend', 'alice');
  server.port.request('alice', 'deleteFriend', 'chen');

  // `ver + 1` asks for changes from the next version on, since everything up to `ver` was already
  // known.
  const again = await server.connect('alice', ver + 1, epoch);
  expect(again.welcome?.full).toBe(false);
  const part = <P extends 'conversations' | 'reads' | 'friends'>(name: P) =>
    again.ask('sync', { part: name, since: ver + 1, offset: 0 });
  // The chat with chen has not changed meanwhile and must not be listed.
  expect((await part('conversations')).items).toMatchObject([{ conversationID: PAIR, unreadCount: 1 }]);
  expect((await part('reads')).items).toMatchObject([{ conversationID: PAIR, hasReadSeq: 2 }]);
  expect(await part('friends')).toMatchObject({ items: [], gone: ['chen'] });
  // The version is right but the epoch is not, so the device has to load everything.
  const elsewhere = await server.connect('alice 2', ver, 'another server');
  expect(elsewhere.welcome?.full).toBe(true);

  const log = vi.spyOn(console, 'error').mockReturnValue();
  // A version ahead of the server's clock under the same epoch cannot be continued from either:
  // everything is loaded and the case is logged.
  const ahead = await server.connect('alice 3', 1e9, epoch);
  expect(ahead.welcome?.full).toBe(true);
  expect(log).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('backup-restored'));
  log.mockRestore();
});

test('conversations of others stay closed', async () => {
  write('alice', 'ben', 'secret');
  const chen = await server.connect('chen');
  const requests = [
    chen.ask('history', { conversationID: PAIR, before: 9, count: 9 }),
    chen.ask('setConversation', { conversationID: PAIR, isPinned: true }),
    chen.ask('markConversationMessageAsRead', { conversationID: PAIR, seq: 1 }),
    chen.ask('history', { conversationID: 'si_ben_alice', before: 9, count: 9 }),
  ];
  for (const request of requests) await expect(request).rejects.toMatchObject({ error: { errCode: 1002 } });
  expect(server.port.takesPart('chen', PAIR)).toBe(false);
});

test('what a rolled back transaction posted is neither stored nor told', async () => {
  const ben = await server.connect('ben');
  ben.events();
  const pay = () =>
    server.db.transact(() => {
      // Posting succeeds inside the transaction; only the error after it undoes the message.
      server.port.post({ sendID: 'alice', recvID: 'ben', contentType: 101, content: { content: 'paid' } });
      throw new Error('no money');
    });
  expect(pay).toThrow('no money');
  // a restart would go on from the stored clock value: a device that knew a later one would miss changes
  const stored = server.db.get<{ v: number }>("select v from im_meta where k = 'clock'")?.v;
  expect((await server.connect('alice')).welcome?.ver).toBe(stored);
  const next = write('alice', 'ben', 'sorry');
  // A single event with a count of 1 shows that the undone message was neither sent nor counted.
  expect(await eventsOf(ben, 'message')).toMatchObject([
    { message: { seq: next.seq }, conversation: { unreadCount: 1 } },
  ]);
});
