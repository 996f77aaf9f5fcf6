/*
 * Plays whole conversations between simulated devices that share one server, and checks what their
 * owners would see. A test signs in new people, acts through `call`, waits with `seen` or a poll
 * until the effect has reached the other device, and then reads the result there. The waiting
 * matters: an answer to the acting device says nothing about when the others hear of it. The
 * server lives as long as the file, the devices as long as their test, and the event lists start
 * empty after signing in, so that they hold what the test itself caused.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import type { ImConversation, ImMessage } from '@/im/types';
import {
  createTestDevice,
  latestOf,
  newest,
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

/**
 * Those that have to be ended after the test; one that a test creates by itself is pushed here by
 * that test.
 */
const devices: TestDevice[] = [];

afterEach(() => {
  // `splice(0)` empties the list while handing it over, so the next test does not end the same
  // devices again.
  for (const device of devices.splice(0)) device.end();
});

afterAll(() => server.remove());

/** New people for every test, so that none depends on another. */
let people = 0;
/**
 * A name given twice makes two devices of one person: ('ann', 'ann', 'ben') in the first call
 * gives ann1, ann1 and ben1, in this order.
 */
async function signIn(...names: string[]): Promise<TestDevice[]> {
  people += 1;
  const userIDs = names.map((name) => `${name}${people}`);
  const port = server.port();
  // The set keeps a person with two devices from being put on the server twice.
  for (const userID of new Set(userIDs)) port.putUser({ userID, nickname: `Name of ${userID}`, faceURL: '' });
  const [first = '', ...others] = new Set(userIDs);
  // The first person becomes a friend of the others, but those are not befriended with one
  // another.
  for (const other of others) port.befriend(first, other);
  const signedIn = await Promise.all(userIDs.map((userID) => createTestDevice(server, userID)));
  devices.push(...signedIn);
  // The index keeps two devices of one person apart: 'ann1 0' and 'ann1 1'.
  await Promise.all(signedIn.map((device, index) => device.login(`${device.userID} ${index}`)));
  await Promise.all(signedIn.map((device) => device.seen('OnSyncServerFinish')));
  // What signing in and the first sync reported is dropped here, which lets tests compare the
  // whole list of names.
  for (const device of signedIn) device.events.length = 0;
  return signedIn;
}

/**
 * Sorted, so both sides get the same ID: ann1 and ben1 give si_ann1_ben1 whoever comes first.
 */
const chatOf = (a: TestDevice, b: TestDevice) => `si_${[a.userID, b.userID].sort().join('_')}`;

/**
 * An ID without a conversation is left out of the answer, so the missing entry is turned into an
 * error that names the device.
 */
const conversationOf = async (device: TestDevice, conversationID: string): Promise<ImConversation> => {
  const [conversation] = await device.call('getMultipleConversation', [conversationID]);
  if (!conversation) throw new Error(`${device.userID} has no ${conversationID}`);
  return conversation;
};

/**
 * A condition for `seen`: the batch has to hold this text, but may hold others too.
 */
const received = (text: string) => (messages: ImMessage[]) => textsOf(messages).includes(text);

