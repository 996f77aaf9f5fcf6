/*
 * Checks the words of official notices against a few English resources set up once for all cases:
 * the choice of language, the reasons for a refused deletion, and the text of a login code. Only
 * keys that these resources hold can be expected as words.
 */
import { beforeAll, expect, test } from 'vitest';
import { i18n } from '@/i18n/i18n';
import { noticeTimeText, resolveOfficialNotice } from './noticeTexts';

beforeAll(() =>
  i18n.init({
    lng: 'en-US',
    resources: {
      'en-US': {
        translation: {
          officialNotice: { accountDeletionBlocked: 'Not yet: {{items}}', accountDeletionRejected: 'No: {{reason}}' },
          accountDeletion: { title: 'Delete account', blocker: { groupOwnerShort: 'groups', walletBalance: 'money' } },
          official: { deviceVerifyCode: { title: 'Code', body: '{{deviceName}}, {{region}}, {{time}}', note: 'note' } },
        },
      },
    },
  }),
);

const locales = { 'zh-CN': { title: '你好' }, en: { title: 'Hello', content: 'there' } };

// The tags differ in region, case and separator on purpose; a notice without content must give ''
// and not undefined.
test.each([
  ['in the language of the app', { locales }, 'en-GB', 'Hello', 'there'],
  ['in another form of its tag', { locales }, 'zh_cn', '你好', ''],
  ['in its own default language', { locales, defaultLocale: 'en' }, 'fr', 'Hello', 'there'],
  ['without any words for the language', { locales, title: 'Fallback' }, 'fr', 'Fallback', ''],
  ['that is no record', 'x', 'en', '', ''],
])('a notice %s', (_, data, language, title, content) => {
  expect(resolveOfficialNotice(data, language)).toEqual({ title, content });
});

test('a refused deletion lists the reasons that the app knows', () => {
  // The blank reason must not win over the codes, and 'toString' and 7 must both drop out.
  const params = { reason: ' ', codes: ['group_owner', 'toString', 'wallet_balance', 7] };
  const notice = { i18nKey: 'account_deletion_rejected', params };
  expect(resolveOfficialNotice(notice, 'en-US').content).toBe('Not yet: groups; money');
  // i18n still speaks English here: the language argument changes only the separator.
  expect(resolveOfficialNotice(notice, 'zh-CN').content).toBe('Not yet: groups、money');
});

test('the text of a login code never holds the code', () => {
  // Months count from 0, so 2 is March; built and printed in local time, the result holds in any
  // time zone.
  const requestedAt = new Date(2001, 2, 7, 9, 5).getTime();
  // The time comes as text here, and the braces in the device name must survive instead of being
  // filled in.
  const params = { code: '123456', deviceName: 'Phone {{time}}', region: 'Riga', requestedAt: `${requestedAt}` };
  const { content } = resolveOfficialNotice({ i18nKey: 'device_verify_code', params }, 'en-US');
  expect(content).toBe('Phone {{time}}, Riga, 2001-03-07 09:05\nnote');
  expect(noticeTimeText(requestedAt, requestedAt)).toBe('03-07 09:05');
});
