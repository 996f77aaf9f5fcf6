/*
 * Runs simulated devices against a real stored server and checks that chats, reads, groups and
 * sessions come through broken sockets, reloads, restarts and failing storage. A typical test
 * befriends two users, logs devices in, breaks something through a device's switches or the
 * server's port, lets it recover and compares what the device then holds. The tests share one
 * server, which one of them replaces near the end, so helpers look it up when they are called.
 * Events pile up on a device, so tests that judge a recovery by its events empty the list first.
 */
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import type { ImConversation, ImMessage } from '@/im/types';
import {
  createTestDevice,
  latestOf,
  type newest,
  say,
  startStoredServer,
  type TestDevice,
  type TestServer,
  textsOf,
} from './testDevices';

let server: TestServer;

beforeAll(async () => {
  server = await startStoredServer();
});

afterAll(() => server.remove());

/**
 * The server's data outlives a single test, so each test takes a pair that has no chat yet: fay
 * writes with eve in one and with gus in another. A reused pair would bring old messages into the
 * expected lists.
 */
async function makeFriends(a: string, b: string) {
  for (const userID of [a, b]) server.port().putUser({ userID, nickname: userID, faceURL: '' });
  server.port().befriend(a, b);
}

/** Faults at random, but the same ones in every run. */
function createDice(seed: number) {
  let state = seed;
  return () => {
    // Math.imul keeps the low 32 bits of the product and the unsigned shift brings the sum back
    // into 0 to 2^32 - 1, so the result is at least 0 and below 1. Seed 1 gives 1,015,568,748
    // first, which is about 0.236.
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 32;
  };
}

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** Reads a page as the app does: again and again while there is no connection. */
async function readPage(device: TestDevice, request: ReturnType<typeof newest>) {
  for (;;) {
    try {
      return await device.call('getAdvancedHistoryMessageList', request);
    } catch (error) {
      // Only the error for a missing connection is worth another try; with a different code this
      // expectation throws out of the loop and fails the test. The loop has no limit of its own,
      // so the test's timeout is what ends it.
      expect(error).toMatchObject({ errCode: 90004 });
      await device.call('networkStatusChanged');
      await pause(50);
    }
  }
}

/** Sends a text that gets no answer; gives the copy that will outlive the page. */
async function sayInVain(device: TestDevice, recvID: string, text: string): Promise<ImMessage | undefined> {
  const message = await device.call('createTextMessage', text);
  // Not awaited, as the answer is not going to come while the caller keeps the device deaf or
  // offline. The empty catch keeps a later rejection from surfacing as an unhandled one.
  device.call('sendMessage', { recvID, groupID: '', message }).catch(() => {});
  // Sorting gives both sides the same ID: wes writing to xia and xia writing to wes both get
  // si_wes_xia.
  const conversationID = `si_${[device.userID, recvID].sort().join('_')}`;
  const asked = { conversationID, clientMsgIDList: [message.clientMsgID] };
  return (await device.call('findMessageList', [asked])).findResultItems[0]?.messageList[0];
}

async function wholeHistory(device: TestDevice, conversationID: string): Promise<ImMessage[]> {
  const messages: ImMessage[] = [];
  let startClientMsgID = '';
  for (let isEnd = false; !isEnd; ) {
    const page = await readPage(device, { conversationID, startClientMsgID, count: 40 });
    // Pages come newest first, so an older page goes in front and its first message is where the
    // next request starts. The 160 texts of the first test need at least four pages of 40.
    messages.unshift(...page.messageList);
    startClientMsgID = messages[0]?.clientMsgID ?? '';
    isEnd = page.isEnd;
  }
  // Other content types are dropped only after the last page. Filtered earlier, the first element
  // might not be the oldest message loaded, and the next page would start in the wrong place.
  return messages.filter(({ contentType }) => contentType === 101);
}

