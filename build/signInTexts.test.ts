import { expect, test } from 'vitest';
import { signInTexts } from './signInTexts';

test.each(['en', 'zh'])('the small pack %s is enough to choose a new password before the chats', (language) => {
  const load = signInTexts().load as unknown as (id: string) => string;
  const pack = load(`\0virtual:sign-in-texts/${language}`);
  expect(pack).toContain('"uirChangePasswordForcedBanner"');
  expect(pack).toContain('"uirChangePasswordForcedLogoutHint"');
});
