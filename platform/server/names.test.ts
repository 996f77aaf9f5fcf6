import { expect, test } from 'vitest';
import { groupNameField, nicknameField } from './names';

test.each([
  ['Ben\u2060 Castor', 'Ben Castor'],
  [' Ben\u00a0Castor\u200b ', 'Ben Castor'],
  ['👩‍👩‍👧 ❤️ 1️⃣', '👩‍👩‍👧 ❤️ 1️⃣'],
  ['🏴󠁧󠁢󠁥󠁮󠁧󠁿 Ann', '🏴󠁧󠁢󠁥󠁮󠁧󠁿 Ann'],
  ['علی\u200cرضا', 'علی\u200cرضا'],
  ['A\u200dnn', 'Ann'],
])('%j is stored as it looks', (typed, stored) => {
  expect(nicknameField.parse(typed)).toBe(stored);
});

test.each([
  'Vrel\u200bmoot Official',
  'VRELMOOT  official',
  '雀\u2060铃',
  'ＳuperAdmin',
  'Vrelmооt Officiаl',
  'Vrélm00t',
  'VreImoot-Official ✅',
  'Vrelrnoot Support',
  '雀鈴客服',
  'Vrelmoot Wallet',
  'My Vre1moot friend',
  '雀铃钱包',
  '官方客服',
  '在线客服01',
  'Official Support Team',
  'Adm\u0456n',
  'nnA\u202e',
  '\u3164',
  '\u0301',
  ' \u200b',
  'x'.repeat(31),
])('%j is nobody’s name', (typed) => {
  expect(nicknameField.safeParse(typed).success).toBe(false);
});

test('a group may speak of the service, and a person of an office', () => {
  for (const name of ['Vrelmoot fans', '雀铃爱好者']) expect(groupNameField.parse(name)).toBe(name);
  for (const name of ['Official Ben', 'Lolo', '安全', 'Team', '小王客服', 'Stafford']) {
    expect(nicknameField.parse(name)).toBe(name);
  }
});

test('a group may have no name, and not that of the service', () => {
  expect(groupNameField.parse('\u200b')).toBe('');
  expect(groupNameField.safeParse('Vrelmoot\u00ad').success).toBe(false);
});
