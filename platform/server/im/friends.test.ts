import { expect, test } from 'vitest';
import { startTestServer } from './testServer';

test('two people who ask each other are friends', async () => {
  const server = await startTestServer();
  server.port.request('alice', 'addFriend', { toUserID: 'ben', reqMsg: 'Hello' });
  expect(server.port.friendsOf('ben')).toEqual([]);
  server.port.request('ben', 'addFriend', { toUserID: 'alice', reqMsg: 'Hello you' });
  expect(server.port.friendsOf('ben')).toMatchObject([{ userID: 'alice' }]);
  expect(server.port.friendsOf('alice')).toMatchObject([{ userID: 'ben' }]);
  await server.stop();
});