/** How many texts are sent, after those marked as failed were sent again, as their writer would. */
async function sentAfterAll(device: TestDevice, recvID: string, chat: string): Promise<number> {
  const texts = await wholeHistory(device, chat);
  // The list is not read again after these sends, so a text repaired here is counted in a later
  // round. The caller therefore polls this function instead of calling it once.
  for (const message of texts.filter(({ status }) => status === 3)) {
    await device.call('sendMessage', { recvID, groupID: '', message });
  }
  return texts.filter(({ status }) => status === 2).length;
}

test('nothing is lost, doubled or out of order while sockets break, pages reload and the server restarts', async () => {
  await makeFriends('eve', 'fay');
  const chat = 'si_eve_fay';
  const texts = 80;
  // Whoever has finished writing leaves this set, and the restarts go on until it is empty.
  const writing = new Set(['eve', 'fay']);
  let answered = 0;
  // a test that fails leaves the server to the next ones
  onTestFinished(() => writing.clear());

  async function write(userID: 'eve' | 'fay', recvID: string): Promise<TestDevice> {
    const random = createDice(userID === 'eve' ? 1 : 2);
    let device = await createTestDevice(server, userID);
    await device.login();
    // What could not be sent in time is seen to below.
    const unlessGivenUp = (error: unknown) => expect(error).toMatchObject({ errCode: 90004 });
    for (let n = 0; n < texts; n += 1) {
      const text = `${userID} ${n}`;
      // Both outcomes are handled here because about half of the sends are not awaited. A
      // rejection with another code still fails the expectation, and so the test.
      const sending = say(device, { recvID }, text).then(() => {
        answered += 1;
      }, unlessGivenUp);
      if (random() < 0.1) device.cut();
      if (random() < 0.05) {
        await pause(random() * 30);
        device = device.reload();
        await device.login();
        // Somebody who misses a text in the chat types it again.
        // Twice: a text that is acknowledged while one pages up moves to the end, behind the reader's back.
        const seen = [...(await wholeHistory(device, chat)), ...(await wholeHistory(device, chat))];
        const inChat = new Set(textsOf(seen));
        // Goes through everything typed so far, not just the last text: at n = 3 with only "eve 2"
        // missing, "eve 2" is typed again and the others are skipped.
        for (let typed = 0; typed <= n; typed += 1) {
          if (inChat.has(`${userID} ${typed}`)) continue;
          await say(device, { recvID }, `${userID} ${typed}`).catch(unlessGivenUp);
        }
      } else if (random() < 0.5) await sending;
    }
    writing.delete(userID);
    return device;
  }

  async function restartServer() {
    const random = createDice(3);
    while (writing.size > 0) {
      const before = answered;
      await pause(500 + random() * 500);
      // on a busy machine this may have been too short for anybody to connect
      while (answered === before && writing.size > 0) await pause(10);
      // The set is checked only at the top of the loop, so each stop is followed by a start and
      // the server is up when the devices are compared below.
      await server.stop();
      await pause(100);
      await server.start();
    }
  }

  const [eve, fay] = await Promise.all([write('eve', 'fay'), write('fay', 'eve'), restartServer()]);
  const written = new Set(['eve', 'fay'].flatMap((who) => Array.from({ length: texts }, (_, n) => `${who} ${n}`)));
  const sent = () => Promise.all([sentAfterAll(eve, 'fay', chat), sentAfterAll(fay, 'eve', chat)]);
  // Each device must come to 160 sent texts, its own 80 and the other's 80. Polling gives failed
  // texts the rounds they need to be sent again.
  await expect.poll(sent).toEqual([written.size, written.size]);
  const seenByEve = await wholeHistory(eve, chat);
  const seenByFay = await wholeHistory(fay, chat);
  // With 160 texts counted above, equality with the 160 distinct ones rules out both a lost text
  // and a doubled one. The comparison of IDs that follows adds that both sides have the same
  // order.
  expect(new Set(textsOf(seenByEve))).toEqual(written);
  expect(seenByFay.map(({ clientMsgID }) => clientMsgID)).toEqual(seenByEve.map(({ clientMsgID }) => clientMsgID));
  for (const device of [eve, fay]) device.end();
}, 300_000);

