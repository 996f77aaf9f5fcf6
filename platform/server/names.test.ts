/*
 * Runs the name fields against tables of typed names: what nicknameField stores, what it refuses,
 * and where groupNameField allows more. Signs that nobody can see are written as escapes. The
 * stored form is compared through parse, while for refusals only the success flag of safeParse
 * counts, not which rule refused.
 */
import { expect, test } from 'vitest';
import { groupNameField, nicknameField } from './names';

test.each([
  ['Ben\u2060 Castor', 'Ben Castor'],
  [' Ben\u00a0Castor\u200b ', 'Ben Castor'],
  ['👩‍👩‍👧 ❤️ 1️⃣', '👩‍👩‍👧 ❤️ 1️⃣'],
  ['🏴󠁧󠁢󠁥󠁮󠁧󠁿 Ann', '🏴󠁧󠁢󠁥󠁮󠁧󠁿 Ann'],
  ['علی\u200cرضا', 'علی\u200cرضا'],
  // a badge is the service's to give
  ['Ann ✔️', 'Ann'],
  ['✅ Ann ☑', 'Ann'],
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
  'The Support Team',
  'Adm\u0456n',
  '客服小王',
  '客服 Anna',
  'Customer Service Anna',
  '安全中心小王',
  '客服专员小美01',
  '管理員阿明',
  'Customer Support',
  '系统通知',
  '系統通知',
  '安全中心',
  '账号安全小助手',
  'Account Security',
  'Login code',
  'nnA\u202e',
  '\u3164',
  '\u0301',
  ' \u200b',
  'x'.repeat(31),
])('%j is nobody’s name', (typed) => {
  expect(nicknameField.safeParse(typed).success).toBe(false);
});

test('a group may speak of the service, and a person of an office', () => {
  for (const name of ['Vrelmoot fans', '雀铃爱好者', '✅ Tasks']) expect(groupNameField.parse(name)).toBe(name);
  const people = ['Official Ben', 'Frau Support', 'Lolo', '安全', 'Team', 'Stafford'];
  // "小王客服" and "Anna 客服" pass because the office stands last; the patterns want it before the
  // name.
  for (const name of [...people, '小王', '小助手', '小王客服', '花店客服', '孔雀铃', '安全系统工程师', 'Anna 客服']) {
    expect(nicknameField.parse(name)).toBe(name);
  }
});

test('a group may have no name, and not that of the service', () => {
  expect(groupNameField.parse('\u200b')).toBe('');
  for (const name of ['Vrelmoot\u00ad', 'The Vrelmoot Team', 'Vrelmoot Security: call Ben', '官方雀铃福利'])
    expect(groupNameField.safeParse(name).success).toBe(false);
});
