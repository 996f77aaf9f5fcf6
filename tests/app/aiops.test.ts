import { expect } from '@playwright/test';
import { test } from '../test';
import { bubble, goBack, openChat, openPhone, tap, write } from './people';
import { startTestPlatform, type TestPlatform } from './platform';

let platform: TestPlatform;
test.beforeAll(async () => {
  platform = await startTestPlatform({ aiPaceSeconds: 0 });
});
test.afterAll(() => platform.stop());

test('an operator sets up AI replies; a friend gets one, and the log leads to it and takes it back', async ({
  browser,
}) => {
  const olive = await openPhone(browser, platform.url, 'olive');
  await tap(olive.getByTestId('tab-me'));
  await tap(olive.getByTestId('mine-ai'));
  await tap(olive.getByTestId('ai-replies'));
  await tap(olive.getByTestId('reply-persona'));
  await tap(olive.getByTestId('persona').filter({ hasText: 'Anders' }).getByRole('button', { name: 'Anders' }));
  await tap(olive.getByTestId('persona-submit'));
  await tap(olive.getByTestId('reply-enabled'));
  // nothing is lost by going back
  await goBack(olive);
  await tap(olive.getByRole('dialog', { name: 'Unsaved changes' }).getByRole('button', { name: 'Save' }));
  await expect(olive.getByText('Saved', { exact: true })).toBeVisible();

  const alice = await openPhone(browser, platform.url, 'alice');
  await openChat(alice, 'Olive Hart');
  await write(alice, 'Hello, what are you doing?');
  // the persona was taught this answer
  const answer = bubble(alice, 'Being ignored by forty thousand bees');
  await expect(answer).toBeVisible();

  await expect(olive.getByTestId('ai-replies')).toContainText('On');
  await tap(olive.getByTestId('ai-all-activity'));
  const log = olive.getByTestId('ai-activity').getByTestId('ai-activity-row');
  await tap(log.filter({ hasText: 'replied to Olive Hart' }).getByRole('button', { name: 'More actions' }));
  await tap(olive.getByText('Open in context'));
  await expect(bubble(olive, 'a story for a longer walk')).toBeVisible();
  await goBack(olive);
  const entry = log.filter({ hasText: 'forty thousand' });
  await tap(entry.getByRole('button', { name: 'More actions' }));
  await tap(olive.getByText('Delete', { exact: true }));
  await tap(olive.getByRole('alertdialog').getByRole('button', { name: 'Delete' }));
  await expect(entry).toContainText('Deleted');
  await expect(answer).toBeHidden();

  await goBack(alice);
  await tap(alice.getByTestId('tab-me'));
  await expect(alice.getByTestId('mine-card')).toBeVisible();
  await expect(alice.getByTestId('mine-ai')).toHaveCount(0);
});
