/*
 * Checks the table of the chat information page through its public helpers. The first test
 * flattens what a viewer sees into one string, so a wrong order, a missing row or a leftover empty
 * section all show up as a difference. The second looks at the read-only state, which that string
 * leaves out.
 */
import { expect, test } from 'vitest';
import { CHAT_INFO_SECTIONS, isReadonlyRow, visibleSections } from './chatInfoSections';

// The operators among the "left" and "admin" cases get no `pump` row, while the owner does: the
// flag counts only where the cell asks for it.
test.each([
  [
    { kind: 'single' },
    'object: personCard | content: searchInChat media | mine: mute pinChat block | danger: clear delete',
  ],
  [{ kind: 'saved' }, 'content: searchInChat media | danger: clear delete'],
  [{ kind: 'official' }, 'content: searchInChat media | mine: mute | danger: clear delete'],
  [
    { role: 'left', isOperator: true },
    'groupInfo: groupProfile groupId announcement | content: searchInChat media | mine: mute pinChat | danger: clear delete',
  ],
  [
    { role: 'member' },
    'object: memberGrid memberAdd memberAll | groupInfo: groupProfile groupId announcement myNick | content: searchInChat media | mine: mute pinChat | danger: clear delete leave',
  ],
  [
    { role: 'admin', isOperator: true },
    'object: memberGrid memberAdd memberRemove memberAll inviteCard | groupInfo: groupProfile groupId announcement myNick groupPerm | content: searchInChat media | mine: mute pinChat | danger: clear delete leave',
  ],
  [
    { role: 'owner', isOperator: true },
    'object: memberGrid memberAdd memberRemove memberAll inviteCard | groupInfo: groupProfile groupId announcement myNick groupPerm pump | content: searchInChat media | mine: mute pinChat | danger: clear delete disband',
  ],
] as const)('%o sees', (viewer, expected) => {
  // The case is spread last to override the defaults. `{ kind: 'single' }` keeps the role
  // "member", which has no effect outside groups.
  const sections = visibleSections(CHAT_INFO_SECTIONS, { kind: 'group', role: 'member', isOperator: false, ...viewer });
  expect(sections.map(({ id, rows }) => `${id}: ${rows.map((row) => row.id).join(' ')}`).join(' | ')).toBe(expected);
});

test('only managers change the picture and the name of a group', () => {
  const isReadonly = (role: 'member' | 'admin' | 'left') =>
    isReadonlyRow(visibleSections(CHAT_INFO_SECTIONS, { kind: 'group', role, isOperator: false }), 'groupProfile');
  // An absent row would also give false, but the admin case above shows that `groupProfile` is
  // there.
  expect([isReadonly('member'), isReadonly('left'), isReadonly('admin')]).toEqual([true, true, false]);
});