test('a text arrives with its chat and badge, is read, and is there after a reload', async () => {
  const [ann, ben] = (await signIn('ann', 'ben')) as [TestDevice, TestDevice];
  const chat = chatOf(ann, ben);
  // Quotes, a character of two UTF-16 units and a null character go along, as these are what
  // escaping on the way to the server and the database has to cope with.
  const sent = await say(ann, { recvID: ben.userID }, 'hello "Ben" 😀\0');
  // The text gets seq 2 because becoming friends has already left a first message in the chat.
  expect(sent).toMatchObject({ seq: 2, status: 2, isRead: false, sendID: ann.userID, conversationID: chat });
  expect(latestOf(await conversationOf(ann, chat)).clientMsgID).toBe(sent.clientMsgID);

  await ben.seen('OnTotalUnreadMessageCountChanged');
  // The whole list is compared, so an event that comes twice or in another order fails as well.
  expect(ben.names()).toEqual(['OnConversationChanged', 'OnRecvNewMessages', 'OnTotalUnreadMessageCountChanged']);
  expect(await conversationOf(ben, chat)).toMatchObject({ unreadCount: 1, showName: `Name of ${ann.userID}` });

  await ben.call('markConversationMessageAsRead', chat);
  expect(await conversationOf(ben, chat)).toMatchObject({ unreadCount: 0, hasReadSeq: 2 });
  const receipt = await ann.seen('OnRecvC2CReadReceipt');
  // The receipt may name further messages besides this one.
  expect(receipt.data).toMatchObject({ msgIDList: expect.arrayContaining([sent.clientMsgID]) });

  const reloaded = ann.reload();
  await reloaded.login();
  const { messageList, isEnd } = await reloaded.call('getAdvancedHistoryMessageList', newest(chat));
  expect(isEnd).toBe(true);
  // After the reload the status comes from the database: the receipt must have been stored, not
  // just reported.
  expect(messageList.at(-1)).toMatchObject({ clientMsgID: sent.clientMsgID, isRead: true, status: 2 });
});

test('what is done on one device shows on the other one of the same person', async () => {
  const [phone, desk, ben] = (await signIn('ann', 'ann', 'ben')) as [TestDevice, TestDevice, TestDevice];
  const chat = chatOf(phone, ben);
  const first = await say(phone, { recvID: ben.userID }, 'from the phone');
  // The desk must have this text before the answer is sent, so that the two arrivals are told
  // apart.
  await desk.seen('OnRecvNewMessages', received('from the phone'));
  await say(ben, { recvID: phone.userID }, 'answer');
  await desk.seen('OnRecvNewMessages', received('answer'));

  await phone.call('markConversationMessageAsRead', chat);
  // Reading on the phone has to take the badge off the desk, where nobody opened the chat.
  await desk.seen('OnConversationChanged', ([changed]: ImConversation[]) => changed?.unreadCount === 0);
  await phone.call('pinConversation', { conversationID: chat, isPinned: true });
  await desk.seen('OnConversationChanged', ([changed]: ImConversation[]) => changed?.isPinned === true);

  // Deleted for this person: gone on both devices, still there for the other.
  server.port().remove(chat, [first.seq], phone.userID);
  // The server removed the message, so the phone too learns of it by an event.
  await Promise.all([phone, desk].map((device) => device.seen('OnMsgDeleted')));
  for (const device of [phone, desk]) {
    const { messageList } = await device.call('getAdvancedHistoryMessageList', newest(chat));
    expect(textsOf(messageList)).toEqual(['answer']);
  }
  const { messageList } = await ben.call('getAdvancedHistoryMessageList', newest(chat));
  expect(textsOf(messageList)).toEqual(['from the phone', 'answer']);

  await phone.call('clearConversationAndDeleteAllMsg', chat);
  // An empty preview is how the desk shows that the history was cleared; its messages are checked
  // right after.
  await desk.seen('OnConversationChanged', ([changed]: ImConversation[]) => changed?.latestMsg === '');
  expect((await desk.call('getAdvancedHistoryMessageList', newest(chat))).messageList).toEqual([]);

  await phone.call('deleteConversationAndDeleteAllMsg', chat);
  expect(await phone.call('getConversationListSplit', { offset: 0, count: 500 })).toEqual([]);
  // A changed setting reaches the deleted chat's row on the desk, but must not bring the chat back
  // into the list.
  await phone.call('setConversation', { conversationID: chat, ex: '{"vrelDeletedAt":1}' });
  await desk.seen('OnConversationChanged', ([changed]: ImConversation[]) => changed?.ex !== '');
  expect(await desk.call('getConversationListSplit', { offset: 0, count: 500 })).toEqual([]);

  await say(ben, { recvID: phone.userID }, 'still there?');
  // To both devices the chat is a new one again, because a message has come after the deletion.
  await Promise.all([phone, desk].map((device) => device.seen('OnNewConversation')));
});

