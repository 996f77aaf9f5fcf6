/*
 * Plays through friend requests and blocks on a test server, with requests made directly on its
 * port and events read from a connected device. The tests cover crossing requests, the words of
 * repeated requests and the lifting of blocks. Each starts and stops a server of its own, so no
 * state passes between them.
 */
import { expect, test } from 'vitest';
import { startTestServer } from './testServer';

test('two people who ask each other are friends', async () => {
  const server = await startTestServer();
  server.port.request('alice', 'addFriend', { toUserID: 'ben', reqMsg: 'Hello' });
  // A single request makes nobody a friend yet.
  expect(server.port.friendsOf('ben')).toEqual([]);
  server.port.request('ben', 'addFriend', { toUserID: 'alice', reqMsg: 'Hello you' });
  expect(server.port.friendsOf('ben')).toMatchObject([{ userID: 'alice' }]);
  expect(server.port.friendsOf('alice')).toMatchObject([{ userID: 'ben' }]);
  await server.stop();
});

test('a request that is repeated without a word keeps its words until it is answered', async () => {
  const server = await startTestServer();
  const { request } = server.port;
  const phone = await server.connect('ben');
  const ask = (reqMsg: string) => request('alice', 'addFriend', { toUserID: 'ben', reqMsg });
  ask('Alice, from the choir');
  ask('');
  request('ben', 'refuseFriendApplication', { toUserID: 'alice', handleMsg: '' });
  // The refusal has closed the request, so there are no words to take over and the third event
  // carries an empty text.
  ask('');
  await phone.ask('setAppBackgroundStatus', false);
  const words = phone.events().flatMap((event) => (event.k === 'OnFriendApplicationAdded' ? event.d.reqMsg : []));
  expect(words).toEqual(['Alice, from the choir', 'Alice, from the choir', '']);
  await server.stop();
});

test('whoever asks for a friend, or accepts one, has blocked him no longer; a refusal changes nothing', async () => {
  const server = await startTestServer();
  const { request, friendsOf, estrangedFrom } = server.port;
  const phone = await server.connect('alice');
  const toAlice = { toUserID: 'alice', reqMsg: '', handleMsg: '' };
  // Has to come before the block: afterwards Chen's request would be refused. The block leaves the
  // open request alone, so Alice can still accept it.
  request('chen', 'addFriend', toAlice);
  for (const toUserID of ['ben', 'chen', 'dora']) request('alice', 'addBlack', { toUserID });

  request('alice', 'addFriend', { toUserID: 'ben', reqMsg: '' });
  request('ben', 'acceptFriendApplication', toAlice);
  request('alice', 'acceptFriendApplication', { toUserID: 'chen', handleMsg: '' });
  // Dora has not blocked Alice, so the refusal comes from allowsFriendRequests. It is thrown
  // before the block is lifted, which is why Dora remains estranged and no OnBlackDeleted names
  // her.
  expect(() => request('alice', 'addFriend', { toUserID: 'dora', reqMsg: '' })).toThrow('takes no friend requests');
  expect(friendsOf('alice').map(({ userID }) => userID)).toEqual(['ben', 'chen']);
  expect(estrangedFrom('alice')).toEqual(['dora']);
  await phone.ask('setAppBackgroundStatus', false);
  const told = phone.events().flatMap((event) => (event.k === 'OnBlackDeleted' ? event.d.userID : []));
  expect(told).toEqual(['ben', 'chen']);
  await server.stop();
});
