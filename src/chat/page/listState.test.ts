import { describe, expect, test } from 'vitest';
import type { ImMessage } from '@/im/types';
import {
  growNewer,
  growOlder,
  isFollowing,
  type ListState,
  moveTo,
  openList,
  receiveMessages,
  rest,
  returnToBottom,
  showAround,
} from './listState';

const SELF = 'me';
const message = (n: number, fields: Partial<ImMessage> = {}) =>
  ({ clientMsgID: `m${n}`, sendID: 'other', status: 2, ...fields }) as ImMessage;
const messages = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, i) => message(from + i));
const facts = (list: ImMessage[], hasMoreNew = false) => ({ messages: list, selfID: SELF, hasMoreNew });
const open = (list: ImMessage[], hasMoreNew = false) =>
  openList(facts(list, hasMoreNew), { height: 800, unreadID: '' });
const shown = ({ messages: list, range }: ListState) =>
  `${list[range.start]?.clientMsgID}..${list[range.end - 1]?.clientMsgID}`;

test.each([
  ['unknown row height', { height: 800 }, 20],
  ['rows of 50', { height: 800, rowHeight: 50 }, 19],
  ['very high rows', { height: 800, rowHeight: 400 }, 8],
  ['very low rows', { height: 800, rowHeight: 10 }, 60],
  ['the first unread message further up', { height: 800, unreadID: 'm951' }, 55],
])('opens with just enough rows: %s', (_, screen, count) => {
  const { range } = openList(facts(messages(1, 1000)), { unreadID: '', ...screen });
  expect(range).toEqual({ start: 1000 - count, end: 1000 });
});

describe('at the bottom', () => {
  test('new messages are followed, and a long stretch is cut back', () => {
    const state = receiveMessages(open(messages(1, 30)), facts(messages(1, 32)));
    expect(shown(state)).toBe('m11..m32');
    expect(state.bottomCalls).toBe(1);
    const long = { ...open(messages(1, 300)), range: { start: 100, end: 300 } };
    expect(shown(receiveMessages(long, facts(messages(1, 301))))).toBe('m242..m301');
  });

  test('what was missed without a network is followed page by page, and counted further up', () => {
    const pages = [facts(messages(1, 70), true), facts(messages(1, 110), true), facts(messages(1, 120))];
    const atBottom = pages.reduce((state, page) => receiveMessages(state, page), open(messages(1, 30)));
    expect([isFollowing(atBottom), shown(atBottom)]).toEqual([true, 'm11..m120']);
    const reading = pages.reduce((state, page) => receiveMessages(state, page), moveTo(open(messages(1, 30)), false));
    expect([shown(reading), reading.newCount]).toEqual(['m11..m30', 90]);
  });

  test('the last page on the way down is not jumped over', () => {
    const waiting = moveTo(open(messages(1, 40), true), true);
    const state = receiveMessages(waiting, facts(messages(1, 60)));
    expect([state.bottomCalls, state.newCount]).toEqual([0, 0]);
    const grown = growNewer(state);
    expect(shown(grown)).toBe('m21..m60');
    expect([isFollowing(state), isFollowing(grown)]).toEqual([false, false]);
  });
});

describe('further up', () => {
  const reading = moveTo(open(messages(1, 100)), false);

  test('arriving messages stay outside and are counted until the bottom is reached', () => {
    const state = receiveMessages(reading, facts(messages(1, 103)));
    expect([shown(state), state.newCount, state.bottomCalls]).toEqual(['m81..m100', 3, 0]);
    expect(moveTo(state, true).isAtBottom).toBe(false);
    const atEnd = moveTo(growNewer(state), true);
    expect([atEnd.isAtBottom, atEnd.newCount]).toEqual([true, 0]);
  });

  test('an older page is drawn step by step, and moves none of the rows that are there', () => {
    const older = facts(messages(-39, 100));
    const state = receiveMessages({ ...reading, range: { start: 0, end: 60 } }, older);
    expect([state, growOlder(state), growOlder(growOlder(state))].map(shown)).toEqual([
      'm1..m60',
      'm-19..m60',
      'm-39..m60',
    ]);
  });

  test('a deleted first or last row does not move the others', () => {
    const state = { ...reading, range: { start: 10, end: 20 } };
    const rest = messages(1, 100).filter(({ clientMsgID }) => clientMsgID !== 'm11' && clientMsgID !== 'm20');
    expect(shown(receiveMessages(state, facts(rest)))).toBe('m12..m19');
  });

  test('what is written here shows at once; what came from another device of the same person is nothing new', () => {
    const list = messages(1, 100);
    const written = receiveMessages(reading, facts([...list, message(101, { sendID: SELF, status: 1 })]));
    expect([shown(written), written.isAtBottom, written.bottomCalls]).toEqual(['m42..m101', true, 1]);
    const synced = receiveMessages(reading, facts([...list, message(101, { sendID: SELF, status: 2 })]));
    expect([synced.isAtBottom, synced.newCount]).toEqual([false, 0]);
  });

  test('a message that is looked for comes with its neighbours, and the way back begins anew from afar', () => {
    expect(shown(showAround(reading, 85))).toBe('m46..m100');
    const away = showAround(reading, 20);
    expect(shown(away)).toBe('m1..m61');
    expect(shown(returnToBottom(away))).toBe('m41..m100');
  });
});

test.each([
  ['in the middle', 1000, { start: 880, end: 1120 }],
  ['near the oldest row', 510, { start: 500, end: 740 }],
  ['near the newest row', 1990, { start: 1760, end: 2000 }],
])('at rest 240 rows around the reader stay: %s', (_, readIndex, range) => {
  const state = { ...moveTo(open(messages(1, 2100)), false), range: { start: 500, end: 2000 } };
  expect(rest(state, readIndex).range).toEqual(range);
});
