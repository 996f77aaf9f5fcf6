/*
 * Pins down which profile edits count as changes and which nicknames are acceptable.
 */
import { expect, test } from 'vitest';
import { isUsableNickname, profileChanges } from './ownProfile';

const saved = { nickname: 'Ann', signature: 'Tea' };

// The line separator and the tab each become a space. An emptied signature is a change and stays
// in the result as ''.
test.each([
  ['nothing but blanks at the ends', { nickname: ' Ann ', signature: 'Tea\n' }, {}],
  ['one of the two', { nickname: 'Ann', signature: 'Tea\u2028and\train' }, { signature: 'Tea and rain' }],
  ['words taken away', { nickname: 'Bo', signature: '' }, { nickname: 'Bo', signature: '' }],
])('%s', (_, typed, changes) => {
  expect(profileChanges(saved, typed)).toEqual(changes);
});

// Joiners within a visible emoji are fine; invisible characters alone are not, nor is a direction
// override.
test.each([
  ['Ann', true],
  ['👩‍👩‍👧', true],
  ['', false],
  ['\u3000\u200b', false],
  ['Ann\u202eevil', false],
])('the nickname %j', (nickname, usable) => {
  expect(isUsableNickname(nickname)).toBe(usable);
});
