import { type Browser, expect, type Page } from '@playwright/test';
import { test } from '../test';
import { type Gateway, startGateway } from './gateway';
import { leaveChat, openChat, openPhone } from './people';
import { DEMO_PASSWORD, startTestPlatform, type TestPlatform } from './platform';

let platform: TestPlatform;
let gateway: Gateway;
test.beforeAll(async () => {
  platform = await startTestPlatform({ reviewSeconds: 1 });
  gateway = await startGateway(platform.url);
});
test.afterAll(() => {
  gateway.stop();
  return platform.stop();
});

const PIN = '271828';
const signIn = (browser: Browser, account: string) => openPhone(browser, gateway.url, account);

/** By the keyboard: the dots take it. */
async function typePin(page: Page, pin = PIN, place = 'paypwd-sheet'): Promise<void> {
  const dots = page.getByTestId(place).getByTestId('paypwd-dots');
  await expect(dots).toHaveAttribute('data-filled', '0');
  await dots.press(pin[0] ?? '');
  for (const digit of pin.slice(1)) await page.keyboard.press(digit);
}

const pinFlow = (page: Page) => page.getByTestId('paypwd-flow');

async function typeNewPin(page: Page, pin: string): Promise<void> {
  for (const step of ['newPin', 'confirm']) {
    await expect(pinFlow(page)).toHaveAttribute('data-step', step);
    await typePin(page, pin, 'paypwd-flow');
  }
}

/** The page that opens for whoever has no PIN yet, or forgot it. */
async function choosePin(page: Page, pin = PIN): Promise<void> {
  await pinFlow(page).getByLabel('Login password').fill(DEMO_PASSWORD);
  await page.keyboard.press('Enter');
  await typeNewPin(page, pin);
}

async function openMoneyForm(page: Page, entry: 'Red packet' | 'Transfer'): Promise<void> {
  await page.getByRole('button', { name: 'More actions' }).click();
  await page.getByRole('button', { name: entry, exact: true }).click();
}

async function confirmMoney(page: Page): Promise<void> {
  await page.getByTestId('money-send').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Confirm' }).click();
}

const transferCard = (page: Page, amount: string) => page.getByRole('group', { name: amount });

test('money whose answer got lost on its way is paid once, unless the same is wanted once more', async ({
  browser,
}) => {
  const [alice, ben] = await Promise.all([signIn(browser, 'alice'), signIn(browser, 'ben')]);
  await Promise.all([openChat(alice, 'Ben Castor'), openChat(ben, 'Alice Moor')]);
  await openMoneyForm(alice, 'Transfer');
  await alice.getByLabel('Amount').fill('12.34');
  await confirmMoney(alice);
  gateway.spoil({ part: '/wallet/paypwd/set', answer: 'lost' });
  await choosePin(alice, '314159');
  await expect(pinFlow(alice)).toContainText('Your connection is unstable');
  await typeNewPin(alice, PIN);

  gateway.spoil({ part: '/wallet/transfer', answer: 'signInPage' });
  await typePin(alice);
  await expect(alice.getByText('Network unstable, confirming the result')).toBeVisible();
  await expect(transferCard(ben, '$12.34')).toHaveCount(1);
  await alice.reload();

  await openMoneyForm(alice, 'Transfer');
  await alice.getByLabel('Amount').fill('12.34');
  await confirmMoney(alice);
  await typePin(alice);
  await expect(alice.getByRole('alertdialog')).toContainText('$12.34 to Ben Castor was already paid at');
  await expect(transferCard(ben, '$12.34')).toHaveCount(1);
  await alice.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await confirmMoney(alice);
  await typePin(alice);
  await expect(transferCard(ben, '$12.34')).toHaveCount(2);

  await openMoneyForm(alice, 'Red packet');
  await alice.getByLabel('Total amount').fill('0.56');
  gateway.spoil({ part: '/wallet/packet/send', answer: 'badGateway' });
  await confirmMoney(alice);
  await typePin(alice);
  await expect(alice.getByText('Network unstable, confirming the result')).toBeVisible();
  await confirmMoney(alice);
  await typePin(alice);
  await expect(alice.getByText('This red packet was already sent')).toBeVisible();
  await expect(ben.getByRole('button', { name: 'Best wishes!' })).toHaveCount(1);
});

