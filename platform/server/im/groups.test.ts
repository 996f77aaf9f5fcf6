import type { ImRequests, RequestName } from '@platform/wire';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { ImError } from './imError';
import { startTestServer, type TestDevice } from './testServer';

let server: Awaited<ReturnType<typeof startTestServer>>;
let groupID: string;

beforeEach(async () => {
  server = await startTestServer();
  for (const friend of ['ben', 'chen']) server.port.befriend('alice', friend);
  const members = { memberUserIDs: ['ben', 'chen'] };
  groupID = server.port.request('alice', 'createGroup', { groupInfo: { groupName: 'Walks' }, ...members }).groupID;
  server.port.setRole(groupID, 'ben', 60);
});
afterEach(() => server.stop());

function codeOf<M extends RequestName>(userID: string, name: M, argument: ImRequests[M]['p']): number {
  try {
    server.port.request(userID, name, argument);
    return 0;
  } catch (error) {
    if (error instanceof ImError) return error.errCode;
    throw error;
  }
}

/** Names of the events, notices by their number. */
async function storyOf(device: TestDevice): Promise<(string | number)[]> {
  await device.ask('setAppBackgroundStatus', false);
  return device.events().map((event) => (event.k === 'message' ? event.d.message.contentType : event.k));
}

test('rights follow the role', () => {
  const choice = (...userIDList: string[]) => ({ groupID, reason: '', userIDList });
  expect([
    codeOf('chen', 'setGroupInfo', { groupID, groupName: 'Mine' }),
    codeOf('chen', 'changeGroupMute', { groupID, isMute: true }),
    codeOf('chen', 'kickGroupMember', choice('ben')),
    codeOf('ben', 'kickGroupMember', choice('chen', 'alice')),
    codeOf('ben', 'dismissGroup', groupID),
    codeOf('ben', 'transferGroupOwner', { groupID, newOwnerUserID: 'ben' }),
    codeOf('chen', 'setGroupMemberInfo', { groupID, userID: 'ben', nickname: 'x' }),
    codeOf('alice', 'quitGroup', groupID),
    codeOf('dora', 'inviteUserToGroup', choice('dora')),
    codeOf('dora', 'history', { conversationID: `sg_${groupID}`, before: 9, count: 9 }),
  ]).toEqual([1002, 1002, 1002, 1002, 1002, 1002, 1002, 1002, 1203, 1002]);
  expect(server.port.membersOf(groupID).sort()).toEqual(['alice', 'ben', 'chen']);
  expect(codeOf('ben', 'setGroupInfo', { groupID, groupName: 'Hikes', needVerification: 0 })).toBe(0);
  expect(server.port.group(groupID)?.groupName).toBe('Hikes');
  server.port.request('alice', 'changeGroupMemberMute', { groupID, userID: 'ben', mutedSeconds: 60 });
  expect(codeOf('ben', 'setGroupInfo', { groupID, notification: 'Alice is a thief' })).toBe(1402);
});

test('nobody is brought into a group by a stranger, or by somebody he has blocked', () => {
  const { port } = server;
  const invite = (...userIDList: string[]) => codeOf('ben', 'inviteUserToGroup', { groupID, reason: '', userIDList });
  expect(invite('dora')).toBe(1303);
  port.befriend('ben', 'dora');
  port.request('dora', 'addBlack', { toUserID: 'ben' });
  expect(invite('dora')).toBe(1302);
  port.putUser({ userID: 'eve', nickname: 'eve', faceURL: '' });
  port.befriend('ben', 'eve');
  expect(invite('dora', 'eve')).toBe(0);
  expect(port.membersOf(groupID).sort()).toEqual(['alice', 'ben', 'chen', 'eve']);
});

test('no member goes by the name of another', () => {
  const goBy = (userID: string, nickname: string) =>
    codeOf(userID, 'setGroupMemberInfo', { groupID, userID, nickname });
  expect([goBy('ben', 'Аlice'), goBy('ben', 'Chief'), goBy('chen', 'CHIEF ✅'), goBy('chen', '🐦')]).toEqual([
    1003, 0, 1003, 0,
  ]);
  expect([goBy('alice', '🐢'), goBy('ben', ''), goBy('chen', 'Chief')]).toEqual([0, 0, 0]);
});

