/*
 * Runs the AI features end to end against a started test platform: requests go over HTTP, chat
 * messages over a live connection, and some states are set straight in the SQLite file. `prepare`
 * signs in the demo people and returns helpers bound to their tokens, which nearly all tests build
 * on. Since answers are sent in the background, tests wait for a message to arrive or poll. To
 * show that something was not sent, they wait for a later answer to somebody else and then look at
 * the log.
 */
import { join } from 'node:path';
import { newMessageID } from '@platform/messageID';
import { openDatabase } from '@platform/server/database';
import { connect } from '@platform/server/testConnection';
import { PASSWORD, startTestPlatform } from '@platform/server/testing';
import { expect, test, vi } from 'vitest';
import type { AiActivityItem } from '@/api/aiOpsApi';
import { pairConversationID } from '@/im/conversationIds';
import { languageOf } from './voiceKnowledge';

/**
 * Short delays and no quiet hours, so that answers come quickly at whatever time the tests run.
 * The last test sets quiet hours of its own.
 */
const QUICK = { aiPaceMs: 1, aiQuietHours: null };

/** The demo people: olive is the operator; alice, ben and dana are friends of hers. */
async function prepare() {
  const platform = await startTestPlatform({ demoData: true, demoPassword: PASSWORD, ...QUICK });
  const names = ['olive', 'alice', 'ben', 'dana'] as const;
  type Name = (typeof names)[number];
  // Keeps each sign-in result under its name. `chatToken` is for the endpoints and `imToken` for
  // the live connection.
  const people = Object.fromEntries(
    await Promise.all(names.map(async (name) => [name, (await platform.signIn(name)).data])),
  );
  const idOf = (name: Name): string => people[name].userID;
  const as =
    (name: Name) =>
    (path: string, body: object = {}) =>
      platform.call(path, body, people[name].chatToken);
  // Returns the connection while it is still open, so the caller can wait on it for the answer.
  // Because it is opened before the message goes out, the answer can't arrive too early to be
  // seen.
  const write = async (name: Name, recvID: string, content: string) => {
    const screen = await connect(platform.url(), people[name].imToken);
    const message = { clientMsgID: newMessageID(Date.now()), contentType: 101, textElem: { content }, ex: '' };
    await screen.request('sendMessage', { recvID, groupID: '', message });
    return screen;
  };
  // A second connection to the file that the running server uses. It lets a test set or read what
  // it has no endpoint for here, such as a withdrawn right or waiting errands.
  const database = () => openDatabase(join(platform.dataDir, 'platform.sqlite'));
  const log = async (name: Name, query: object = {}): Promise<AiActivityItem[]> =>
    (await as(name)('/manager/ai/activity/list', query)).data.items;
  return { ...platform, people, as, idOf, write, database, log };
}

/**
 * Waits for a message of one sender and gives its text. Other frames yield undefined, for instance
 * the writer's own message.
 */
const heardFrom = (screen: Awaited<ReturnType<typeof connect>>, senderID: string) =>
  screen.next((frame): string | undefined => {
    const message = frame.k === 'message' ? frame.d.message : undefined;
    return message?.sendID === senderID ? message.textElem?.content : undefined;
  });

test('nothing of it is there for others, nor for an operator whose right was withdrawn', async () => {
  const { as, idOf, database } = await prepare();
  // The overview is left out, because it also answers admins without the right. It is added for
  // the first loop alone.
  const calls: [string, object][] = [
    ['/manager/ai/activity/list', {}],
    ['/manager/ai/pause', { paused: true }],
    ['/manager/zombie/list', {}],
    ['/manager/zombie/create_all', { count: 1 }],
    ['/manager/ai_config/get', {}],
    ['/manager/reply_persona/templates', { lang: 'en' }],
    ['/manager/search_users', { keyword: '', pageNumber: 1, showNumber: 100 }],
  ];
  for (const [path, body] of [...calls, ['/manager/ai/overview', {}] as const]) {
    // Alice is no admin, so even the overview refuses her.
    expect((await as('alice')(path, body)).errCode, path).toBe(1002);
    // These calls have real effects: olive's AI is paused and one account is created.
    expect((await as('olive')(path, body)).errCode, path).toBe(0);
  }
  // Olive keeps her session and her role. The refusals that follow come from the right being read
  // anew on each request.
  database().run('update users set aiOperator = 0 where userID = ?', idOf('olive'));
  for (const [path, body] of calls) expect((await as('olive')(path, body)).errCode, path).toBe(1002);
  expect((await as('olive')('/manager/ai/overview')).data.isOperator).toBe(false);
});

