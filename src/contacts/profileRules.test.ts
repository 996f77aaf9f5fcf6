/*
 * Spells out which parts a profile shows for each kind of person, and how remark and nickname
 * share the heading.
 */
import { expect, test } from 'vitest';
import { type ProfileFacts, profileNames, profileParts } from './profileRules';

/**
 * Fills in a plain stranger, keeps the parts that are set and joins their names; action appears as
 * its value, such as message. The order is that of the keys in profileParts, so reordering them
 * there breaks these strings.
 */
const shownParts = (facts: Partial<ProfileFacts>) =>
  Object.entries(profileParts({ kind: 'stranger', deleted: false, canAddFriend: false, ...facts }))
    .filter(([, value]) => value)
    .map(([part, value]) => (value === true ? part : value))
    .join(' ');

test.each<[string, Partial<ProfileFacts>, string]>([
  ['the user', { kind: 'self' }, 'edit picture userID ownStatus signature phone organisation'],
  ['a friend', { kind: 'friend' }, 'menu picture userID status signature remark organisation message'],
  ['a friend whose account is gone', { kind: 'friend', deleted: true }, 'menu userID remark message'],
  ['a stranger', {}, 'menu picture userID status signature organisation'],
  [
    'a stranger who takes requests',
    { canAddFriend: true },
    'menu picture userID status signature organisation addFriend',
  ],
  ['the official account', { kind: 'official' }, 'status signature'],
])('the profile of %s', (_, facts, parts) => {
  expect(shownParts(facts)).toBe(parts);
});

// The expected columns are shownName, remark and nicknameLine. With the remark Boss the nickname
// Ann gets its own line; with the remark Ann nothing is hidden and the line is empty.
test.each([
  ['a remark hides the nickname', { displayName: 'Boss', nickname: 'Ann', remark: 'Boss' }, ['Boss', 'Boss', 'Ann']],
  ['a remark like the nickname', { displayName: 'Ann', nickname: 'Ann', remark: 'Ann' }, ['Ann', 'Ann', '']],
  ['a blocked friend', { displayName: 'Ann', nickname: 'Ann', blockedRemark: 'Boss' }, ['Boss', 'Boss', 'Ann']],
  ['no remark', { displayName: 'Ann', nickname: 'Ann' }, ['Ann', '', '']],
])('%s', (_, names, [shownName, remark, nicknameLine]) => {
  expect(profileNames({ kind: 'friend', deleted: false }, names)).toEqual({ shownName, remark, nicknameLine });
});
