import { expect, test } from 'vitest';
import { matchRoute } from './routeTable';

test.each([
  ['/chat/c1', 'ChatPage', { conversationID: 'c1' }],
  ['/chat/c1/info', 'ChatInfoPage', { conversationID: 'c1' }],
  ['/chat/c1/at/m9', 'ChatPage', { conversationID: 'c1', clientMsgID: 'm9' }],
  ['/group/g1/members?mode=transfer', 'GroupMembersPage', { groupID: 'g1' }],
  ['/contacts-add/user', 'ContactsAddPage', { type: 'user', keyword: '' }],
  ['/contacts-add/user/a%2Fb%20%E9%9B%80', 'ContactsAddPage', { type: 'user', keyword: 'a/b 雀' }],
  ['/contacts-add/user/50%', 'ContactsAddPage', { type: 'user', keyword: '50%' }],
  ['/wallet/deposit/orders', 'DepositOrdersPage', {}],
  ['/ai-ops/reply/persona/language', 'ReplyCardLanguagePage', {}],
])('%s', (path, page, params) => {
  expect(matchRoute(path)).toMatchObject({ page, params });
});

test.each(['', '/', '/chat', '/chat/', '/chat/c1/info/x', '/unknown'])('"%s" leads nowhere', (path) => {
  expect(matchRoute(path)).toBeNull();
});