test('texts written without waiting keep their order, over a broken connection too', async () => {
  await makeFriends('gil', 'hal');
  const gil = await createTestDevice(server, 'gil');
  await gil.login();
  const texts = Array.from({ length: 30 }, (_, n) => `${n}`);
  const sending: Promise<unknown>[] = [];
  for (const text of texts) {
    sending.push(say(gil, { recvID: 'hal' }, text));
    // The loop has no await, so the socket breaks after the eleventh text was handed over, and the
    // other 19 are handed over right behind it.
    if (text === '10') gil.cut();
  }
  await Promise.all(sending);
  expect(textsOf(await wholeHistory(gil, 'si_gil_hal'))).toEqual(texts);
  gil.end();
});

test('what a busy device sends while others write to it counts as sent', async () => {
  await makeFriends('gus', 'hal');
  const gus = await createTestDevice(server, 'gus');
  await gus.login();
  await gus.seen('OnSyncServerFinish');
  // Slower than the 7 ms between rounds, so that work piles up on the device while its own sends
  // are under way. It is set after the first sync, which runs at normal speed.
  gus.databaseMs = 10;
  const sent: Promise<unknown>[] = [];
  for (let round = 0; round < 20; round += 1) {
    server.port().post({ sendID: 'hal', recvID: 'gus', contentType: 101, content: { content: `from hal ${round}` } });
    sent.push(say(gus, { recvID: 'hal' }, `from gus ${round}`));
    await pause(7);
  }
  const outcomes = await Promise.allSettled(sent);
  expect(outcomes.filter(({ status }) => status === 'rejected')).toEqual([]);
  const texts = textsOf(await wholeHistory(gus, 'si_gus_hal'));
  expect(texts).toHaveLength(40);
  // Only the order of the device's own texts is fixed. How they mix with the 20 from hal depends
  // on timing, so the total of 40 is checked separately.
  expect(texts.filter((text) => text.startsWith('from gus'))).toEqual(sent.map((_, round) => `from gus ${round}`));
  gus.end();
});

test('what is written without a network is the latest of its chat at once', async () => {
  await makeFriends('una', 'vera');
  const una = await createTestDevice(server, 'una');
  await una.login();
  await una.seen('OnSyncServerFinish');
  una.isOffline = true;
  una.cut();
  // Sending starts only once the connection is known to have failed; before that the text might
  // still leave over the old socket.
  await una.seen('OnConnectFailed');
  // Gives content and status in one string, so a single poll checks both: 1 while the text is
  // being sent, 2 once the server has it.
  const latest = async () => {
    const [conversation] = await una.call('getMultipleConversation', ['si_una_vera']);
    const { textElem, status } = JSON.parse(conversation?.latestMsg ?? '{}');
    return `${textElem?.content} ${status}`;
  };
  const sending = say(una, { recvID: 'vera' }, 'on my way');
  await expect.poll(latest).toBe('on my way 1');
  una.isOffline = false;
  await una.call('networkStatusChanged');
  await sending;
  expect(await latest()).toBe('on my way 2');
  una.end();
});

