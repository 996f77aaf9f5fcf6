import { expect, test } from 'vitest';
import { membersNamed } from './calledMembers';

test.each([
  ['the whole name', 'Ben Castor can you', ['Ben 1', 'Ben Castor 2'], ['2']],
  ['a name that goes on is another one', 'Annabel hi', ['Ann 1'], []],
  ['two have the name, and somebody else its beginning', 'Ann Moor hi', ['Ann Moor 1', 'Ann Moor 2', 'Ann 3'], []],
  ['a mark ends it', '林悦，你好', ['林悦 1', '林 2'], ['1']],
])('a text of another device calls the one member of that name: %s', (_, after, members, called) => {
  const named = members.map((member) => ({ userID: member.slice(-1), name: member.slice(0, -2) }));
  expect(membersNamed([after], named).map(({ userID }) => userID)).toEqual(called);
});
