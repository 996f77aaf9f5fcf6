import { describe, expect, test } from 'vitest';
import type { ImMessage } from '@/im/types';
import {
  growNewer,
  growOlder,
  isFollowing,
  type ListState,
  moveTo,
  openList,
  rest,
  showNewest,
  updateList,
} from './listState';

const SELF = 'me';
const message = (n: number, fields: Partial<ImMessage> = {}) =>
  ({ clientMsgID: `m${n}`, seq: n, sendID: 'other', status: 2, ...fields }) as ImMessage;
const messages = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, i) => message(from + i));
const facts = (list: readonly ImMessage[], hasMoreNew = false) => ({
  messages: list,
  selfID: SELF,
  hasMoreNew,
  unreadID: '',
});
const open = (list: readonly ImMessage[], hasMoreNew = false) => openList(facts(list, hasMoreNew), { height: 800 });
const NEWEST = { to: 'newest' };
const PLACE = { messageID: 'm80', unseenCount: 3, newestSeq: 90 };
const shown = ({ messages: list, range }: ListState) =>
  `${list[range.start]?.clientMsgID}..${list[range.end - 1]?.clientMsgID}`;

test.each([
  ['unknown row height', { height: 800 }, 20],
  ['rows of 50', { height: 800, rowHeight: 50 }, 19],
  ['very high rows', { height: 800, rowHeight: 400 }, 8],
  ['very low rows', { height: 800, rowHeight: 10 }, 60],
])('opens with just enough rows: %s', (_, screen, count) => {
  const { range, goal } = openList(facts(messages(1, 1000)), screen);
  expect([range, goal]).toEqual([{ start: 1000 - count, end: 1000 }, undefined]);
});

test('opens at the first unread message, with a few rows above it', () => {
  const state = openList({ ...facts(messages(1, 1000)), unreadID: 'm951' }, { height: 800 });
  expect([shown(state), state.goal]).toEqual(['m946..m1000', { to: 'unread', id: 'm951' }]);
});

test.each([
  ['above the unread ones', 'm80', { unreadID: 'm96' }, 4],
  ['among them', 'm98', { unreadID: 'm96' }, 1],
  ['with nothing unread', 'm80', {}, 0],
  ['where somebody reads on who had been told of three', 'm80', { place: { ...PLACE, newestSeq: 97 } }, 5],
  ['in a list that ends earlier, whose unread ones the chat counts', 'm80', { unreadID: 'm96', hasMoreNew: true }, 0],
  ['that is gone', 'gone', { place: PLACE }, 0],
])('a chat that opens at a message tells what is new below it: %s', (_, id, more, newCount) => {
  const list = [...messages(1, 99), message(100, { sendID: SELF })];
  const at = { ...facts(list), sought: { id, count: 1 }, ...more };
  expect(updateList(openList(at, { height: 800 }), at).newCount).toBe(newCount);
});

describe('at the bottom', () => {
  test('new messages are followed, and a long stretch is cut back', () => {
    const state = updateList(open(messages(1, 30)), facts(messages(1, 32)));
    expect(shown(state)).toBe('m11..m32');
    expect(state.goal).toEqual(NEWEST);
    const long = { ...open(messages(1, 300)), range: { start: 100, end: 300 } };
    expect(shown(updateList(long, facts(messages(1, 301))))).toBe('m242..m301');
  });

  test('what was missed without a network is followed page by page, and counted further up', () => {
    const pages = [facts(messages(1, 70), true), facts(messages(1, 110), true), facts(messages(1, 120))];
    const atBottom = pages.reduce((state, page) => updateList(state, page), open(messages(1, 30)));
    expect([isFollowing(atBottom), shown(atBottom)]).toEqual([true, 'm11..m120']);
    const reading = pages.reduce((state, page) => updateList(state, page), moveTo(open(messages(1, 30)), false));
    expect([shown(reading), reading.newCount]).toEqual(['m11..m30', 90]);
  });

  test('the last page on the way down is not jumped over', () => {
    const waiting = moveTo(open(messages(1, 40), true), true);
    const state = updateList(waiting, facts(messages(1, 60)));
    expect([state.goal, state.newCount]).toEqual([undefined, 0]);
    const grown = growNewer(state);
    expect(shown(grown)).toBe('m21..m60');
    expect([isFollowing(state), isFollowing(grown)]).toEqual([false, false]);
  });
});