test('a deleted chat is listed again for as long as something is typed in it', async () => {
  const [ann, ben] = (await signIn('ann', 'ben')) as [TestDevice, TestDevice];
  const chat = chatOf(ann, ben);
  // The time is given by hand, so the result can be compared with exact numbers.
  const type = (text: string, draftTextTime: number) =>
    ann.call('setConversationDraft', { conversationID: chat, draftText: text, draftTextTime });
  const listed = () => ann.call('getConversationListSplit', { offset: 0, count: 9 });
  await ann.call('deleteConversationAndDeleteAllMsg', chat);
  await type('h', 1000);
  await type('hi', 2000);
  // The second keystroke finds an empty preview and both times at 1000, resets the row and dates
  // it 2000. Were one of the two still 1000, emptying the draft would not recognise a chat that is
  // shown for its draft.
  expect(await listed()).toMatchObject([{ draftText: 'hi', latestMsgSendTime: 2000 }]);
  await type('', 3000);
  expect(await listed()).toEqual([]);
  // The app is told as well, so a list on the screen can drop the chat without reading anew.
  await ann.seen('OnConversationChanged', ([changed]: ImConversation[]) => changed?.latestMsgSendTime === 0);

  // One whose history was only cleared keeps its place.
  await say(ann, { recvID: ben.userID }, 'hello');
  await ann.call('clearConversationAndDeleteAllMsg', chat);
  // The preview is empty here too, but the chat's time is that of 'hello' and not 4000, so
  // emptying the draft does not hide it.
  await type('h', 4000);
  await type('', 5000);
  expect(await listed()).toHaveLength(1);
});

test('clearing a history spares what nobody has seen, and on the other device what was not sent', async () => {
  const [phone, desk, ben] = (await signIn('ann', 'ann', 'ben')) as [TestDevice, TestDevice, TestDevice];
  const chat = chatOf(phone, ben);
  await ben.call('addBlack', { toUserID: phone.userID });
  // The refused text stays on the desk alone: neither the server nor the phone has it.
  await expect(say(desk, { recvID: ben.userID }, 'refused')).rejects.toMatchObject({ errCode: 1302 });
  await ben.call('removeBlack', phone.userID);
  const { seq } = await say(ben, { recvID: phone.userID }, 'seen');
  await say(ben, { recvID: phone.userID }, 'unseen');
  // Both devices must know the later message before the clearing, or its survival would prove
  // nothing.
  for (const device of [phone, desk]) await device.seen('OnRecvNewMessages', received('unseen'));

  // The seq is that of 'seen', as if the person had decided before 'unseen' arrived; what lies
  // above it stays.
  await phone.call('clearConversationAndDeleteAllMsg', chat, seq);
  const textsOn = async (device: TestDevice) =>
    textsOf((await device.call('getAdvancedHistoryMessageList', newest(chat))).messageList);
  // The desk hears of the clearing through the server, hence the poll; the phone has finished its
  // own when the call returns.
  await expect.poll(() => textsOn(desk)).toEqual(['refused', 'unseen']);
  expect(await textsOn(phone)).toEqual(['unseen']);
  // The spared message still counts as unread, so clearing must not set the badge to 0.
  for (const device of [phone, desk]) expect(await conversationOf(device, chat)).toMatchObject({ unreadCount: 1 });
});