test('a device without a network starts with what it has, reads, and tells it later', async () => {
  await makeFriends('ida', 'joe');
  const chat = 'si_ida_joe';
  const joe = await createTestDevice(server, 'joe');
  await joe.login();
  const first = await createTestDevice(server, 'ida');
  await first.login();
  await say(joe, { recvID: 'ida' }, 'read me');
  await first.seen('OnRecvNewMessages');
  await first.seen('OnSyncServerFinish');

  const ida = first.reload();
  ida.isOffline = true;
  await ida.login();
  // Login resolves although no connection came about, and the calls below are answered from what
  // the earlier page had stored.
  expect(ida.names()).toEqual(['OnConnecting', 'OnSyncServerFailed', 'OnConnectFailed']);
  expect(await ida.call('getSelfUserInfo')).toMatchObject({ userID: 'ida' });
  expect(await ida.call('getConversationListSplit', { offset: 0, count: 500 })).toMatchObject([{ unreadCount: 1 }]);
  // Reading is accepted offline and told to the server later, which joe's receipt below proves.
  // Adding a friend is refused at once instead.
  await ida.call('markConversationMessageAsRead', chat);
  await expect(ida.call('addFriend', { toUserID: 'joe', reqMsg: '' })).rejects.toMatchObject({ errCode: 90004 });

  const missed = Array.from({ length: 100 }, (_, n) => `while you were away ${n}`);
  for (const text of missed) await say(joe, { recvID: 'ida' }, text);
  const again = ida.reload();
  await again.login();
  await joe.seen('OnRecvC2CReadReceipt');
  await again.seen('OnSyncServerFinish');
  const [conversation] = await again.call('getMultipleConversation', [chat]);
  // 101 texts have arrived by now, but "read me" was read offline. A count of 101 would mean that
  // the read mark had been lost.
  expect(conversation).toMatchObject({ unreadCount: 100 });
  expect(textsOf(await wholeHistory(again, chat))).toEqual(['read me', ...missed]);
  for (const device of [joe, again]) device.end();
});

test('deletions, edits, reads and people that changed while a device was away', async () => {
  await makeFriends('kim', 'leo');
  const chat = 'si_kim_leo';
  const kim = await createTestDevice(server, 'kim');
  const leo = await createTestDevice(server, 'leo');
  await Promise.all([kim.login(), leo.login()]);
  const [gone, edited] = [await say(kim, { recvID: 'leo' }, 'oops'), await say(kim, { recvID: 'leo' }, 'tpyo')];
  await kim.seen('OnSyncServerFinish');
  kim.isOffline = true;
  kim.cut();
  await kim.seen('OnConnectFailed');
  // From here the list holds only what the reconnection raises, so the order and the count checked
  // below are not mixed with events from before.
  kim.events.length = 0;

  server.port().remove(chat, [gone.seq], 'all');
  server.port().edit(chat, edited.seq, 'typo');
  server.port().putUser({ userID: 'leo', nickname: 'Leonard', faceURL: '' });
  await leo.call('markConversationMessageAsRead', chat);
  await leo.call('deleteFriend', 'kim');
  kim.isOffline = false;
  await kim.call('networkStatusChanged');
  await kim.seen('OnSyncServerFinish');

  // Further failed attempts may come in at any moment until the network is back, so their number
  // is left out of the comparison.
  const names = kim.names().filter((name) => name !== 'OnConnectFailed');
  expect(names.slice(0, 3)).toEqual(['OnConnecting', 'OnConnectSuccess', 'OnSyncServerStart']);
  // The deletion, the edit, the read mark and the new name all touch this chat, yet the app is to
  // hear of it once.
  expect(names.filter((name) => name === 'OnConversationChanged')).toHaveLength(1);
  expect(names).toEqual(expect.arrayContaining(['OnMsgDeleted', 'OnMessagesEdited']));
  expect(await wholeHistory(kim, chat)).toMatchObject([{ textElem: { content: 'typo' }, isRead: true }]);
  const [conversation] = await kim.call('getMultipleConversation', [chat]);
  expect(conversation).toMatchObject({ showName: 'Leonard' });
  for (const device of [kim, leo]) device.end();
});

