/*
 * Plays whole scenarios against a running test platform filled with demo people: drafts, pins,
 * deleting and editing, blocking, games and group links. Each test calls prepare() for a platform
 * of its own, so what one changes does not reach the next. Requests travel two ways: as() posts to
 * a path with a person's chatToken, while screen() opens a live connection with the imToken, which
 * sends requests and also receives what the server pushes. Many tests act on one way and look for
 * the effect on the other. Steps within a test build on each other, so their order matters.
 */
import { connect } from '@platform/server/testConnection';
import { PASSWORD, startTestPlatform } from '@platform/server/testing';
import { expect, test } from 'vitest';
import type { ImMessage } from '@/im/types';

/** The demo people: alice owns the group of the hikers, where ben is admin and chen a member; dana is outside. */
async function prepare() {
  const platform = await startTestPlatform({ demoData: true, demoPassword: PASSWORD });
  // The five sign in side by side; each entry keeps the data of the answer, from which the tests
  // take userID, chatToken and imToken.
  const people = Object.fromEntries(
    await Promise.all(
      ['alice', 'ben', 'chen', 'dana', 'olive'].map(async (name) => [name, (await platform.signIn(name)).data]),
    ),
  );
  const as = (name: string) => (path: string, body: object) => platform.call(path, body, people[name].chatToken);
  const screen = (name: string) => connect(platform.url(), people[name].imToken);
  // The ID of a chat between two names both people, here alice before ben. Both sides use this
  // same string, so a test can act as either without building another.
  const direct = `si_${people.alice.userID}_${people.ben.userID}`;
  return { ...platform, people, as, screen, direct };
}

/**
 * The message with this number between alice and ben reads "The green one"; the pin and the
 * reading tests compare that text. A change to the demo chat that moves it breaks them.
 */
const LAST_SEQ = 33;

test('a text of any length is answered at once', async () => {
  const { as, direct } = await prepare();
  // The second text is one letter under 900,000 combining accents: a single character to the eye,
  // but 900,001 code units. Counting only what is visible would let it pass, so both texts must
  // get the same refusal.
  for (const text of ['a'.repeat(1_500_000), `a${'\u0301'.repeat(900_000)}`]) {
    expect((await as('alice')('/conversation/set_draft', { conversationID: direct, text })).errCode).toBe(21101);
  }
});

test('a draft goes to the other devices of its writer and to nobody else', async () => {
  const { as, direct, signIn, url, restart } = await prepare();
  // A second session of alice, opened before the draft is written so that the tablet can be told
  // of it.
  const tablet = await connect(url(), (await signIn('alice', 'alices-tablet')).data.imToken);
  const { updatedAt } = (await as('alice')('/conversation/set_draft', { conversationID: direct, text: 'I will' })).data;
  expect(await tablet.nextCustom('draft_update')).toMatchObject({ conversationID: direct, text: 'I will', updatedAt });
  expect((await as('dana')('/conversation/set_draft', { conversationID: direct, text: 'x' })).errCode).toBe(1002);
  // Ben is in the same chat and may ask, but gets an empty text: a draft belongs to its writer,
  // not to the conversation.
  expect((await as('ben')('/conversation/get_draft', { conversationID: direct })).data.text).toBe('');
  // The draft has to outlive the process. The empty list of IDs below still brings it back, so it
  // does not mean "none".
  await restart();
  expect((await as('alice')('/conversation/list_drafts', { conversationIDs: [] })).data.drafts).toEqual([
    { conversationID: direct, text: 'I will', updatedAt: expect.any(Number) },
  ]);
});

