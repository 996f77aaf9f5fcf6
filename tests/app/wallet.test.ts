import { type Browser, expect, type Page } from '@playwright/test';
import { test } from '../test';
import { type Gateway, startGateway } from './gateway';
import { composerInput, holdBack, leaveChat, openChat, openPhone, pressKey, reload, tap } from './people';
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
  await pressKey(dots, pin[0] ?? '');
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
  const field = pinFlow(page).getByLabel('Login password');
  await field.fill(DEMO_PASSWORD);
  await pressKey(field, 'Enter');
  await typeNewPin(page, pin);
}

async function openMoneyForm(page: Page, entry: 'Red packet' | 'Transfer'): Promise<void> {
  await tap(page.getByRole('button', { name: 'More actions' }));
  await tap(page.getByRole('button', { name: entry, exact: true }));
}

async function confirmMoney(page: Page): Promise<void> {
  await tap(page.getByTestId('money-send'));
  await tap(page.getByRole('alertdialog').getByRole('button', { name: 'Confirm' }));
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
  await reload(alice);

  const note = alice.getByRole('alertdialog');
  await expect(note).toContainText('A transfer of $12.34 was already paid on');
  await tap(note.getByRole('button', { name: 'OK' }));
  await openMoneyForm(alice, 'Transfer');
  await alice.getByLabel('Amount').fill('12.34');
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

test('the form for money opens while the server says nothing of the payee', async ({ browser }) => {
  const chen = await signIn(browser, 'chen');
  await openChat(chen, 'Ben Castor');
  await chen.route('**/wallet/payee/check', () => {});
  const answer = await holdBack(chen, '**/wallet/config');

  await openMoneyForm(chen, 'Transfer');
  const amount = chen.getByLabel('Amount');
  await expect(amount).toBeDisabled();
  await chen.keyboard.type('7, or a bit later');
  answer();
  await amount.fill('7');
  await confirmMoney(chen);
  await choosePin(chen);
  await typePin(chen);
  await expect(transferCard(chen, '$7.00')).toHaveCount(1);
  await expect(composerInput(chen)).toHaveText('');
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
  await pinFlow(ben).getByLabel('Login password').fill('Paper-lantern-9');
  await pressKey(pinFlow(ben).getByLabel('Login password'), 'Enter');
  await expect(pinFlow(ben)).toContainText('Incorrect login password');
  await choosePin(ben);
  await typePin(ben);

  const card = (page: Page) => page.getByRole('button', { name: 'Tea for two' });
  for (const page of [chen, ben]) {
    await tap(card(page));
    await tap(page.getByTestId('packet-open-knob'));
    await expect(page.getByTestId('packet-detail-mine')).toContainText('$');
  }
  await expect(ben.getByTestId('packet-detail-progress')).toContainText('2 of 2 claimed');
  await expect(card(alice)).toContainText('All claimed');
  await tap(card(alice));
  await expect(alice.getByTestId('packet-claim')).toHaveCount(2);
  await leaveChat(chen);
  await expect(card(chen)).toContainText('Claimed');
});

test('coins come in and go out again, with a PIN that was forgotten on the way', async ({ browser }) => {
  const olive = await signIn(browser, 'olive');
  const openWallet = async () => {
    await tap(olive.getByTestId('tab-me'));
    await tap(olive.getByTestId('mine-wallet'));
  };
  await openWallet();
  await expect(olive.getByTestId('wallet-balance')).toHaveText('$500.00');
  await tap(olive.getByTestId('wallet-deposit'));
  await tap(olive.getByRole('radio', { name: 'USDT' }));
  await tap(olive.getByRole('radio', { name: 'Solana' }));
  await olive.getByTestId('deposit-amount').fill('50');
  await tap(olive.getByTestId('deposit-submit'));
  await tap(olive.getByRole('alertdialog').getByRole('button', { name: 'Create deposit request' }));
  await expect(olive.getByTestId('deposit-pay-amount-value')).toContainText(/^50\.\d+ USDT$/);

  await olive.goto(gateway.url);
  await openChat(olive, 'Vrelmoot Official');
  const notice = olive.getByText(/enter this transaction hash/);
  const hash = /TEST\w+/.exec(await notice.innerText())?.[0] ?? '';
  await leaveChat(olive);
  await openWallet();
  await tap(olive.getByTestId('wallet-deposit'));
  await tap(olive.getByRole('button', { name: 'Deposit history' }));
  await tap(olive.getByTestId('deposit-order-row'));
  await olive.getByTestId('deposit-hash').fill(hash);
  await tap(olive.getByTestId('deposit-submit'));
  await tap(olive.getByTestId('deposit-result').getByRole('button', { name: 'Done' }));
  await expect(olive.getByTestId('deposit-order-row')).toContainText('Credited');

  await olive.goto(gateway.url);
  await openWallet();
  await expect(olive.getByTestId('wallet-balance')).toContainText('$550.');
  await tap(olive.getByTestId('wallet-withdraw'));
  await tap(olive.getByTestId('withdraw-address'));
  await tap(olive.getByTestId('payout-add'));
  await tap(olive.getByRole('radio', { name: 'Solana' }));
  await olive.getByLabel('Address', { exact: true }).fill('TEST-olive-savings');
  await tap(olive.getByTestId('payout-save'));
  await tap(olive.getByTestId('payout-row-main'));
  await olive.getByTestId('withdraw-amount').fill('100');
  await tap(olive.getByTestId('withdraw-submit'));
  await tap(olive.getByRole('alertdialog').getByRole('button', { name: 'Confirm' }));
  await choosePin(olive);
  await typePin(olive, '000001');
  await expect(olive.getByTestId('paypwd-sheet').getByTestId('paypwd-error')).toHaveText(
    'Incorrect PIN. 4 attempts left.',
  );
  await tap(olive.getByTestId('paypwd-forgot'));
  await choosePin(olive, '314159');
  gateway.spoil({ part: '/wallet/withdraw/apply', answer: 'empty' });
  await typePin(olive, '314159');
  await expect(olive.getByText('Check Transactions to see')).toBeVisible();
  await tap(olive.getByTestId('withdraw-submit'));
  await tap(olive.getByRole('alertdialog').getByRole('button', { name: 'Confirm' }));
  await typePin(olive, '314159');
  await expect(olive.getByTestId('withdraw-result')).toContainText('No duplicate charge');
  await tap(olive.getByTestId('withdraw-result').getByRole('button', { name: 'Done' }));
  await expect(olive.getByTestId('wallet-balance')).toContainText('$450.');
  await expect(olive.getByTestId('wallet-frozen')).toHaveCount(0);
  await tap(olive.getByRole('button', { name: 'Transactions' }));
  await expect(olive.getByTestId('bill-amount').first()).toHaveText('Paid out $99.00');
});
