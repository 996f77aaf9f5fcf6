/*
 * Checks the picker rules for searching, toggling and preselecting on plain values, without a
 * component or a store.
 */
import { expect, test } from 'vitest';
import { normalizePreselect, pickerItemMatches, togglePick } from './pickerRules';

test('a search looks in every text of an item', () => {
  const ann = { match: ['Annie from the choir', 'Ann Bell', 'u_77'] };
  expect(['', '  ', 'BELL ', 'choir', '77', 'ben'].map((query) => pickerItemMatches(ann, query))).toEqual([
    true,
    true,
    true,
    true,
    true,
    false,
  ]);
});

// The last case has two reasons to refuse: x is locked and the list is full. It must report the
// lock.
test.each([
  ['a new one', 'c', undefined, ['a', 'b', 'c'], 'added'],
  ['one that is picked', 'a', 2, ['b'], 'removed'],
  ['one too many', 'c', 2, ['a', 'b'], 'limit'],
  ['a locked one, also when the list is full', 'x', 2, ['a', 'b'], 'locked'],
] as const)('picking %s', (_, id, limit, next, result) => {
  expect(togglePick(['a', 'b'], id, { limit, locked: new Set(['x']) })).toEqual({ next, result });
});

// The limit comes last: without x, ghost and the second a, the list a, b, c is cut to a, b.
// Cutting first would leave a alone.
test('what is picked from the start is known, free, single and within the limit', () => {
  const limits = { locked: new Set(['x']), known: new Set(['a', 'b', 'c', 'x']) };
  expect(normalizePreselect(['a', 'x', 'a', 'ghost', 'b', 'c'], { ...limits, limit: 2 })).toEqual(['a', 'b']);
  expect(normalizePreselect(['b', 'a'])).toEqual(['b', 'a']);
});
