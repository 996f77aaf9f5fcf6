import { expect } from '@playwright/test';
import { test } from '../test';
import { bubble, openChat, openPhone, write } from './people';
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
  await olive.getByTestId('tab-me').click();
  await olive.getByTestId('mine-ai').click();
  await olive.getByTestId('ai-replies').click();
  await olive.getByTestId('reply-persona').click();
  await olive.getByTestId('persona').filter({ hasText: 'Anders' }).getByRole('button', { name: 'Anders' }).click();
  await olive.getByTestId('persona-submit').click();
  await olive.getByTestId('reply-enabled').click();
  // nothing is lost by going back
  await olive.goBack();
  await olive.getByRole('dialog', { name: 'Unsaved changes' }).getByRole('button', { name: 'Save' }).click();
  await expect(olive.getByText('Saved', { exact: true })).toBeVisible();

  const alice = await openPhone(browser, platform.url, 'alice');
  await openChat(alice, 'Olive Hart');
  await write(alice, 'Hello, what are you doing?');
  // the persona was taught this answer
  const answer = bubble(alice, 'Being ignored by forty thousand bees');
  await expect(answer).toBeVisible();

  await expect(olive.getByTestId('ai-replies')).toContainText('On');
  await olive.getByTestId('ai-all-activity').click();
  const log = olive.getByTestId('ai-activity').getByTestId('ai-activity-row');
  await log.filter({ hasText: 'replied to Olive Hart' }).getByRole('button', { name: 'More actions' }).click();
  await olive.getByText('Open in context').click();
  await expect(bubble(olive, 'a story for a longer walk')).toBeVisible();
  await olive.goBack();
  const entry = log.filter({ hasText: 'forty thousand' });
  await entry.getByRole('button', { name: 'More actions' }).click();
  await olive.getByText('Delete', { exact: true }).click();
  await olive.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await expect(entry).toContainText('Deleted');
  await expect(answer).toBeHidden();

  await alice.goBack();
  await alice.getByTestId('tab-me').click();
  await expect(alice.getByTestId('mine-card')).toBeVisible();
  await expect(alice.getByTestId('mine-ai')).toHaveCount(0);
});
