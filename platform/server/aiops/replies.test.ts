/*
 * Runs the outreach and the clean-up of operator lists against a fresh in-memory database, so no
 * test sees the rows of another. The operator's settings are stored first, because both functions
 * read them from the database. `reachOut` gets a hand-made platform whose messaging part answers
 * from constants and collects what is posted, which shows who was chosen and in what language.
 */
import { deletionTables } from '@platform/server/account/leaving';
import { userTables } from '@platform/server/account/users';
import { openDatabase } from '@platform/server/database';
import type { Platform } from '@platform/server/platform';
import type { Post } from '@platform/server/ports';
import { expect, test } from 'vitest';
import { DAY_MS } from '@/base/durations';
import { aiTables } from './aiTables';
import { aiSettingsOf, dropFromLists, storeReplyConfig } from './operators';
import { reachOut } from './replies';
import { languageOf } from './voiceKnowledge';

function openWithOperator() {
  const db = openDatabase(':memory:');
  db.exec(userTables + deletionTables + aiTables);
  for (const userID of ['olive', 'newcomer', 'ben']) {
    db.run("insert into users (userID, pwHash, nickname, createdAt) values (?, '', ?, 0)", userID, userID);
  }
  db.run("update users set role = 'admin', aiOperator = 1 where userID = 'olive'");
  return db;
}

test('the AI writes first only to whoever wrote before, and in their language', () => {
  const db = openWithOperator();
  const languageAbility = { native: 'zh' as const, others: [], multilingual: true };
  // Mode "exclude" with an empty list lets everybody in, so only the history of messages decides
  // between the two friends.
  const config = { enabled: true, proactiveEnabled: true, mode: 'exclude', userList: [], languageAbility };
  storeReplyConfig(db, 'olive', config);
  const posts: Post[] = [];
  const now = 100 * DAY_MS;
  const im: Partial<Platform['im']> = {
    mutualFriendsOf: () => ['newcomer', 'ben'],
    // The stub serves both lookups, the one for the time and the one for the words. Nine days pass
    // the limit of three; null becomes time 0, which counts as never having written.
    lastFrom: (_, writerID) =>
      writerID === 'ben' ? ({ sendTime: now - 9 * DAY_MS, textElem: { content: 'See you soon' } } as never) : null,
    mayReach: () => 0,
    group: () => null,
    post: (message) => {
      posts.push(message);
      return { conversationID: '', seq: 1, clientMsgID: '' };
    },
  };
  reachOut({ db, im, now: () => now } as Platform, 'olive');
  expect(posts.map(({ recvID }) => recvID)).toEqual(['ben']);
  // The native language is Chinese, so an English greeting shows that Ben's last words chose the
  // language.
  expect(languageOf(JSON.stringify(posts[0]?.content))).toBe('en');
});

test('a deleted account leaves the lists of all operators', () => {
  const db = openWithOperator();
  storeReplyConfig(db, 'olive', { enabled: true, mode: 'include', userList: ['ben', 'newcomer'] });
  dropFromLists(db, 'ben');
  expect(aiSettingsOf(db, 'olive').replyConfig).toEqual({ enabled: true, mode: 'include', userList: ['newcomer'] });
});