test('an invitation that waits for a manager is over when one of the two blocks the other', () => {
  const { port } = server;
  port.request('alice', 'setGroupInfo', { groupID, needVerification: 1 });
  port.befriend('chen', 'dora');
  port.request('chen', 'inviteUserToGroup', { groupID, reason: 'Lunch', userIDList: ['dora'] });
  port.request('dora', 'addBlack', { toUserID: 'chen' });
  expect(codeOf('ben', 'acceptGroupApplication', { groupID, fromUserID: 'dora', handleMsg: '' })).toBe(1206);
  expect(port.roleOf(groupID, 'dora')).toBe(0);
});

test('whoever was removed reads nothing more and comes back with the consent of a manager', () => {
  const { port } = server;
  port.request('alice', 'setGroupInfo', { groupID, notification: 'The key is under the mat' });
  const announced = (userID: string) => port.request(userID, 'getSpecifiedGroupsInfo', [groupID])[0]?.notification;
  expect([announced('chen'), announced('dora')]).toEqual(['The key is under the mat', '']);
  port.request('ben', 'kickGroupMember', { groupID, reason: '', userIDList: ['chen'] });
  expect(announced('chen')).toBe('');
  port.request('chen', 'joinGroup', { groupID, reqMsg: '', joinSource: 3 });
  expect([port.roleOf(groupID, 'chen'), port.wasRemoved(groupID, 'chen')]).toEqual([0, true]);
  port.request('ben', 'acceptGroupApplication', { groupID, fromUserID: 'chen', handleMsg: '' });
  expect([port.roleOf(groupID, 'chen'), port.wasRemoved(groupID, 'chen')]).toEqual([20, false]);

  // one who leaves by himself comes back as he went, and reads from there on
  port.request('chen', 'quitGroup', groupID);
  port.request('chen', 'joinGroup', { groupID, reqMsg: '', joinSource: 3 });
  port.request('alice', 'transferGroupOwner', { groupID, newOwnerUserID: 'chen' });
  expect(port.message('chen', `sg_${groupID}`, 2)).toBeNull();
  expect(port.message('ben', `sg_${groupID}`, 2)?.contentType).toBe(1519);
});

test('a request to join waits for a manager', async () => {
  server.port.request('alice', 'setGroupInfo', { groupID, needVerification: 1 });
  const [ben, dora] = await Promise.all([server.connect('ben'), server.connect('dora')]);
  ben.events();
  dora.events();
  await dora.ask('joinGroup', { groupID, reqMsg: 'me too', joinSource: 3 });
  expect(server.port.roleOf(groupID, 'dora')).toBe(0);
  expect(await storyOf(ben)).toEqual(['OnGroupApplicationAdded']);
  const { items } = await ben.ask('sync', { part: 'adminRequests', since: 0, offset: 0 });
  expect(items).toMatchObject([{ userID: 'dora', handleResult: 0, reqMsg: 'me too' }]);

  const answer = { groupID, fromUserID: 'dora', handleMsg: '' };
  expect(codeOf('chen', 'acceptGroupApplication', answer)).toBe(1002);
  expect(codeOf('ben', 'acceptGroupApplication', answer)).toBe(0);
  expect(codeOf('alice', 'refuseGroupApplication', answer)).toBe(1206);
  expect(await storyOf(dora)).toEqual([
    'OnGroupApplicationAdded',
    'OnGroupApplicationAccepted',
    'OnGroupMemberAdded',
    'OnJoinedGroupAdded',
    1510,
  ]);
  const { messages } = await dora.ask('history', { conversationID: `sg_${groupID}`, before: 99, count: 99 });
  expect(messages.map(({ contentType }) => contentType)).toEqual([1510]);
});

test('requests to a group that is disbanded wait for nobody', async () => {
  server.port.request('alice', 'setGroupInfo', { groupID, needVerification: 1 });
  server.port.request('dora', 'joinGroup', { groupID, reqMsg: 'me too', joinSource: 3 });
  const [ben, dora] = await Promise.all([server.connect('ben'), server.connect('dora')]);
  ben.events();
  dora.events();
  server.port.request('alice', 'dismissGroup', groupID);
  expect(await storyOf(ben)).toContain('OnGroupApplicationRejected');
  expect(await storyOf(dora)).toEqual(['OnGroupApplicationRejected']);
});