test('an edit reaches the database and the chat list of the other device', async () => {
  const [ann, ben] = (await signIn('ann', 'ben')) as [TestDevice, TestDevice];
  const chat = chatOf(ann, ben);
  const { seq } = await say(ann, { recvID: ben.userID }, 'tpyo');
  await ben.seen('OnRecvNewMessages');
  // The edit is made on the server, so Ben's device has to learn of it without having asked.
  server.port().edit(chat, seq, 'typo');
  // The arrival of the message changes the conversation too, with the old text; the condition
  // therefore waits for the corrected preview.
  await ben.seen('OnConversationChanged', ([changed]: ImConversation[]) =>
    changed ? latestOf(changed).textElem?.content === 'typo' : false,
  );
  const { messageList } = await ben.call('getAdvancedHistoryMessageList', newest(chat));
  // Text and mark are read back from the history, because a right preview does not prove that the
  // stored message was changed.
  expect(messageList.at(-1)).toMatchObject({ textElem: { content: 'typo' }, ex: '{"edited":true}' });
});

test('a refused message stays as failed in its place, can be sent again or deleted', async () => {
  const [ann, ben] = (await signIn('ann', 'ben')) as [TestDevice, TestDevice];
  const chat = chatOf(ann, ben);
  await ben.call('addBlack', { toUserID: ann.userID });
  const refused = await ann.call('createTextMessage', 'let me in');
  // Kept for sending again: the same message carries the same clientMsgID, by which the stored one
  // is found.
  const argument = { recvID: ben.userID, groupID: '', message: refused };
  await expect(ann.call('sendMessage', argument)).rejects.toMatchObject({ errCode: 1302 });
  const hint = await ann.call('createCustomMessage', { data: '{"customType":920}', extension: '', description: '' });
  await ann.call('insertSingleMessageToLocalStorage', { message: hint, recvID: ben.userID, sendID: ann.userID });
  // A message that was only inserted here becomes the preview like one that was sent.
  expect(latestOf(await conversationOf(ann, chat)).clientMsgID).toBe(hint.clientMsgID);

  // Whether this one gets through does not matter here, so a refusal is swallowed and the
  // comparison below stops before it.
  await say(ben, { recvID: ann.userID }, 'no').catch(() => {});
  await ben.call('removeBlack', ann.userID);
  await say(ben, { recvID: ann.userID }, 'now');
  await ann.seen('OnRecvNewMessages', received('now'));
  // The first entry is the message that becoming friends left behind.
  const ids = async () =>
    (await ann.call('getAdvancedHistoryMessageList', newest(chat))).messageList
      .slice(1)
      .map(({ textElem, status }) => [textElem?.content, status]);
  // The failed text (3) stays ahead of the hint inserted after it (2), also when later messages
  // have come; the hint has no textElem, hence undefined.
  expect((await ids()).slice(0, 2)).toEqual([
    ['let me in', 3],
    [undefined, 2],
  ]);

  await ann.call('deleteMessage', { conversationID: chat, clientMsgID: hint.clientMsgID });
  const resent = await ann.call('sendMessage', argument);
  // The failed message itself turns into a sent one; no second copy with another ID appears.
  expect(resent).toMatchObject({ clientMsgID: refused.clientMsgID, status: 2 });
  // Sending what is sent answers with the stored copy.
  expect(await ann.call('sendMessage', argument)).toMatchObject({ seq: resent.seq });
  // Now that the server has it, it moves from its old place to the end, behind 'now'.
  expect((await ids()).at(-1)).toEqual(['let me in', 2]);
});

test('what is too long for the connection is refused at once, and the connection stays', async () => {
  const [ann, ben] = (await signIn('ann', 'ben')) as [TestDevice, TestDevice];
  // The character takes 3 bytes in UTF-8: 700,000 of them make 2,100,000 bytes, though the
  // string's length is just 700,000.
  await expect(say(ann, { recvID: ben.userID }, '界'.repeat(700_000))).rejects.toMatchObject({ errCode: 1409 });
  // A short text passes right after, so the refusal has not cost the connection.
  expect(await say(ann, { recvID: ben.userID }, 'shorter')).toMatchObject({ status: 2 });
});

/**
 * Unless told otherwise the file contains its own name, so fetching its address later shows
 * whether it is the right file.
 */