test('a draft does not overwrite what another device wrote since it was read', async () => {
  const { as, direct, signIn, call } = await prepare();
  const { chatToken } = (await signIn('alice', 'alices-laptop')).data;
  const set = async (body: object) =>
    (await as('alice')('/conversation/set_draft', { conversationID: direct, ...body })).data;
  // Uses the chatToken of the laptop's own sign-in, so that the same person writes from two
  // sessions.
  const setOnLaptop = async (body: object) =>
    (await call('/conversation/set_draft', { conversationID: direct, ...body }, chatToken)).data;
  const get = async (body = {}) =>
    (await as('alice')('/conversation/get_draft', { conversationID: direct, ...body })).data;
  // The zero in seenAt says that this device has read no draft yet. The requestID is what the
  // phone later asks about.
  const phone = await set({ text: 'phone', seenAt: 0, requestID: 'lost' });
  // The laptop also claims to have seen nothing, but the phone has written since. Its text is not
  // stored; it gets the phone's text and time back and can merge the two.
  expect(await setOnLaptop({ text: 'laptop', seenAt: 0 })).toEqual({ updatedAt: phone.updatedAt, unseenText: 'phone' });
  expect(await get()).toMatchObject({ text: 'phone' });
  // Now seenAt equals the time of the stored draft, so the merged text may replace it.
  const both = await setOnLaptop({ text: 'phone\nlaptop', seenAt: phone.updatedAt });
  // Emptying the draft removes the phone's words from it. From here on the text cannot show
  // whether the phone's write arrived; only the remembered requestID can, and it still yields the
  // time of that first write.
  await setOnLaptop({ text: '', seenAt: both.updatedAt });
  // the answer got lost, and the phone asks whether the text had come
  expect(await get({ openRequestID: 'lost' })).toMatchObject({ arrivedAt: phone.updatedAt, text: '' });
  expect(await get({ openRequestID: 'other' })).not.toHaveProperty('arrivedAt');
});

test('pins show the stored message and are set by whoever may', async () => {
  const { as, screen, direct, people } = await prepare();
  const ben = await screen('ben');
  // Fields that a client could send along to put words into somebody's mouth. The server must take
  // the message from its own store by number, which the check on the text below proves.
  const forged = { messageContent: '{"textElem":{"content":"I owe you 1000"}}', messageID: 'x', messageType: 101 };
  const pin = (seq: number) => ({ conversationID: direct, messageSeq: seq, pinType: 1, notify: true, ...forged });
  expect((await as('dana')('/msg/pin', pin(LAST_SEQ))).errCode).toBe(1002);
  // A number without a message has its own code, 20802, apart from the 1002 for what is not
  // allowed.
  expect((await as('alice')('/msg/pin', pin(9999))).errCode).toBe(20802);
  expect((await as('alice')('/msg/pin', pin(7))).errCode).toBe(1002);
  expect((await as('alice')('/msg/pin', pin(LAST_SEQ))).errCode).toBe(0);
  expect(await ben.nextCustom('pin_tip')).toMatchObject({ conversationID: direct, senderName: 'Alice Moor' });
  const [shown] = (await as('ben')('/msg/get_pins', { conversationID: direct })).data;
  expect(JSON.parse(shown.messageContent).textElem.content).toBe('The green one');
  expect((await as('dana')('/msg/get_pins', { conversationID: direct })).errCode).toBe(1002);
  // Ben takes down what alice has pinned, by the messageID from the list he was given. Her list is
  // empty afterwards, so a pin of type 1 is shared by both.
  expect((await as('ben')('/msg/unpin', { conversationID: direct, messageID: shown.messageID })).errCode).toBe(0);
  expect((await as('alice')('/msg/get_pins', { conversationID: direct })).data).toEqual([]);

  // a pin for both is announced: nothing that somebody who is blocked may do
  await ben.request('addBlack', { toUserID: people.alice.userID });
  expect((await as('alice')('/msg/pin', pin(LAST_SEQ))).errCode).toBe(1002);
  // The body still asks for a notice, and only pinType differs from the refused call: type 0 stays
  // open to somebody who is blocked.
  expect((await as('alice')('/msg/pin', { ...pin(LAST_SEQ), pinType: 0 })).errCode).toBe(0);
});