test('whoever reads while a device catches up misses no friend, and has left no group', async () => {
  await makeFriends('fen', 'gia');
  const fen = await createTestDevice(server, 'fen');
  await fen.login();
  const port = server.port();
  const create = (groupName: string) =>
    port.request('gia', 'createGroup', { groupInfo: { groupName }, memberUserIDs: ['fen'] });
  const { groupID } = create('Choir');
  await fen.seen('OnJoinedGroupAdded');
  await fen.seen('OnSyncServerFinish');
  fen.isOffline = true;
  fen.cut();
  await fen.seen('OnConnectFailed');
  // Without this the OnSyncServerFinish of the first sync would still be in the list, and
  // untilSynced would end before its first read.
  fen.events.length = 0;

  port.putUser({ userID: 'gia', nickname: 'Georgia', faceURL: '' });
  port.request('gia', 'setGroupMemberInfo', { groupID, userID: 'gia', nickname: 'Alto' });
  create('Walks');
  // The slower database stretches the catching up, so that the reads below fall in the middle of
  // it.
  Object.assign(fen, { isOffline: false, databaseMs: 5 });
  const page = { offset: 0, count: 9 };
  const untilSynced = async (read: () => Promise<void>) => {
    while (!fen.names().includes('OnSyncServerFinish')) await read();
  };
  // The reads start before networkStatusChanged and are awaited after it, so that they overlap
  // with the whole sync.
  const reading = Promise.all([
    untilSynced(async () => expect(await fen.call('getFriendListPage', page)).toHaveLength(1)),
    untilSynced(async () => {
      const groups = await fen.call('getJoinedGroupListPage', page);
      // Walks may or may not have arrived at this moment, so only an empty list is wrong: Choir
      // was there before and must not vanish meanwhile. The exact number, 2, is checked after the
      // sync.
      expect(groups.length).toBeGreaterThan(0);
      for (const joined of groups) {
        const own = { groupID: joined.groupID, userIDList: ['fen'] };
        expect(await fen.call('getSpecifiedGroupMembersInfo', own)).toHaveLength(1);
      }
    }),
  ]);
  await fen.call('networkStatusChanged');
  await reading;
  expect(await fen.call('getJoinedGroupListPage', page)).toHaveLength(2);
  fen.end();
});

test('a text outlives a page that closes before the server has answered anything', async () => {
  await makeFriends('wes', 'xia');
  const chat = 'si_wes_xia';
  const wes = await createTestDevice(server, 'wes');
  await wes.login();
  await wes.seen('OnSyncServerFinish');
  // The chat has a message that this device has heard of only.
  server.port().post({ sendID: 'xia', recvID: 'wes', contentType: 101, content: { content: 'hi' } });
  const back = wes.reload();
  await back.login();
  await back.seen('OnSyncServerFinish');
  // Set after the sync, so that only the answer to the text below is missing.
  back.isDeaf = true;
  expect(await sayInVain(back, 'xia', 'see you at eight')).toMatchObject({ status: 1 });
  const next = back.reload();
  await next.login();
  expect(textsOf(await wholeHistory(next, chat))).toEqual(['hi', 'see you at eight']);
  next.end();
});

test.each(['insertSendingMessage', 'insertMessage'])(
  'no message stays "sending" when its page closes after %s',
  async (method) => {
    // The method is part of the user names because both runs use the same server; each gets a chat
    // of its own.
    const [kim, lea] = [`kim-${method}`, `lea-${method}`];
    await makeFriends(kim, lea);
    const first = await createTestDevice(server, kim);
    await first.login();
    await say(first, { recvID: lea }, 'Are you there?');
    first.endAfter = method;
    // The first text has already gone through the database, so only calls from this position on
    // tell that the second one got as far as the chosen method.
    const before = first.databaseCalls.length;
    say(first, { recvID: lea }, 'Hello').catch(() => {});
    await vi.waitFor(() => expect(first.databaseCalls.slice(before)).toContain(method));
    const next = first.reload();
    await next.login();
    await vi.waitFor(async () => {
      const texts = await wholeHistory(next, `si_${kim}_${lea}`);
      // Sent and failed are both accepted. What must not remain is status 1, which would show the
      // text as on its way for good.
      expect(texts.map(({ status }) => status)).not.toContain(1);
    });
    next.end();
  },
);