async function createPicture(device: TestDevice, name: string, content: BlobPart = name): Promise<ImMessage> {
  const file = new File([content], name, { type: 'image/png' });
  // A blob address counts as not uploaded, so sending has to upload the file first. The size is a
  // fixed value, whatever the content.
  const picture = { uuid: name, type: 'image/png', size: 3, width: 1, height: 1, url: URL.createObjectURL(file) };
  const pictures = { sourcePicture: picture, bigPicture: picture, snapshotPicture: picture };
  return device.call('createImageMessageByFile', { ...pictures, file });
}

/**
 * Leaves out what else the chat holds, such as the message from becoming friends.
 */
const picturesOf = async (device: TestDevice, chat: string) => {
  const { messageList } = await device.call('getAdvancedHistoryMessageList', newest(chat));
  return messageList.filter(({ contentType }) => contentType === 102);
};
const addressesOf = (messages: ImMessage[]) => messages.map((message) => message.pictureElem?.sourcePicture.url ?? '');

test('pictures that a reload caught on their way go out afterwards, once and in order', async () => {
  const [ann, ben] = (await signIn('ann', 'ben')) as [TestDevice, TestDevice];
  const chat = chatOf(ann, ben);
  // The uploads cannot finish, so the reload catches the messages half way.
  ann.isOffline = true;
  for (const name of ['one', 'two', 'three']) {
    const message = await createPicture(ann, name);
    // Not awaited, since it will not finish offline; the catch keeps a late failure from counting
    // as an unhandled rejection.
    ann.call('sendMessage', { recvID: ben.userID, groupID: '', message }).catch(() => {});
  }
  // The messages are listed before they are sent, so they must be stored by the time the page goes
  // away.
  await expect.poll(() => picturesOf(ann, chat)).toHaveLength(3);

  const reloaded = ann.reload();
  devices.push(reloaded);
  await reloaded.login();
  const urls = ['one', 'two', 'three'].map((name) => expect.stringContaining(`/object/${ann.userID}/${name}.png`));
  // The full list is compared in order: a picture sent twice or overtaken by another one fails.
  await expect.poll(async () => addressesOf(await picturesOf(ben, chat))).toEqual(urls);
  expect(await picturesOf(reloaded, chat)).toMatchObject([{ status: 2 }, { status: 2 }, { status: 2 }]);
});

test('a picture that was not sent shows after a reload, and can be sent again until it is deleted', async () => {
  const [ann, ben] = (await signIn('ann', 'ben')) as [TestDevice, TestDevice];
  const chat = chatOf(ann, ben);
  // Takes the device, because the same message is sent from the page before the reload and from
  // the one after it.
  const send = (device: TestDevice, message: ImMessage) =>
    device.call('sendMessage', { recvID: ben.userID, groupID: '', message });
  ann.isOffline = true;
  for (const name of ['one', 'two']) send(ann, await createPicture(ann, name)).catch(() => {});
  await expect.poll(() => picturesOf(ann, chat)).toHaveLength(2);

  // Signing in happens 600,000 ms later by the clock. Unlike in the test above, the messages then
  // come back as failed instead of going out by themselves.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 10 * 60_000);
  const reloaded = ann.reload();
  devices.push(reloaded);
  await reloaded.login();
  // Back to the real time before anything is sent again.
  clock.mockRestore();
  const [one, two] = (await picturesOf(reloaded, chat)) as [ImMessage, ImMessage];
  expect([one.status, two.status]).toEqual([3, 3]);
  // The old page's blob address is of no use here, so the message must have got a new one that
  // leads to the same content.
  expect(await (await fetch(one.pictureElem?.sourcePicture.url ?? '')).text()).toBe('one');
  expect(await send(reloaded, one)).toMatchObject({ status: 2 });
  await reloaded.call('deleteMessage', { conversationID: chat, clientMsgID: two.clientMsgID });
  // Deleting also forgets the files, so the message object still held here has nothing left to
  // upload.
  await expect(send(reloaded, two)).rejects.toMatchObject({ errCode: 1701 });
});