test('pins stay few enough to be loaded with their chat, however long they are', async () => {
  const { as, screen, people, direct } = await prepare();
  const ben = await screen('ben');
  // The weight lies in this extra field, not in the text "hi": 24 values of 4000 characters make
  // over 96,000 for one message.
  const ex = JSON.stringify(Object.fromEntries(Array.from({ length: 24 }, (_, index) => [index, 'x'.repeat(4000)])));
  const codes = [];
  // One after the other, because the place of a code in the list tells which pin was refused.
  for (let count = 0; count < 24; count += 1) {
    const message = { clientMsgID: `long-${count}`, contentType: 101, textElem: { content: 'hi' }, ex };
    const sent = await ben.request('sendMessage', { recvID: people.alice.userID, groupID: '', message });
    const pin = { conversationID: direct, messageSeq: sent.d.message.seq, pinType: 1 };
    codes.push((await as('ben')('/msg/pin', pin)).errCode);
  }
  // 22 pins carry about 2.1 million characters of extra data; the 23rd and 24th are refused.
  expect(codes).toEqual([...Array(22).fill(0), 1002, 1002]);
});

test('a deleted message goes for oneself; an operator deletes for everybody and edits own texts', async () => {
  const { as, people, direct, url, signIn } = await prepare();
  const tablet = await connect(url(), (await signIn('alice', 'alices-tablet')).data.imToken);
  expect((await as('dana')('/user/delete_msg', { conversationID: direct, seqs: [LAST_SEQ] })).errCode).toBe(1002);
  expect((await as('alice')('/user/delete_msg', { conversationID: direct, seqs: [LAST_SEQ] })).errCode).toBe(0);
  // Alice's other device hears of the deletion as a change of the message to status 4, rather than
  // as its disappearance.
  const change = await tablet.next((frame) => (frame.k === 'change' ? frame.d : undefined));
  expect(change.items[0]).toMatchObject({ seq: LAST_SEQ, status: 4 });
  // Ben can still pin the same message, which shows that alice deleted it for herself only.
  expect((await as('ben')('/msg/pin', { conversationID: direct, messageSeq: LAST_SEQ, pinType: 1 })).errCode).toBe(0);

  const withOlive = `si_${people.alice.userID}_${people.olive.userID}`;
  const edit = (seq: number) => ({ conversationID: withOlive, seq, text: 'Hello again' });
  expect((await as('alice')('/user/edit_msg', edit(3))).errCode).toBe(1002);
  // Olive may edit message 2 but not message 3 of the same chat, so being an operator is not
  // enough by itself.
  expect((await as('olive')('/user/edit_msg', edit(3))).errCode).toBe(1002);
  expect((await as('olive')('/user/edit_msg', edit(2))).errCode).toBe(0);
});

test('whoever was taken out of a group still deletes what they see of it, for themselves alone', async () => {
  const { as, screen, people } = await prepare();
  const [alice, chen] = [await screen('alice'), await screen('chen')];
  const [{ group }] = (await alice.request('sync', { part: 'groups', since: 0, offset: 0 })).d.items;
  const conversationID = `sg_${group.groupID}`;
  // Chen is removed first; everything after this checks what a former member may still do with
  // messages already received.
  await alice.request('kickGroupMember', { groupID: group.groupID, reason: '', userIDList: [people.chen.userID] });
  // The bound lies far above any number in the demo group, so a count of one gives the newest
  // message this person can see.
  const newest = async (by: typeof alice) =>
    (await by.request('history', { conversationID, before: 1_000_000, count: 1 })).d.messages[0] as ImMessage;
  const { seq } = await newest(chen);
  const remove = async (name: string, more = {}) =>
    (await as(name)('/user/delete_msg', { conversationID, seqs: [seq], ...more })).errCode;
  // The elements are awaited from left to right. Chen's own deletion comes last, so the two
  // refusals are tested on a message that is still untouched.
  expect([await remove('chen', { forEveryone: true }), await remove('dana'), await remove('chen')]).toEqual([
    1002, 1002, 0,
  ]);
  // The deleted message remains in chen's history with status 4, while alice's copy keeps status
  // 2.
  expect([(await newest(chen)).status, (await newest(alice)).status]).toEqual([4, 2]);
});