test('a red packet changes on the screens of all who look at it', async ({ browser }) => {
  const [ben, chen, alice] = await Promise.all(['ben', 'chen', 'alice'].map((account) => signIn(browser, account)));
  if (!ben || !chen || !alice) return;
  await Promise.all([ben, chen, alice].map((page) => openChat(page, 'Sunday Hikers')));
  await openMoneyForm(ben, 'Red packet');
  await ben.getByLabel('Total amount').fill('3');
  await ben.getByLabel('Number of packets').fill('2');
  await ben.getByLabel('Add a message').fill('Tea for two');
  await confirmMoney(ben);
  await choosePin(ben);
  await typePin(ben);

  const card = (page: Page) => page.getByRole('button', { name: 'Tea for two' });
  for (const page of [chen, ben]) {
    await card(page).click();
    await page.getByTestId('packet-open-knob').click();
    await expect(page.getByTestId('packet-detail-mine')).toContainText('$');
  }
  await expect(ben.getByTestId('packet-detail-progress')).toContainText('2 of 2 claimed');
  await expect(card(alice)).toContainText('All claimed');
  await card(alice).click();
  await expect(alice.getByTestId('packet-claim')).toHaveCount(2);
  await leaveChat(chen);
  await expect(card(chen)).toContainText('Claimed');
});

test('coins come in and go out again, with a PIN that was forgotten on the way', async ({ browser }) => {
  const olive = await signIn(browser, 'olive');
  const openWallet = async () => {
    await olive.getByTestId('tab-me').click();
    await olive.getByTestId('mine-wallet').click();
  };
  await openWallet();
  await expect(olive.getByTestId('wallet-balance')).toHaveText('$500.00');
  await olive.getByTestId('wallet-deposit').click();
  await olive.getByRole('radio', { name: 'USDT' }).click();
  await olive.getByRole('radio', { name: 'Solana' }).click();
  await olive.getByTestId('deposit-amount').fill('50');
  await olive.getByTestId('deposit-submit').click();
  await olive.getByRole('alertdialog').getByRole('button', { name: 'Create deposit request' }).click();
  await expect(olive.getByTestId('deposit-pay-amount-value')).toContainText(/^50\.\d+ USDT$/);

  await olive.goto(gateway.url);
  await openChat(olive, 'Vrelmoot Official');
  const notice = olive.getByText(/enter this transaction hash/);
  const hash = /TEST\w+/.exec(await notice.innerText())?.[0] ?? '';
  await leaveChat(olive);
  await openWallet();
  await olive.getByTestId('wallet-deposit').click();
  await olive.getByRole('button', { name: 'Deposit history' }).click();
  await olive.getByTestId('deposit-order-row').click();
  await olive.getByTestId('deposit-hash').fill(hash);
  await olive.getByTestId('deposit-submit').click();
  await olive.getByTestId('deposit-result').getByRole('button', { name: 'Done' }).click();
  await expect(olive.getByTestId('deposit-order-row')).toContainText('Credited');

  await olive.goto(gateway.url);
  await openWallet();
  await expect(olive.getByTestId('wallet-balance')).toContainText('$550.');
  await olive.getByTestId('wallet-withdraw').click();
  await olive.getByTestId('withdraw-address').click();
  await olive.getByTestId('payout-add').click();
  await olive.getByRole('radio', { name: 'Solana' }).click();
  await olive.getByLabel('Address', { exact: true }).fill('TEST-olive-savings');
  await olive.getByTestId('payout-save').click();
  await olive.getByTestId('payout-row-main').click();
  await olive.getByTestId('withdraw-amount').fill('100');
  await olive.getByTestId('withdraw-submit').click();
  await olive.getByRole('alertdialog').getByRole('button', { name: 'Confirm' }).click();
  await choosePin(olive);
  await typePin(olive, '000001');
  await expect(olive.getByTestId('paypwd-sheet').getByTestId('paypwd-error')).toHaveText(
    'Incorrect PIN. 4 attempts left.',
  );
  await olive.getByTestId('paypwd-forgot').click();
  // No hand is faster than the sheet that slides away: what is typed next is meant for the one after it.
  await expect(olive.getByTestId('paypwd-sheet')).toHaveCount(0);
  await choosePin(olive, '314159');
  gateway.spoil({ part: '/wallet/withdraw/apply', answer: 'empty' });
  await typePin(olive, '314159');
  await expect(olive.getByText('Check Transactions to see')).toBeVisible();
  await olive.getByTestId('withdraw-submit').click();
  await olive.getByRole('alertdialog').getByRole('button', { name: 'Confirm' }).click();
  await typePin(olive, '314159');
  await expect(olive.getByTestId('withdraw-result')).toContainText('No duplicate charge');
  await olive.getByTestId('withdraw-result').getByRole('button', { name: 'Done' }).click();
  // nor than the page
  await expect(olive.getByTestId('withdraw-result')).toHaveCount(0);
  await expect(olive.getByTestId('wallet-balance')).toContainText('$450.');
  await expect(olive.getByTestId('wallet-frozen')).toHaveCount(0);
  await olive.getByRole('button', { name: 'Transactions' }).click();
  await expect(olive.getByTestId('bill-amount').first()).toHaveText('Paid out $99.00');
});