test('a picture that was refused waits for its writer, also in a database that replaces its own', async () => {
  const [ann, ben] = (await signIn('ann', 'ben')) as [TestDevice, TestDevice];
  // One side ending the friendship is enough for the server to refuse the other's message.
  await ben.call('deleteFriend', ann.userID);
  const message = await createPicture(ann, 'one');
  const sending = ann.call('sendMessage', { recvID: ben.userID, groupID: '', message });
  await expect(sending).rejects.toMatchObject({ errCode: 1303 });
  // Friends again: were the picture sent by itself after signing in, it would now succeed, and the
  // status below would not be 3.
  server.port().befriend(ann.userID, ben.userID);

  const next = await ann.replaceDatabase();
  devices.push(next);
  // Set before signing in, so the insert made during it is counted.
  const insert = vi.spyOn(next.database, 'insertMessage');
  await next.login();
  // The poll ends once the database was asked to drop a message from those being sent; until then
  // the list may not be final.
  await expect.poll(() => next.databaseCalls).toContain('deleteSendingMessage');
  const [picture] = await picturesOf(next, chatOf(ann, ben));
  expect(picture?.status).toBe(3);
  expect(await (await fetch(picture?.pictureElem?.sourcePicture.url ?? '')).text()).toBe('one');
  // An open chat lists it at once, and the address of the page before leads nowhere.
  expect(insert).toHaveBeenCalledTimes(1);
  expect(JSON.stringify(insert.mock.calls)).not.toContain(message.pictureElem?.sourcePicture.url);
});

test('a large file that takes its time holds up no picture, and pictures keep their order', async () => {
  const [ann, ben] = (await signIn('ann', 'ben')) as [TestDevice, TestDevice];
  // Creating is awaited and sending is not: the calls start in a fixed order, and none waits for
  // the one before.
  const send = async (name: string, content?: BlobPart) => {
    const message = await createPicture(ann, name, content);
    ann.call('sendMessage', { recvID: ben.userID, groupID: '', message }).catch(() => {});
  };
  // The upload of this name does not end, so the pictures can arrive only by passing it.
  ann.endlessUpload = 'film';
  // 11 MiB, or 11,534,336 bytes, sent ahead of the small ones.
  await send('film', new Uint8Array(11 * 1024 * 1024));
  for (const name of ['one', 'two']) await send(name);
  const urls = ['one', 'two'].map((name) => expect.stringContaining(`/${name}.png`));
  // The film is an image message here as well, so it would show in this list if it had arrived.
  await expect.poll(async () => addressesOf(await picturesOf(ben, chatOf(ann, ben)))).toEqual(urls);
});

test('a picture that is still on its way can be forwarded', async () => {
  const [ann, ben] = (await signIn('ann', 'ben')) as [TestDevice, TestDevice];
  const original = await createPicture(ann, 'one');
  // The original is not sent and still has its local address; the forwarded copy must nevertheless
  // find the file and upload it.
  const message = await ann.call('createForwardMessage', original);
  await ann.call('sendMessage', { recvID: ben.userID, groupID: '', message });
  const url = expect.stringContaining(`/object/${ann.userID}/one.png`);
  await expect.poll(async () => addressesOf(await picturesOf(ben, chatOf(ann, ben)))).toEqual([url]);
});