test('whoever is removed reads that as the last thing, and nothing of what follows', async () => {
  const [chen, ben] = await Promise.all([server.connect('chen'), server.connect('ben')]);
  chen.events();
  ben.events();
  server.port.request('alice', 'kickGroupMember', { groupID, reason: '', userIDList: ['chen'] });
  server.port.post({ sendID: 'alice', groupID, contentType: 101, content: { content: 'among us' } });
  expect(await storyOf(chen)).toEqual([1508, 'OnJoinedGroupDeleted', 'conversation']);
  expect(await storyOf(ben)).toEqual([1508, 'OnGroupMemberDeleted', 'OnGroupInfoChanged', 101]);
  const conversationID = `sg_${groupID}`;
  const { messages } = await chen.ask('history', { conversationID, before: 99, count: 1 });
  expect(messages).toMatchObject([{ contentType: 1508 }]);
  const groups = await chen.ask('sync', { part: 'groups', since: 0, offset: 0 });
  expect(groups).toMatchObject({ items: [], gone: [groupID] });
});

test('a group comes into the hands neither of an AI nor of somebody who has blocked its owner', () => {
  const { port } = server;
  port.request('chen', 'addBlack', { toUserID: 'alice' });
  expect(codeOf('alice', 'transferGroupOwner', { groupID, newOwnerUserID: 'chen' })).toBe(1002);
  port.putUser({ userID: 'robot', nickname: 'robot', faceURL: '' });
  port.befriend('alice', 'robot');
  port.request('alice', 'inviteUserToGroup', { groupID, reason: '', userIDList: ['robot'] });
  port.setRole(groupID, 'robot', 60);
  expect(codeOf('alice', 'transferGroupOwner', { groupID, newOwnerUserID: 'robot' })).toBe(1002);
  for (const userID of ['ben', 'chen', 'alice']) port.dropUser(userID, false);
  expect(port.group(groupID)?.status).toBe(2);
});

test('who is out of a group knows it as it was then, until he is back', async () => {
  const { port } = server;
  const chen = await server.connect('chen');
  const nameFor = async () => {
    const { items } = await chen.ask('sync', { part: 'conversations', since: 0, offset: 0 });
    const requests = await chen.ask('sync', { part: 'groupRequests', since: 0, offset: 0 });
    const [group] = await chen.ask('getSpecifiedGroupsInfo', [groupID]);
    return [
      ...items.flatMap((item) => ('showName' in item && item.groupID ? item.showName : [])),
      ...requests.items.flatMap((item) => ('groupName' in item ? item.groupName : [])),
      group?.groupName,
    ];
  };
  port.request('alice', 'kickGroupMember', { groupID, reason: '', userIDList: ['chen'] });
  port.request('alice', 'setGroupInfo', { groupID, groupName: 'Finally without Chen' });
  await chen.ask('joinGroup', { groupID, reqMsg: '', joinSource: 3 });
  const told = chen.events().flatMap((event) => (event.k === 'OnGroupApplicationAdded' ? event.d.groupName : []));
  expect([...told, ...(await nameFor())]).toEqual(Array(4).fill('Walks'));
  port.request('alice', 'inviteUserToGroup', { groupID, reason: '', userIDList: ['chen'] });
  expect(await nameFor()).toEqual(Array(3).fill('Finally without Chen'));
});

test('a deleted account leaves its groups to the oldest manager, and nothing of what it wrote to itself', () => {
  const saved = server.port.post({ sendID: 'alice', recvID: 'alice', contentType: 101, content: { content: 'mine' } });
  expect(server.port.message('alice', saved.conversationID, saved.seq)).not.toBeNull();
  server.port.dropUser('alice', false);
  expect(server.port.message('alice', saved.conversationID, saved.seq)).toBeNull();
  expect(server.port.group(groupID)).toMatchObject({ ownerUserID: 'ben', memberCount: 2 });
  const notices = server.db.all<{ content: string }>("select content from im_messages where content like '%quitUser%'");
  expect(notices.map(({ content }) => JSON.parse(JSON.parse(content).detail).quitUser)).toEqual([
    { userID: 'alice', nickname: '' },
  ]);
  expect(server.port.friendsOf('ben')).toEqual([]);
  expect(codeOf('ben', 'getUsersInfo', ['alice'])).toBe(10100);
});