test('AI accounts belong to their operator, and leave with all that they said', async () => {
  const { as, write, log } = await prepare();
  const olive = as('olive');
  const before = (await olive('/manager/zombie/list')).data;
  // the second and third as a browser or an app sends them whose connection broke
  const create = () => olive('/manager/zombie/create_all', { count: 2, requestID: 'two more' });
  // Two calls at once and one after them, all with the same `requestID`. Each reports a total of
  // 2.
  for (const { data } of [...(await Promise.all([create(), create()])), await create()]) {
    expect(data).toMatchObject({ total: 2 });
  }
  const { accounts, permission } = (await olive('/manager/zombie/list')).data;
  // Three calls have added 2 accounts and not 6, and the quota went down by 2 as well.
  expect(accounts).toHaveLength(before.accounts.length + 2);
  expect(permission.remaining).toBe(before.permission.remaining - 2);
  const [first, second] = accounts;
  const update = (changes: object) => olive('/manager/zombie/update', { userID: first.userID, ...changes });
  // A nickname that another account already has is refused.
  expect((await update({ nickname: second.nickname })).errCode).toBe(1001);
  expect((await update({ age: 17 })).errCode).toBe(1001);
  // The schema takes any string of up to 1000 units as `faceURL`, so this refusal comes from
  // `updateAiAccount`.
  expect((await update({ faceURL: 'https://elsewhere.example/face.png' })).errCode).toBe(1001);
  expect((await update({ nickname: 'Robin', age: 30 })).errCode).toBe(0);

  const screen = await write('olive', first.userID, 'Are you there?');
  // The account has to say something first, or there would be no message for the retirement to
  // take back.
  expect(await heardFrom(screen, first.userID)).toBeTruthy();
  expect((await olive('/manager/zombie/retire', { userID: first.userID })).errCode).toBe(0);
  // Retiring twice is no error, so a client may repeat the call.
  expect((await olive('/manager/zombie/retire', { userID: first.userID })).errCode).toBe(0);
  expect((await olive('/manager/zombie/list')).data.accounts).toHaveLength(accounts.length - 1);
  // The log outlives the account: it can still be filtered by its ID and shows the name it had
  // last.
  expect((await log('olive', { aiUserID: first.userID }))[0]).toMatchObject({
    aiUser: { nickname: 'Robin' },
    deletedAt: expect.any(Number),
  });
  // `any(Number)` also matches 0, the column's default for an activity that was not deleted, hence
  // this second check.
  expect((await log('olive', { aiUserID: first.userID }))[0]?.deletedAt).toBeGreaterThan(0);
});

test('a friend gets one answer in the operator’s name, two operators never answer each other’s AI', async () => {
  const { as, idOf, write, database, log } = await prepare();
  const config = { enabled: true, proactiveEnabled: false, mode: 'exclude', userList: [], character: 'cool' };
  // Alice needs both: the role to get past `admin`, and the flag to count as an AI operator.
  database().run("update users set role = 'admin', aiOperator = 1 where userID = ?", idOf('alice'));
  // Mode exclude with an empty list leaves nobody out, so both operators' AI would answer anyone.
  for (const name of ['olive', 'alice'] as const) await as(name)('/manager/ai_config/save', config);

  const alice = await write('alice', idOf('olive'), 'Hello Olive');
  await heardFrom(alice, idOf('olive'));
  // the answer of a third person shows that the time for another answer has passed
  const dana = await write('dana', idOf('olive'), 'Good morning');
  await heardFrom(dana, idOf('olive'));
  expect((await log('olive')).filter(({ target }) => target.id === idOf('alice'))).toHaveLength(1);
  // Olive's answer reached alice, whose own AI is on too. Without a rule against it, the two would
  // go on answering each other.
  expect((await log('alice')).filter(({ kind }) => kind === 'private_reply')).toHaveLength(0);
  // read is what was answered, and nothing after it
  const unanswered = database().get(
    `select 1 from im_user_conversations u join im_conversations c using (conversationID)
     where u.userID = ? and conversationID = ? and u.hasReadSeq <> c.maxSeq - 1`,
    idOf('olive'),
    pairConversationID(idOf('olive'), idOf('dana')),
  );
  // The last message is the answer, so the read position must be one before it. With dana's
  // message at seq 8 and the answer at 9, `hasReadSeq` has to be 8; any other value would return a
  // row.
  expect(unanswered).toBeUndefined();

  expect((await as('olive')('/manager/ai_config/save', { userList: ['nobody'] })).data).toEqual({
    invalidUserIDs: ['nobody'],
  });
  // one device takes ben out, another one adds alice to the list that it had read before
  const save = (people: object) => as('olive')('/manager/ai_config/save', { mode: 'exclude', ...people });
  // Without `userListBefore` nothing is merged, and the stored list becomes ben and dana.
  await save({ userList: [idOf('ben'), idOf('dana')] });
  await save({ userList: [idOf('dana')], userListBefore: [idOf('ben'), idOf('dana')] });
  // This device still believes that ben is on the list. He was there before and after, so he
  // counts as unchanged and not as added, and his removal by the other device stands.
  await save({ userList: [idOf('ben'), idOf('dana'), idOf('alice')], userListBefore: [idOf('ben'), idOf('dana')] });
  expect((await as('olive')('/manager/ai_config/get')).data.userList).toEqual([idOf('dana'), idOf('alice')]);
  // The mode changes, so the list is replaced and not merged. From now on dana alone is answered.
  await as('olive')('/manager/ai_config/save', { mode: 'include', userList: [idOf('dana')] });
  // Ben writes first and nobody waits for him. Once dana's later message is answered, his would
  // have been too.
  await write('ben', idOf('olive'), 'And me?');
  await heardFrom(await write('dana', idOf('olive'), 'Still there?'), idOf('olive'));
  expect((await log('olive')).some(({ target }) => target.id === idOf('ben'))).toBe(false);

  const [latest] = await log('olive');
  await as('olive')('/manager/ai/activity/delete', { id: latest?.id });
  // A deleted activity stays in the log and is marked with the time.
  expect((await log('olive'))[0]).toMatchObject({ id: latest?.id, deletedAt: expect.any(Number) });
});

