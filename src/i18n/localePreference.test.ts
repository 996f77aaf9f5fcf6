// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { effectiveLanguage } from './localePreference';

// A missing follow flag means following the system, so in the last row the stored `zh-CN` loses to
// `en-US`. One Chinese entry anywhere in the list is enough, as in the first row.
test.each([
  ['a Chinese system', ['en-GB', 'zh-Hant-HK'], {}, 'zh-CN'],
  ['a French system', ['fr-FR', 'fr'], {}, 'en-US'],
  ['a chosen language', ['zh-CN'], { IM_LOCALE: 'en-US', IM_LOCALE_FOLLOW_SYSTEM: '0' }, 'en-US'],
  ['a language chosen before following the system', ['en-US'], { IM_LOCALE: 'zh-CN' }, 'en-US'],
])('%s', (_, languages, stored, expected) => {
  vi.spyOn(navigator, 'languages', 'get').mockReturnValue(languages);
  // Storage outlives a row; a leftover choice would decide the next one.
  localStorage.clear();
  for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value);
  expect(effectiveLanguage()).toBe(expected);
});