test('of what a closed tab has left, only what was on its way is sent: the rest waits for its writer', async () => {
  // The two are not friends yet, which is why the first text is refused with 1303 and stays behind
  // as failed.
  for (const userID of ['ulf', 'vio']) server.port().putUser({ userID, nickname: userID, faceURL: '' });
  const [ulf, tab] = [await createTestDevice(server, 'ulf'), await createTestDevice(server, 'ulf')];
  await Promise.all([ulf.login(), tab.login()]);
  await Promise.all([ulf.seen('OnSyncServerFinish'), tab.seen('OnSyncServerFinish')]);
  await expect(say(tab, { recvID: 'vio' }, 'refused')).rejects.toMatchObject({ errCode: 1303 });
  // From now on the refused text would go through. That it still has status 3 at the end shows
  // that nobody sent it again on the writer's behalf.
  server.port().befriend('ulf', 'vio');
  tab.isOffline = true;
  tab.cut();
  await tab.seen('OnConnectFailed');
  expect(await sayInVain(tab, 'vio', 'on its way')).toMatchObject({ status: 1 });
  tab.end();

  // Stands for a closed tab whose database is found by the one still open. The cut makes that
  // device connect again, and the text that was on its way is then sent from there.
  ulf.leftDatabases.push(tab.database);
  ulf.cut();
  const left = async () => {
    const texts = await wholeHistory(ulf, 'si_ulf_vio');
    return Object.fromEntries(texts.map(({ textElem, status }) => [textElem?.content, status]));
  };
  await expect.poll(left).toEqual({ refused: 3, 'on its way': 2 });
  ulf.end();
});

test('a text that was given up although it had arrived counts as sent after the next sync', async () => {
  await makeFriends('yan', 'zoe');
  const chat = 'si_yan_zoe';
  const [yan, zoe] = [await createTestDevice(server, 'yan'), await createTestDevice(server, 'zoe')];
  await Promise.all([yan.login(), zoe.login()]);
  await yan.seen('OnSyncServerFinish');
  yan.isDeaf = true;
  say(yan, { recvID: 'zoe' }, 'did you get this?').catch(() => {});
  // Proves that the text reached the server although its writer heard nothing.
  await zoe.seen('OnRecvNewMessages');

  const later = yan.reload();
  // Ten minutes on, the text is too old to be sent by itself and counts as failed. Being offline
  // keeps the sync from correcting that before the status 3 below has been seen.
  Object.assign(later, { isOffline: true, clockMs: 10 * 60_000 });
  await later.login();
  const latest = async () => {
    const [conversation] = await later.call('getMultipleConversation', [chat]);
    return JSON.parse(conversation?.latestMsg ?? '{}').status;
  };
  expect(await latest()).toBe(3);
  later.isOffline = false;
  await later.call('networkStatusChanged');
  await later.seen('OnSyncServerFinish');
  expect(await latest()).toBe(2);
  // Exactly one message: the copy that was given up and the one from the server have become the
  // same entry.
  expect(await wholeHistory(later, chat)).toMatchObject([{ status: 2 }]);
  for (const device of [zoe, later]) device.end();
});

test.each(['updateLoginUser', 'batchUpdateConversationList', 'setVersionSync'])(
  'what was missed arrives although %s fails once while the connection comes back',
  async (method) => {
    const name = `sid${method}`;
    await makeFriends(name, 'tom');
    const sid = await createTestDevice(server, name);
    await sid.login();
    await sid.seen('OnSyncServerFinish');
    sid.isOffline = true;
    sid.cut();
    await sid.seen('OnConnectFailed');
    server.port().putUser({ userID: name, nickname: 'Sidney', faceURL: '' });
    const missed = { sendID: 'tom', recvID: name, contentType: 101 } as const;
    server.port().post({ ...missed, content: { content: 'while you were away' } });
    sid.events.length = 0;
    Object.assign(sid, { isOffline: false, failNext: method });
    await sid.call('networkStatusChanged');
    await sid.seen('OnConnectSuccess');
    // Comes over the connection on which something went wrong, or right after it.
    server.port().post({ ...missed, content: { content: 'and now' } });
    await sid.seen('OnSyncServerFinish');
    // An empty failNext shows that the failure was used up; otherwise the test would pass without
    // the chosen method having been called.
    expect(sid.failNext).toBe('');
    const chat = [name, 'tom'].sort().join('_');
    expect(textsOf(await wholeHistory(sid, `si_${chat}`))).toEqual(['while you were away', 'and now']);
    expect(await sid.call('getSelfUserInfo')).toMatchObject({ nickname: 'Sidney' });
    sid.end();
  },
);