describe('further up', () => {
  const reading = moveTo(open(messages(1, 100)), false);

  test('arriving messages stay outside and are counted until the bottom is reached', () => {
    const state = updateList(reading, facts(messages(1, 103)));
    expect([shown(state), state.newCount, state.goal]).toEqual(['m81..m100', 3, undefined]);
    expect(moveTo(state, true).isAtBottom).toBe(false);
    const atEnd = moveTo(growNewer(state), true);
    expect([atEnd.isAtBottom, atEnd.newCount]).toEqual([true, 0]);
  });

  test('an older page is drawn step by step, and moves none of the rows that are there', () => {
    const older = facts(messages(-39, 100));
    const state = updateList({ ...reading, range: { start: 0, end: 60 } }, older);
    expect([state, growOlder(state), growOlder(growOlder(state))].map(shown)).toEqual([
      'm1..m60',
      'm-19..m60',
      'm-39..m60',
    ]);
  });

  test('a deleted first or last row does not move the others', () => {
    const state = { ...reading, range: { start: 10, end: 20 } };
    const rest = messages(1, 100).filter(({ clientMsgID }) => clientMsgID !== 'm11' && clientMsgID !== 'm20');
    expect(shown(updateList(state, facts(rest)))).toBe('m12..m19');
  });

  // The page in which it is written goes there by itself; others may lie below it.
  test('own messages are nothing new, on their way or not', () => {
    const own = ([1, 2] as const).map((status) => message(100 + status, { sendID: SELF, status }));
    const state = updateList(reading, facts([...messages(1, 100), ...own]));
    expect([shown(state), state.newCount, state.goal]).toEqual(['m81..m100', 0, undefined]);
  });

  test('a deletion of the newest ones brings nothing new', () => {
    const left = messages(1, 98);
    expect(updateList(reading, facts(left)).newCount).toBe(0);
    expect(updateList(reading, facts([...left, message(101)])).newCount).toBe(1);
    // while messages are chosen at the bottom
    expect(updateList(open(messages(1, 100)), facts(left), true).newCount).toBe(0);
  });

  test('a message that is looked for comes with its neighbours, and the way back begins anew from afar', () => {
    const seek = (id: string, count: number) => ({ ...facts(reading.messages), sought: { id, count } });
    expect(shown(updateList(reading, seek('m86', 1)))).toBe('m46..m100');
    const away = updateList(reading, seek('m21', 1));
    expect([shown(away), away.goal]).toEqual(['m1..m61', { to: 'message', id: 'm21' }]);
    expect(shown(showNewest(away))).toBe('m41..m100');
    // an older page brought the first picture of its group, whose row it was
    expect(updateList(away, seek('m20', 1))).toBe(away);
    expect(updateList(away, seek('m21', 2)).goal).not.toBe(away.goal);
  });
});

describe('coming back to a chat in which much was missed', () => {
  const missed = { ...facts(messages(1, 300)), unreadID: 'm101' };
  const first = { to: 'unread', id: 'm101' };

  test('leads to the first of it from the newest end, and only once', () => {
    const back = updateList(open(messages(1, 60)), missed);
    expect([shown(back), back.goal]).toEqual(['m61..m141', first]);
    const left = moveTo(showNewest(back), false);
    expect(updateList(left, missed)).toBe(left);
  });

  test('leaves a reader further up where he is, also when he goes down later', () => {
    const reading = updateList(moveTo(open(messages(1, 60)), false), missed);
    expect([shown(reading), reading.goal, reading.newCount]).toEqual(['m41..m60', undefined, 240]);
    expect(updateList(showNewest(reading), missed).goal).toEqual(NEWEST);
  });

  test('waits until nobody holds the list', () => {
    const held = updateList(open(messages(1, 60)), missed, true);
    expect([shown(held), held.goal]).toEqual(['m41..m60', undefined]);
    expect(updateList(rest(held, 0), missed).goal).toEqual(first);
    // the line may also come after the messages
    const later = updateList(showNewest(open(missed.messages)), missed, true);
    expect(later.goal).toEqual(NEWEST);
    expect(updateList(rest(later, 0), missed).goal).toEqual(first);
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
