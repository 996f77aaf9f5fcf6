import { readFileSync } from 'node:fs';
import { beforeEach, expect, test, vi } from 'vitest';
import { methods } from './methods';
import { openDatabase } from './openDatabase';
import { openSqlite } from './openSqlite';

vi.mock('./openSqlite', () => import('./memorySqlite'));

let file = 0;

/** Every test has a file of its own, made first by the given statements as an earlier version would have. */
async function openFile(...earlier: string[]) {
  const name = `ann${file++}`;
  const database = await openSqlite(`${name}.sqlite`, '');
  for (const statement of earlier) await database.exec(statement);
  await database.close();
  return methods.initDB(name, '');
}

beforeEach(async () => {
  // Failures are part of these tests.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  await methods.close();
});

test('a file of an earlier version gets the columns it lacks and keeps its rows', async () => {
  const { errCode } = await openFile(
    'CREATE TABLE local_friends (owner_user_id, friend_user_id, name, PRIMARY KEY (owner_user_id, friend_user_id))',
    "INSERT INTO local_friends VALUES ('ann', 'ben', 'Ben')",
  );
  expect(errCode).toBe(0);
  await methods.updateColumnsFriend('["ben"]', '{"isPinned":true}');
  const { data } = await methods.getAllFriendList('ann');
  expect(JSON.parse(String(data))).toEqual([{ ownerUserID: 'ann', userID: 'ben', nickname: 'Ben', isPinned: true }]);
});

test('the first files get every column that new ones have', async () => {
  const columnsFrom = async (earlier: string) => {
    await openFile(earlier);
    await methods.getMessageListNoTime('sg_1', 1, true);
    const [tables] = await (await openDatabase()).exec(
      `SELECT t.name, group_concat(c.name) FROM sqlite_master t, pragma_table_info(t.name) c
       WHERE t.type = 'table' GROUP BY t.name ORDER BY t.name`,
    );
    await methods.close();
    return tables?.values;
  };
  const first = readFileSync(new URL('firstTables.sql', import.meta.url), 'utf8');
  const fresh = await columnsFrom('');
  expect(await columnsFrom(first)).toEqual(fresh);
  // a table without its line would later miss its next column unseen
  expect(Array.from(first.matchAll(/^create table (\w+)/gm), ([, name]) => name)).toEqual(fresh?.map(([name]) => name));
});

test('local messages from before the anchors get the place that their time gives them', async () => {
  const local = (id: string, time: number) => `('${id}', 0, ${time})`;
  await openFile(
    "CREATE TABLE 'chat_logs_sg_1' (client_msg_id, seq int DEFAULT 0, send_time int, PRIMARY KEY (client_msg_id))",
    `INSERT INTO chat_logs_sg_1 VALUES ('a', 5, 100), ('b', 6, 100), ('c', 8, 200), ${local('x', 100)}, ${local('y', 50)}`,
  );
  const { data } = await methods.getMessageListNoTime('sg_1', 9, true);
  expect(
    JSON.parse(String(data))
      .map(({ clientMsgID }: { clientMsgID: string }) => clientMsgID)
      .join(''),
  ).toBe('yabxc');
});

test('statements of different methods never mix', async () => {
  await openFile();
  await methods.insertConversation('{"conversationID":"sg_1","unreadCount":10}');
  const answers = await Promise.all(
    Array.from({ length: 8 }, () => [
      methods.decrConversationUnreadCount('sg_1', 2),
      methods.decrConversationUnreadCount('gone', 1),
      methods.incrConversationUnreadCount('sg_1'),
    ]).flat(),
  );
  expect(answers.map(({ errCode }) => errCode)).toEqual(Array(8).fill([0, 10001, 0]).flat());
  const [result] = await (await openDatabase()).exec('SELECT unread_count FROM local_conversations');
  expect(result?.values).toEqual([[2]]);
});

test('without an open file every method fails, until one is opened', async () => {
  expect(await methods.getAllConversationList()).toEqual({ data: '{}', errCode: 10001, errMsg: '{}' });
  expect(await methods.close()).toEqual({ data: '', errCode: 0, errMsg: '' });
  await openFile();
  expect(await methods.getAllConversationList()).toEqual({ data: '[]', errCode: 0, errMsg: '' });
});
