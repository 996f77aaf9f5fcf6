/*
 * Checks the two pure functions behind the steady list: one keeps old places, the other tells how
 * far the view must follow its rows.
 */
import { expect, test } from 'vitest';
import type { ImConversation } from '@/im/types';
import { inOldPlaces, shiftOfRows } from './steadyOrder';

/**
 * Each letter is one chat, and the name tells old records from new ones.
 */
const listOf = (names: string) =>
  names.split('').map((conversationID) => ({ conversationID, showName: 'old' }) as ImConversation);
const renamed = (names: string) => listOf(names).map((conversation) => ({ ...conversation, showName: 'new' }));
const namesOf = (list: ImConversation[]) => list.map(({ conversationID }) => conversationID).join('');

// In the third case a to d lie at 2, 3, 4 and 0 in the new list. The furthest is 4, so what
// follows from 5 on, "efg", is added, and "x" waits.
test.each([
  ['a chat with a new message stays where it is', 'abcd', 'cabd', 'abcd'],
  ['a new chat waits', 'abcd', 'xabcd', 'abcd'],
  ['the next page follows, also when the last chat has moved up', 'abcd', 'dxabcefg', 'abcdefg'],
  ['a deleted chat stays', 'abcd', 'acd', 'abcd'],
])('while rows are touched %s', (_, shown, latest, expected) => {
  expect(namesOf(inOldPlaces(listOf(shown), renamed(latest)))).toBe(expected);
});

test('what a row says is new even while it keeps its place', () => {
  expect(inOldPlaces(listOf('ab'), renamed('ba')).map(({ showName }) => showName)).toEqual(['new', 'new']);
});

// In the second case c, d and e move by 1 and f by -5. The middle of the sorted shifts is 1, so
// one jumping chat does not drag the view.
test.each([
  ['two chats come in above', 'cdef', 2, 'xyabcdef', 2],
  ['one in view goes to the top', 'cdef', 2, 'fabcde', 1],
  ['one above is deleted', 'cdef', 2, 'acdef', -1],
  ['all in view are gone', 'cdef', 2, 'ab', 0],
])('the view moves with its rows: %s', (_, inView, first, latest, shift) => {
  expect(shiftOfRows(listOf(inView), first, listOf(latest))).toBe(shift);
});