test('what was done although its answer got lost is neither done twice nor called failed', async () => {
  await makeFriends('ada', 'bob');
  const [ada, bob] = [await createTestDevice(server, 'ada'), await createTestDevice(server, 'bob')];
  await Promise.all([ada.login(), bob.login()]);
  await Promise.all([ada.seen('OnSyncServerFinish'), bob.seen('OnSyncServerFinish')]);
  ada.isDeaf = true;
  const groupInfo = { groupName: 'Choir', groupType: 2 };
  const making = ada.call('createGroup', { groupInfo, memberUserIDs: ['bob'] });
  // The group exists on the server once bob hears of it. Only then is the socket cut, so the
  // request that ada repeats is one that has already been carried out.
  await bob.seen('OnJoinedGroupAdded');
  ada.isDeaf = false;
  ada.cut();
  const { groupID } = await making;
  const groups = await ada.call('getJoinedGroupListPage', { offset: 0, count: 10 });
  // A repetition carried out as a new request would leave two groups here, and one reported as
  // failed would have rejected the call above.
  expect(groups.map((group) => group.groupID)).toEqual([groupID]);
  ada.end();
  bob.end();
});

test('while the storage is full the chats list goes on, and all is there once there is room', async () => {
  await makeFriends('fay', 'gus');
  const chat = 'si_fay_gus';
  const fay = await createTestDevice(server, 'fay');
  await fay.login();
  await fay.seen('OnSyncServerFinish');
  const write = (content: string) =>
    server.port().post({ sendID: 'gus', recvID: 'fay', contentType: 101, content: { content } });
  const row = async () => {
    const [conversation] = await fay.call('getMultipleConversation', [chat]);
    return [conversation && latestOf(conversation).textElem?.content, conversation?.unreadCount];
  };
  fay.isFull = true;
  write('one');
  await fay.seen('OnSyncServerFailed');
  write('two');
  // Neither message could be stored, yet the row shows the later text and counts both.
  await expect.poll(row).toEqual(['two', 2]);
  fay.isFull = false;
  await fay.seen('OnSyncServerFinish');
  expect(textsOf(await wholeHistory(fay, chat))).toEqual(['one', 'two']);
  const next = fay.reload();
  await next.login();
  // The reloaded page starts from the database, so this shows that the count of 2 was stored and
  // not just kept in memory.
  expect((await next.call('getMultipleConversation', [chat]))[0]).toMatchObject({ unreadCount: 2 });
  next.end();
});

test('a message that could not be stored is fetched again', async () => {
  await makeFriends('quin', 'rae');
  const quin = await createTestDevice(server, 'quin');
  const rae = await createTestDevice(server, 'rae');
  await Promise.all([quin.login(), rae.login()]);
  await quin.seen('OnSyncServerFinish');
  quin.failNext = 'batchInsertMessageList';
  await say(rae, { recvID: 'quin' }, 'first');
  await say(rae, { recvID: 'quin' }, 'second');
  const syncs = () => quin.names().filter((name) => name === 'OnSyncServerFinish').length;
  // One finish belongs to the login, the second to the sync that fetches what the failed insert
  // left out.
  await expect.poll(syncs).toBe(2);
  expect(textsOf(await wholeHistory(quin, 'si_quin_rae'))).toEqual(['first', 'second']);
  for (const device of [quin, rae]) device.end();
});

