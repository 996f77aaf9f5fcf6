/*
 * Checks how buildContactIndex groups, orders, names and deduplicates friends. Each group is
 * flattened to its letter followed by the shown names, so the expected lists read like the screen.
 */
import { expect, test } from 'vitest';
import type { ImFriend } from '@/im/types';
import { buildContactIndex } from './contactIndex';

const TEXTS = { official: 'Vrelmoot', deleted: 'Deleted account', unknown: 'Unknown' };
const GONE = '{"vrelDeleted":true}';

const indexOf = (friends: Partial<ImFriend>[]) =>
  buildContactIndex(friends as ImFriend[], TEXTS).map(({ letter, items }) => [
    letter,
    ...items.map(({ name }) => name),
  ]);

test('friends stand under the letter of the name that is shown, in the order of these names', () => {
  // Ann is filed as Ben because of her remark; the zero-width remark of user 4 does not count; the
  // second entry for user 2 is dropped; 10000 gets the official name.
  const friends = [
    { userID: '1', nickname: 'Zoe' },
    { userID: '2', nickname: 'Bob' },
    { userID: '3', nickname: 'Ann', remark: 'Ben' },
    { userID: '4', nickname: '陈晨', remark: '\u200b' },
    { userID: '2', nickname: 'Bob again' },
    { userID: '10000', nickname: 'whatever' },
  ];
  expect(indexOf(friends)).toEqual([
    ['B', 'Ben', 'Bob'],
    ['C', '陈晨'],
    ['V', 'Vrelmoot'],
    ['Z', 'Zoe'],
  ]);
});

test('a deleted account stays where its friend knew it', () => {
  // The remark ' Bob' is trimmed and files under B. Without remark and nickname the key is empty
  // and lands under '#'.
  const friends = [
    { userID: '1', nickname: 'Zoe', remark: ' Bob', ex: GONE },
    { userID: '2', ex: GONE },
  ];
  expect(indexOf(friends)).toEqual([
    ['B', 'Deleted account'],
    ['#', 'Deleted account'],
  ]);
});