test('the AI leaves alone whom its operator has blocked or answered by a game, and nothing is taken back over a block', async () => {
  const { as, idOf, write, database, log, url, people } = await prepare();
  const [olive, alice, ben] = [idOf('olive'), idOf('alice'), idOf('ben')];
  const config = { proactiveEnabled: false, mode: 'exclude', userList: [] };
  // The AI is off during the preparations, so that alice's and ben's messages are still unanswered
  // when olive blocks the one and plays a game with the other.
  await as('olive')('/manager/ai_config/save', { ...config, enabled: false });
  for (const name of ['alice', 'ben'] as const) await write(name, olive, 'Are you there?');
  const screen = await connect(url(), people.olive.imToken);
  await screen.request('addBlack', { toUserID: alice });
  const game = { conversationID: pairConversationID(olive, ben), gameType: 'dice', requestID: 'answer' };
  expect((await as('olive')('/msg/send_game', game)).errCode).toBe(0);

  await as('olive')('/manager/ai_config/save', { ...config, enabled: true });
  const db = database();
  // answers that were waiting since before
  for (const person of [alice, ben]) {
    // Puts errands in by hand that are long overdue, each pointing at the person's latest message.
    // They skip the checks made when an errand is planned, so what is tested is the check at the
    // time it is due.
    db.run(
      `insert into aiErrands (userID, kind, speakerID, targetID, seq, dueAt)
       select ?1, 'answer', ?1, ?2, max(seq), 1 from im_messages where conversationID = ?3 and sendID = ?2`,
      olive,
      person,
      pairConversationID(olive, person),
    );
  }
  // Counts only answers from here on.
  const since = Date.now();
  const dana = await write('dana', olive, 'Good morning');
  await heardFrom(dana, olive);
  const said = (await log('olive', { kinds: ['private_reply'] })).filter(({ createdAt }) => createdAt >= since);
  expect(said.map(({ target }) => target.id)).toEqual([idOf('dana')]);

  await dana.request('addBlack', { toUserID: olive });
  // Deleting a reply would take back the message in the chat. Now that dana has blocked olive,
  // this is refused.
  expect((await as('olive')('/manager/ai/activity/delete', { id: said[0]?.id })).errCode).toBe(1002);
});