test('call signals ring once, and a call that was cancelled meanwhile comes as one batch', async () => {
  const [ann, ben] = (await signIn('ann', 'ben')) as [TestDevice, TestDevice];
  // Sends one step of a call as a custom message; the customType inside the JSON text tells which.
  const signal = async (customType: number) => {
    const data = { roomID: 'room', inviterUserID: ann.userID, inviteeUserIDList: [ben.userID] };
    const text = JSON.stringify({ customType, data });
    const message = await ann.call('createCustomMessage', { data: text, extension: '', description: '' });
    await ann.call('sendMessage', { recvID: ben.userID, groupID: '', message, isOnlineOnly: false });
  };
  await signal(200);
  await ben.seen('OnRecvNewMessages');
  // No changed conversation and no unread count: a signal is handed over, but leaves the chat list
  // alone.
  expect(ben.names()).toEqual(['OnRecvNewMessages']);
  await signal(203);

  // Set before the cut, so the device cannot connect again at once.
  ben.isOffline = true;
  ben.cut();
  await ben.seen('OnConnectFailed');
  await signal(200);
  await signal(203);
  // Emptied so that what follows comes from connecting again.
  ben.events.length = 0;
  ben.isOffline = false;
  await ben.call('networkStatusChanged');
  // Missed messages come by an event of their own, both signals together, so the app can see the
  // cancelling before it starts to ring.
  const missed = await ben.seen('onRecvOfflineNewMessages');
  expect(missed.data).toHaveLength(2);
  const { messageList } = await ben.call('getAdvancedHistoryMessageList', newest(chatOf(ann, ben)));
  // None of the four signals is in the history, just the message from becoming friends.
  expect(messageList.map(({ contentType }) => contentType)).toEqual([1201]);
});

test('a group: made, written in, mentioned, left', async () => {
  const [ann, ben, cat] = (await signIn('ann', 'ben', 'cat')) as [TestDevice, TestDevice, TestDevice];
  const { groupID } = await ann.call('createGroup', {
    groupInfo: { groupName: 'Three', faceURL: '', groupType: 2, applyMemberFriend: 1 },
    memberUserIDs: [ben.userID, cat.userID],
  });
  // Ben and Cat did nothing themselves; they have to hear of the group before they can read its
  // members.
  await Promise.all([ben, cat].map((device) => device.seen('OnJoinedGroupAdded')));
  const own = await ben.call('getSpecifiedGroupMembersInfo', { groupID, userIDList: [ben.userID] });
  expect(own).toMatchObject([{ userID: ben.userID, roleLevel: 20 }]);
  const members = await ben.call('getGroupMemberList', { groupID, filter: 0, offset: 0, count: 100 });
  // The order is part of the check: the maker of the group first, then the others as they were
  // given.
  expect(members.map(({ userID }) => userID)).toEqual([ann.userID, ben.userID, cat.userID]);

  const mention = await ann.call('createTextAtMessage', {
    text: '@ben hi',
    atUserIDList: [ben.userID],
    atUsersInfo: [{ atUserID: ben.userID, groupNickname: 'ben' }],
  });
  await ann.call('sendMessage', { recvID: '', groupID, message: mention });
  // Whether the mention is for oneself depends on the reader, so it is checked on Ben's device.
  await ben.seen('OnRecvNewMessages', ([{ atTextElem }]: [ImMessage]) => atTextElem?.isAtSelf === true);
  expect(await conversationOf(ben, `sg_${groupID}`)).toMatchObject({ groupAtType: 1, showName: 'Three' });
  await ben.call('markConversationMessageAsRead', `sg_${groupID}`);
  // Reading takes away the mention as well as the badge.
  expect(await conversationOf(ben, `sg_${groupID}`)).toMatchObject({ groupAtType: 0, unreadCount: 0 });

  await cat.call('quitGroup', groupID);
  // No waiting here: the event must have come by the time the call returns.
  expect(cat.names()).toContain('OnJoinedGroupDeleted');
  expect(await cat.call('getSpecifiedGroupMembersInfo', { groupID, userIDList: [cat.userID] })).toEqual([]);
  await ben.seen('OnGroupMemberDeleted');
  expect(await ben.call('getGroupMemberList', { groupID, filter: 0, offset: 0, count: 100 })).toHaveLength(2);
  // Having left, Cat is refused by a code other than the one for people who are not friends.
  await expect(say(cat, { groupID }, 'one more thing')).rejects.toMatchObject({ errCode: 1203 });

  await ann.call('kickGroupMember', { groupID, reason: '', userIDList: [ben.userID] });
  await ben.seen('OnJoinedGroupDeleted');
  // The chat stays readable after the removal, with a message about it as the preview.
  expect(latestOf(await conversationOf(ben, `sg_${groupID}`)).contentType).toBe(1508);
});

