import { expect, test } from 'vitest';
import type { ImMessage } from '@/im/types';
import { shortHistory } from './forwardedHistory';

const said = (sendID: string, n: number) => ({ clientMsgID: `${n}`, sendID, contentType: 101 }) as ImMessage;
const history = (speakers: string) => ({
  title: 'Chat history',
  abstractList: [...speakers].map((_, n) => `${n}`),
  multiMessage: [...speakers].map(said),
});

test.each([
  ['one person', 'aaaaaaaa', '0 1 2 3'],
  ['two, whom the title names', 'aaaaaabbb', '0 1 2 3 6'],
  ['many, of whom it names none', 'aaaaabcde', '0 1 2 3 5 6'],
])('a long history of %s keeps what its card shows', (_, speakers, expected) => {
  const whole = history(speakers);
  const short = shortHistory(whole, 100_000);
  expect(short.multiMessage.map(({ clientMsgID }) => clientMsgID).join(' ')).toBe(expected);
  expect([short.count, short.abstractList.length]).toEqual([speakers.length, 4]);
  expect(shortHistory(short, 100_000)).toBe(short);
  expect(shortHistory(whole, 1000)).toBe(whole);
});