test('a session that the server ends says why first, and may come back', async () => {
  await makeFriends('mia', 'ned');
  const mia = await createTestDevice(server, 'mia');
  await expect(mia.call('getSelfUserInfo')).rejects.toMatchObject({ errCode: 10101, operationID: expect.any(String) });
  await expect(mia.login('ned 1')).rejects.toMatchObject({ errCode: 1503 });
  server.refusals().set('mia old', { errCode: 1501 });
  await expect(mia.login('mia old')).rejects.toMatchObject({ errCode: 1501 });

  await mia.login('mia 1');
  await expect(mia.login('mia 1')).rejects.toMatchObject({ errCode: 10102 });
  mia.events.length = 0;
  const revoked = { reason: 'device_removed', deviceID: 'mia 1' };
  // The refusal is set before the cut, so that the device meets it when it connects again with the
  // same token.
  server.refusals().set('mia 1', { errCode: 1506, ...revoked });
  mia.cut();
  await mia.seen('OnKickedOffline');
  const signal = { event: 'OnRecvCustomBusinessMessage', data: { key: 'vrel.session.revoked', data: revoked } };
  // The order matters: the reason has to be raised before the app is told that it was kicked out.
  expect(mia.events.filter(({ event }) => /Business|Kicked/.test(event))).toMatchObject([
    signal,
    { event: 'OnKickedOffline' },
  ]);

  // Otherwise the same token would be refused again. The second logout further down checks that
  // logging out twice does no harm.
  server.refusals().clear();
  await mia.login('mia 1');
  await mia.logout();
  await mia.logout();
  await expect(mia.call('getSelfUserInfo')).rejects.toMatchObject({ errCode: 10101 });

  // Another person on the same device sees nothing of the first one.
  mia.events.length = 0;
  await mia.login('ned 1', 'ned');
  expect(await mia.call('getSelfUserInfo')).toMatchObject({ userID: 'ned' });
  mia.end();
});

test('after the server was put back from a backup, chats hold what it has and go on', async () => {
  await makeFriends('uma', 'vic');
  const chat = 'si_uma_vic';
  const [uma, vic] = [await createTestDevice(server, 'uma'), await createTestDevice(server, 'vic')];
  await Promise.all([uma.login(), vic.login()]);
  await say(uma, { recvID: 'vic' }, 'before');
  const putBack = await server.backUp();
  // These two come after the backup: the devices have them, but the restored server does not.
  for (const text of ['lost', 'with the data']) await say(uma, { recvID: 'vic' }, text);
  await putBack();
  server.port().startAnew();
  // Follows startAnew without an await between them, so the finish of the sync that comes next
  // cannot be thrown away with the old events.
  for (const device of [uma, vic]) device.events.length = 0;
  await Promise.all([uma, vic].map((device) => device.seen('OnSyncServerFinish')));
  await say(vic, { recvID: 'uma' }, 'after');
  await uma.seen('OnRecvNewMessages');
  for (const device of [uma, vic]) {
    // Both devices have dropped the two texts that the server no longer knows, and the new one
    // follows directly on what is left.
    expect(textsOf(await wholeHistory(device, chat))).toEqual(['before', 'after']);
    device.end();
  }
});

test('with another server database the device forgets everything but drafts and unsent texts', async () => {
  await makeFriends('oda', 'pat');
  const chat = 'si_oda_pat';
  const oda = await createTestDevice(server, 'oda');
  await oda.login();
  await say(oda, { recvID: 'pat' }, 'before');
  await oda.call('setConversationDraft', { conversationID: chat, draftText: '{"text":"later"}' });
  oda.isOffline = true;
  oda.cut();
  await oda.seen('OnConnectFailed');
  await sayInVain(oda, 'pat', 'unsent');
  await oda.logout();

  const first = server;
  // The shared variable now points to the new server, so makeFriends below writes there and
  // afterAll removes it. The first one has to be removed here, as nothing refers to it later.
  server = await startStoredServer();
  await first.remove();
  await makeFriends('oda', 'pat');
  const moved = oda.reload(server);
  // The text has grown too old to be sent by itself.
  moved.clockMs = 10 * 60_000;
  await moved.login();
  await moved.seen('OnSyncServerFinish');
  // "before" was known to the old database only and is gone, while the text that never left the
  // device is kept.
  expect(textsOf(await wholeHistory(moved, chat))).toEqual(['unsent']);
  const [conversation] = (await moved.call('getConversationListSplit', { offset: 0, count: 9 })) as ImConversation[];
  expect(conversation).toMatchObject({ draftText: '{"text":"later"}', maxSeq: 1 });
  moved.end();
});