test('friends come and go by requests', async () => {
  const [ann] = (await signIn('ann')) as [TestDevice];
  // Signed in by a call of its own, because people of the same call are made friends.
  const [dan] = (await signIn('dan')) as [TestDevice];
  await expect(say(ann, { recvID: dan.userID }, 'hi')).rejects.toMatchObject({ errCode: 1303 });
  await ann.call('addFriend', { toUserID: dan.userID, reqMsg: "it's me" });
  await dan.seen('OnFriendApplicationAdded');
  expect(await dan.call('getFriendApplicationListAsRecipient')).toMatchObject([{ reqMsg: "it's me", handleResult: 0 }]);
  await dan.call('acceptFriendApplication', { toUserID: ann.userID, handleMsg: '' });
  await ann.seen('OnFriendAdded');
  // The request and its acceptance must not add up to two reports of the same friend.
  expect(ann.names().filter((name) => name === 'OnFriendAdded')).toHaveLength(1);

  await ann.call('updateFriends', { friendUserIDs: [dan.userID], remark: 'Danny' });
  const page = { offset: 0, count: 100, filterBlack: true };
  expect(await ann.call('getFriendListPage', page)).toMatchObject([{ userID: dan.userID, remark: 'Danny' }]);
  // The remark also replaces the name shown in the chat list.
  expect(await conversationOf(ann, chatOf(ann, dan))).toMatchObject({ showName: 'Danny' });
  await ann.call('addBlack', { toUserID: dan.userID });
  // Dan is still a friend, but the page asks to leave out blocked people.
  expect(await ann.call('getFriendListPage', page)).toEqual([]);
  expect(await ann.call('getBlackList')).toMatchObject([{ userID: dan.userID }]);
  await ann.call('removeBlack', dan.userID);
  await ann.call('deleteFriend', dan.userID);
  expect(await ann.call('getFriendListPage', page)).toEqual([]);
  // Deleting is one-sided: Dan keeps Ann in his list.
  expect(await dan.call('getFriendListPage', page)).toHaveLength(1);
});

test('search finds what people wrote, not what the records hold', async () => {
  const [ann, ben] = (await signIn('ann', 'ben')) as [TestDevice, TestDevice];
  await say(ann, { recvID: ben.userID }, 'the "content" of the letter');
  await say(ann, { recvID: ben.userID }, '100% sure');
  // An empty conversationID searches in all chats.
  const find = async (device: TestDevice, keywordList: string[], conversationID = '') =>
    (
      await device.call('searchLocalMessages', {
        ...{ conversationID, keywordList, messageTypeList: [101, 106, 114] },
        ...{ searchTimePosition: 4_102_444_800, pageIndex: 1, count: 40 },
      })
    ).searchResultItems.flatMap(({ messageList }) => textsOf(messageList));
  expect(await find(ann, ['"content"'])).toEqual(['the "content" of the letter']);
  // 'content' is also the name of a field in the stored text messages; a search through the raw
  // records would find '100% sure' too.
  expect(await find(ann, ['content'])).toEqual(['the "content" of the letter']);
  // The percent sign matches anything in an SQL LIKE pattern, so it has to be taken literally to
  // find just one text.
  expect(await find(ann, ['%'])).toEqual(['100% sure']);
  // Without keywords the chat's texts come back, the newest first.
  expect(await find(ann, [], chatOf(ann, ben))).toEqual(['100% sure', 'the "content" of the letter']);

  // On a new device too, in a chat that was never opened there.
  const tablet = await createTestDevice(server, ann.userID);
  devices.push(tablet);
  await tablet.login();
  // Older messages are fetched in the background after signing in, so the search finds the text
  // only after a while.
  await expect.poll(() => find(tablet, ['letter'])).toEqual(['the "content" of the letter']);
});
