/*
 * Checks whom a text calls when the mention was not picked on this device. The first table tests
 * the matching of names alone, the second the whole way through a mocked core, roles included.
 */
import { expect, test, vi } from 'vitest';
import { ROLE_LEVEL } from '@/im/types';
import en from '@/res/lang/mobileFlat.en.json';
import zh from '@/res/lang/mobileFlat.zh.json';
import { useUserStore } from '@/store/useUserStore';
import { membersCalledIn, membersNamed } from './calledMembers';

/**
 * Read by the mock at call time, so a test can fill in its members just before it asks.
 */
const group = vi.hoisted(() => ({ members: [] as { userID: string; nickname: string; roleLevel: number }[] }));
vi.mock('@/im/imsdk', () => ({
  IMSDK: {
    getGroupMemberList: async () => ({ data: group.members }),
    getSpecifiedGroupMembersInfo: async ({ userIDList }: { userIDList: string[] }) => ({
      data: group.members.filter(({ userID }) => userIDList.includes(userID)),
    }),
  },
}));

// In the third row two members tie for the longest name, and the shorter "Ann" must not step in
// for them.
test.each([
  ['the whole name', 'Ben Castor can you', ['Ben 1', 'Ben Castor 2'], ['2']],
  ['a name that goes on is another one', 'Annabel hi', ['Ann 1'], []],
  ['two have the name, and somebody else its beginning', 'Ann Moor hi', ['Ann Moor 1', 'Ann Moor 2', 'Ann 3'], []],
  ['a mark ends it', '林悦，你好', ['林悦 1', '林 2'], ['1']],
])('a text of another device calls the one member of that name: %s', (_, after, members, called) => {
  // The last character is the ID: 'Ben Castor 2' becomes name 'Ben Castor' with ID '2'.
  const named = members.map((member) => ({ userID: member.slice(-1), name: member.slice(0, -2) }));
  expect(membersNamed([after], named).map(({ userID }) => userID)).toEqual(called);
});

test.each([
  ['the owner', ROLE_LEVEL.owner, ['AtAllTag', '2']],
  ['an admin', ROLE_LEVEL.admin, ['AtAllTag', '2']],
  ['a member', ROLE_LEVEL.member, ['2']],
])('a text of another device, in any language, calls everyone only for %s', async (_, roleLevel, called) => {
  useUserStore.setState({ selfInfo: { userID: '1', nickname: 'Me', faceURL: '' } });
  group.members = [
    { userID: '1', nickname: 'Me', roleLevel },
    { userID: '2', nickname: 'Ben', roleLevel: ROLE_LEVEL.member },
  ];
  // Takes the word from the language files, so a translation that the code does not know fails
  // here.
  for (const { everyone } of [en, zh]) {
    const mentions = await membersCalledIn(`@${everyone} and @Ben`, '9', []);
    expect(mentions.map(({ userID }) => userID)).toEqual(called);
  }
});
