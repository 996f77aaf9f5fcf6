import { expect, test, vi } from 'vitest';
import { methods } from './methods';

vi.mock('./openSqlite', () => import('./memorySqlite'));

test('a message is read back as it was written', async () => {
  await methods.initDB('ann', '');
  const message = { clientMsgID: 'm1', content: "it's 100% 😀", seq: 1, sendTime: 5, isRead: false };
  await methods.insertMessage('si_ann_ben', JSON.stringify(message));
  const { data } = await methods.getMessage('si_ann_ben', 'm1');
  expect(JSON.parse(String(data))).toMatchObject(message);
});
