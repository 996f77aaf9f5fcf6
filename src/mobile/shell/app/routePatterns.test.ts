import { expect, test } from 'vitest';
import { matchPath } from './routePatterns';

const TABLE = [
  ['/chat/:conversationID', 'chat'],
  ['/chat/:conversationID/at/:clientMsgID', 'place in a chat'],
  ['/chat/:conversationID/info', 'information'],
  ['/contacts-add/:type', 'search'],
  ['/contacts-add/:type/:keyword', 'search'],
  ['/group/:groupID/members', 'members'],
  ['/wallet/deposit', 'deposit'],
  ['/wallet/deposit/orders', 'orders'],
] as const;

test.each([
  ['/chat/c1', 'chat', { conversationID: 'c1' }],
  ['/chat/c1/info', 'information', { conversationID: 'c1' }],
  ['/chat/c1/at/m9', 'place in a chat', { conversationID: 'c1', clientMsgID: 'm9' }],
  ['/group/g1/members?mode=transfer', 'members', { groupID: 'g1' }],
  ['/contacts-add/user', 'search', { type: 'user', keyword: '' }],
  ['/contacts-add/user/a%2Fb%20%E9%9B%80', 'search', { type: 'user', keyword: 'a/b 雀' }],
  ['/contacts-add/user/50%', 'search', { type: 'user', keyword: '50%' }],
  ['/wallet/deposit/orders', 'orders', {}],
])('%s', (path, target, params) => {
  expect(matchPath(TABLE, path)).toMatchObject({ target, params });
});

test.each(['', '/', '/chat', '/chat/', '/chat/c1/info/x', '/unknown'])('"%s" leads nowhere', (path) => {
  expect(matchPath(TABLE, path)).toBeNull();
});
