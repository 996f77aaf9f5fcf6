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
  'nnA\u202e',
  '\u3164',
  '\u0301',
  ' \u200b',
  'x'.repeat(31),
])('%j is nobody’s name', (typed) => {
  expect(nicknameField.safeParse(typed).success).toBe(false);
});

test('who likes the service may say so', () => {
  for (const name of ['Vrelmoot fans', '雀铃爱好者', 'Official Ben']) expect(nicknameField.parse(name)).toBe(name);
});

test('a group may have no name, and not that of the service', () => {
  expect(groupNameField.parse('\u200b')).toBe('');
  expect(groupNameField.safeParse('Vrelmoot\u00ad').success).toBe(false);
});