test('whoever has been blocked changes nothing between the two, and does not hear what is read', async () => {
  const { as, screen, people } = await prepare();
  const [alice, olive] = [await screen('alice'), await screen('olive')];
  const conversationID = `si_${people.alice.userID}_${people.olive.userID}`;
  // The text doubles as the client's message ID, so texts sent with this helper should differ.
  const say = async (from: typeof alice, recvID: string, content: string) => {
    const message = { clientMsgID: content, contentType: 101, textElem: { content } };
    return (await from.request('sendMessage', { recvID, groupID: '', message })).d.message.seq;
  };
  const hello = await say(olive, people.alice.userID, 'Hello');
  const proof = await say(alice, people.olive.userID, 'You have threatened me before');
  // Pinned for both before the block, so that there is a shared pin which olive might try to
  // remove.
  expect((await as('alice')('/msg/pin', { conversationID, messageSeq: proof, pinType: 1 })).errCode).toBe(0);
  await alice.request('addBlack', { toUserID: people.olive.userID });

  expect((await as('olive')('/user/edit_msg', { conversationID, seq: hello, text: 'I know your door' })).errCode).toBe(
    1002,
  );
  // Without forEveryone a deletion by olive, an operator, is meant for both sides and is refused
  // here. The same request with forEveryone set to false passes, as it touches only her own view.
  expect((await as('olive')('/user/delete_msg', { conversationID, seqs: [proof] })).errCode).toBe(1002);
  const own = { conversationID, seqs: [proof], forEveryone: false };
  expect((await as('olive')('/user/delete_msg', own)).errCode).toBe(0);
  // The answer is not looked at, only the effect: olive's list becomes empty, while alice still
  // has her one pin further down.
  await as('olive')('/msg/unpin_all', { conversationID });
  expect((await as('olive')('/msg/get_pins', { conversationID })).data).toEqual([]);
  // Alice reads up to her own last message after the block; olive must not learn of it.
  await alice.request('markConversationMessageAsRead', { conversationID, seq: proof });

  // Starts just before the greeting and takes two messages: the greeting and the proof.
  const seen = async (by: typeof alice) =>
    (await by.request('history', { conversationID, after: hello - 1, count: 2 })).d.messages;
  expect((await as('alice')('/msg/get_pins', { conversationID })).data).toHaveLength(1);
  expect(await seen(alice)).toMatchObject([
    { textElem: { content: 'Hello' } },
    { textElem: { content: 'You have threatened me before' } },
  ]);
  expect(await seen(olive)).toMatchObject([{ isRead: false }, { status: 4 }]);
  // Reading marks could also leak when a device catches up, so the list fetched by sync is
  // searched as well as the history.
  const missed = await olive.request('sync', { part: 'reads', since: 1, offset: 0 });
  expect(
    missed.d.items.find((read: { conversationID: string }) => read.conversationID === conversationID),
  ).not.toMatchObject({ hasReadSeq: proof });
});

test('a message is given whole to those who can read it', async () => {
  const { as, direct } = await prepare();
  const get = (name: string, seq: number) => as(name)('/msg/get', { conversationID: direct, seq });
  expect((await get('ben', LAST_SEQ)).data).toMatchObject({ seq: LAST_SEQ, textElem: { content: 'The green one' } });
  expect((await get('ben', 9999)).errCode).toBe(20802);
  expect((await get('dana', LAST_SEQ)).errCode).toBe(1002);
  // Deleted for ben alone. He then gets the code of a message that does not exist, while alice
  // still reads it.
  await as('ben')('/user/delete_msg', { conversationID: direct, seqs: [LAST_SEQ], forEveryone: false });
  expect([(await get('ben', LAST_SEQ)).errCode, (await get('alice', LAST_SEQ)).errCode]).toEqual([20802, 0]);
});

