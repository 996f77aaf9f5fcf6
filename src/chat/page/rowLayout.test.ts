import { expect, test } from 'vitest';
import type { ImMessage } from '@/im/types';
import { type ListLayout, layoutMessages, layoutOlder, type RowKind } from './rowLayout';

const MINUTE = 60_000;
const NOON = new Date(2026, 11, 30, 12).getTime();
const at = (id: string, minutes: number, sendID = 'ann', contentType = 101) =>
  ({ clientMsgID: id, sendID, sendTime: NOON + minutes * MINUTE, contentType }) as ImMessage;
const kindOf = ({ contentType }: ImMessage): RowKind => (contentType === 101 ? 'bubble' : 'line');
const dividersOf = (layout: ListLayout) => [...layout].flatMap(([id, { divider }]) => (divider ? id : []));
const runsOf = (layout: ListLayout) =>
  [...layout.values()].map(({ head, tail }) => `${head ? '(' : ''}.${tail ? ')' : ''}`).join('');

test('a time stands above the first message that is more than five minutes after the last time', () => {
  const list = [at('a', 0), at('b', 4), at('c', 8), at('d', 12), at('e', 16), at('f', 21)];
  expect(dividersOf(layoutMessages(list, kindOf))).toEqual(['a', 'c', 'e']);
});

test('notices that follow each other on one day share one time', () => {
  const list = [
    at('a', 0, '', 1501),
    at('b', 60, '', 1509),
    at('c', 120, '', 1510),
    at('d', 121),
    at('e', 180, '', 1510),
    at('f', 24 * 60, '', 1504),
    at('g', 24 * 60 + 30, '', 1504),
  ];
  expect(dividersOf(layoutMessages(list, kindOf))).toEqual(['a', 'd', 'e', 'f']);
});

test.each([
  ['one sender', [at('a', 0), at('b', 1), at('c', 2)], '(...)'],
  ['two senders', [at('a', 0), at('b', 1, 'ben'), at('c', 2, 'ben')], '(.)(..)'],
  ['a time between them', [at('a', 0), at('b', 6)], '(.)(.)'],
  ['a notice between them', [at('a', 0), at('b', 1, 'ann', 1501), at('c', 2)], '(.)(.)(.)'],
])('runs: %s', (_, list, expected) => {
  expect(runsOf(layoutMessages(list, kindOf))).toBe(expected);
});

test('an older page changes no time but that of the row that was first', () => {
  const list = [at('a', 0), at('b', 4), at('c', 8), at('d', 12), at('e', 16)];
  const known = layoutMessages(list, kindOf);
  const layout = layoutMessages([at('x', -4), ...list], kindOf, known);
  expect(dividersOf(layout)).toEqual(['x', 'c', 'e']);
  expect(layout.get('d')).toBe(known.get('d'));
});

test('older messages are laid out without going over all the others', () => {
  const list = [at('a', 0), at('b', 4, 'ben'), at('c', 8, 'ben'), at('d', 12), at('e', 16)];
  const known = layoutMessages(list, kindOf);
  for (const older of [[at('x', -1)], [at('w', -9), at('x', -8, 'ben'), at('y', -2, 'ann', 1501)]]) {
    const all = [...older, ...list];
    const layout = layoutOlder(all, older.length, kindOf, known);
    expect(Object.fromEntries(layout)).toEqual(Object.fromEntries(layoutMessages(all, kindOf, known)));
  }
});

test('when the message under a time is deleted, the next one gets it', () => {
  const list = [at('a', 0), at('b', 8), at('c', 9)];
  const known = layoutMessages(list, kindOf);
  expect(dividersOf(layoutMessages([at('a', 0), at('c', 9)], kindOf, known))).toEqual(['a', 'c']);
});