test('the accounts in a boosted group talk about its topic until all AI is paused', async () => {
  const { as, idOf, write, database, log } = await prepare();
  const olive = as('olive');
  const groups = async () => (await olive('/manager/ai/overview')).data.groups;
  const [group] = await groups();
  const { groupID } = group;
  expect((await as('alice')('/manager/group/pump_switch', { groupID, isPumping: true })).errCode).toBe(1002);
  // Switched off first, so that limits, language and topic are in place before the pump starts.
  await olive('/manager/group/pump_switch', { groupID, isPumping: false });
  const set = (changes: object) => olive('/manager/group/pump_config/set', { groupID, ...changes });
  // 7 is just above the highest number allowed, and 6 below is accepted.
  expect((await set({ maxDailyTriggers: 7 })).errCode).toBe(1001);
  // The window lasts all day, so the test does not depend on the hour at which it runs.
  expect((await set({ activeWindowPreset: 'allday', maxDailyTriggers: 6, language: 'en' })).data).toMatchObject({
    maxDailyTriggers: 6,
  });
  await olive('/manager/group/pump_topic', { groupID, pumpTopic: 'pickled radish' });
  const since = Date.now();
  await olive('/manager/group/pump_switch', { groupID, isPumping: true });
  const said = async () => (await log('olive', { groupID })).filter(({ createdAt }) => createdAt >= since);
  // The log has the newest entry first, so `at(-1)` is the first thing said since the start. That
  // opening message must name the topic.
  await vi.waitFor(async () => expect((await said()).at(-1)?.text).toContain('pickled radish'), 10_000);
  // A round counts once, however many messages are said in it.
  expect((await groups())[0]).toMatchObject({ pump: 'on', roundsToday: group.roundsToday + 1 });

  await olive('/manager/ai_config/save', { enabled: true, proactiveEnabled: false });
  expect((await olive('/manager/ai/pause', { paused: true })).data.paused.state).toBe('operator');
  // Pausing also clears what was already planned, so nothing is left over to be said later.
  expect(database().all('select 1 from aiErrands')).toEqual([]);
  await write('alice', idOf('olive'), 'Said while all was paused');
  await olive('/manager/ai/pause', { paused: false });
  await heardFrom(await write('alice', idOf('olive'), 'Said afterwards'), idOf('olive'));
  const answers = await log('olive', { kinds: ['private_reply'] });
  // Alice wrote twice but has one answer: what arrived during the pause is not made up for
  // afterwards.
  expect(answers.filter(({ target }) => target.id === idOf('alice'))).toHaveLength(1);
});

test('comments are in the language of the post', async () => {
  const { as, log } = await prepare();
  // Adds accounts so that there are enough to write the three comments expected below.
  await as('olive')('/manager/zombie/create_all', { count: 4, requestID: newMessageID(Date.now()) });
  const post = { content: '우리 고양이가 아파요', requestID: 'ill', aiComment: true };
  expect((await as('olive')('/moment/publish', post)).errCode).toBe(0);
  const newest = async () => (await log('olive', { kinds: ['moment_comment'] })).slice(0, 3);
  // Comments come one by one, so the newest three are polled until there are three and all are
  // Korean.
  await expect.poll(async () => (await newest()).map(({ text }) => languageOf(text ?? ''))).toEqual(['ko', 'ko', 'ko']);
});

test('nobody speaks in the name of an operator who is suspended', async () => {
  const { as, idOf, write, database, ops } = await prepare();
  await as('olive')('/manager/ai_config/save', {
    enabled: true,
    proactiveEnabled: false,
    mode: 'exclude',
    userList: [],
  });
  const planned = () => database().all('select 1 from aiErrands where targetID = ?', idOf('alice'));
  await ops('suspend', 'olive');
  await write('alice', idOf('olive'), 'Is that you?');
  // No errand is even planned for a suspended operator, so there is nothing that the restoring
  // below could set free.
  expect(planned()).toEqual([]);
  await ops('restore', 'olive');
  await heardFrom(await write('alice', idOf('olive'), 'And now?'), idOf('olive'));
});

test('what came due while the server was down waits for the morning, and a talk of groups is over', async () => {
  const minute = new Date().getHours() * 60 + new Date().getMinutes();
  // A window from one hour ago to one hour ahead, so that now is within it. Adding 1380 stands for
  // subtracting 60 without going below zero: at 00:30 the minute is 30, start is 1410 (23:30) and
  // end is 90 (01:30).
  const aiQuietHours = { start: (minute + 1380) % 1440, end: (minute + 60) % 1440 };
  const { dataDir } = await startTestPlatform({ aiQuietHours });
  const db = openDatabase(join(dataDir, 'platform.sqlite'));
  for (const kind of ['answer', 'reaction', 'comment']) {
    // A due time of 1 lies decades back, as if the errand had come due long before the server
    // could act.
    db.run("insert into aiErrands (userID, kind, speakerID, targetID, dueAt) values ('', ?, '', '', 1)", kind);
  }
  const waiting = () => db.all<{ kind: string }>('select kind from aiErrands where dueAt > ?', Date.now());
  // The answer and the comment were given a new time in the future.
  await expect.poll(waiting).toEqual([{ kind: 'answer' }, { kind: 'comment' }]);
  // The reaction was dropped and not moved, so two of the three rows remain.
  expect(db.all('select 1 from aiErrands')).toHaveLength(2);
});