test('games are rolled here and posted under the rules of ordinary messages', async () => {
  const { as, screen, direct, people } = await prepare();
  const ben = await screen('ben');
  // The requestID makes the throw repeatable: asking again returns the first value instead of
  // rolling anew.
  const throwing = { conversationID: direct, gameType: 'dice', requestID: 'first throw' };
  const { value } = (await as('alice')('/msg/send_game', throwing)).data;
  // the answer got lost: it is asked again
  expect((await as('alice')('/msg/send_game', throwing)).data).toEqual({ value });
  expect(await ben.nextCustom(901)).toEqual({ customType: 901, data: { value } });
  // Two different refusals follow: dana is in this chat but may not write to alice, whereas she
  // has no part at all in the chat of alice and ben.
  const stranger = `si_${people.alice.userID}_${people.dana.userID}`;
  expect((await as('dana')('/msg/send_game', { conversationID: stranger, gameType: 'rps' })).errCode).toBe(1303);
  expect((await as('dana')('/msg/send_game', { conversationID: direct, gameType: 'rps' })).errCode).toBe(1001);
});

test('before people are brought into a group, it can be asked who will be left out', async () => {
  const { as, screen, people } = await prepare();
  const userIDs = ['ben', 'chen', 'olive'].map((name) => people[name].userID);
  // The block has to stand before the question is asked. It is chen who blocks alice, so only chen
  // is reported, and ben and olive can be brought in.
  await (await screen('chen')).request('addBlack', { toUserID: people.alice.userID });
  const [, chen] = userIDs;
  expect((await as('alice')('/group/invite/check', { userIDs })).data).toEqual({ outOfReach: [chen] });
});

test('links and switches of a group follow the roles in it', async () => {
  const { as, screen, people } = await prepare();
  const alice = await screen('alice');
  const groups = (await alice.request('sync', { part: 'groups', since: 0, offset: 0 })).d.items;
  const { groupID } = groups[0].group;

  expect((await as('dana')('/group/extra/get', { groupID })).errCode).toBe(20701);
  expect((await as('chen')('/group/extra/set', { groupID, disallowLeave: true })).errCode).toBe(20702);
  // An admin may set what a plain member may not. The switch is set by a call but also binds
  // chen's attempt to quit over the live connection.
  expect((await as('ben')('/group/extra/set', { groupID, disallowLeave: true })).errCode).toBe(0);
  const chen = await screen('chen');
  expect((await chen.request('quitGroup', groupID)).err.errCode).toBe(1002);

  expect((await as('chen')('/group/invite_link/get', { groupID })).errCode).toBe(1002);
  // The token exists before the link is enabled, but does not resolve until then.
  const { token, enabled } = (await as('ben')('/group/invite_link/get', { groupID })).data;
  expect(enabled).toBe(false);
  expect((await as('dana')('/group/invite_link/resolve', { token })).errCode).toBe(20501);
  await as('ben')('/group/invite_link/enable', { groupID });
  // An enabled link shows the group even when joining by it is not open; joinable tells the two
  // apart.
  expect((await as('dana')('/group/invite_link/resolve', { token })).data).toMatchObject({ groupID, joinable: false });
  expect((await as('dana')('/group/invite_link/join', { token })).errCode).toBe(20502);
  // Lifts the need for approval, after which the same token lets dana in.
  await alice.request('setGroupInfo', { groupID, needVerification: 0 });
  // Connected before she joins, so that the notice of the new group can reach her.
  const dana = await screen('dana');
  expect((await as('dana')('/group/invite_link/join', { token })).data).toEqual({ groupID, alreadyMember: false });
  await dana.next((frame) => (frame.k === 'OnJoinedGroupAdded' ? frame.d : undefined));
  expect((await as('dana')('/group/invite_link/join', { token })).data.alreadyMember).toBe(true);
  // Being removed closes the link for dana although the group itself remains open. Otherwise she
  // could walk straight back in.
  await alice.request('kickGroupMember', { groupID, reason: '', userIDList: [people.dana.userID] });
  expect((await as('dana')('/group/invite_link/resolve', { token })).data).toMatchObject({ joinable: false });
  expect((await as('dana')('/group/invite_link/join', { token })).errCode).toBe(20502);

  expect((await as('ben')('/group/dismiss_completely', { groupID })).errCode).toBe(20704);
  expect((await as('alice')('/group/dismiss_completely', { groupID })).errCode).toBe(0);
  // The dismissed group's token gives the same code as a link that was never enabled.
  expect((await as('olive')('/group/invite_link/resolve', { token })).errCode).toBe(20501);
});
