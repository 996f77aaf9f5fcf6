/*
 * Takes accounts through registration, sign-in, the check of new phones, a password reset and the
 * removal of a phone. A browser context stands for a phone and a second page of it for another
 * tab, which shares its storage. In the two longest tests the steps build on one another: a code
 * is read from a phone that an earlier step signed in, and an answer counts as just used because a
 * step before used it. Lost replies are the other theme: the server has done its work, the app
 * does not know, and trying again must still succeed. As the platform is shared, each registration
 * takes a name and a number of its own.
 */
import { type Browser, expect, type Page, type Route } from '@playwright/test';
import { test } from '../test';
import { fillInRegistration, goBack, NEW_ACCOUNT, openChat, reload, signIn, signUp, tap } from './people';
import { startTestPlatform, type TestPlatform } from './platform';

const ACCOUNT = 'maren9';
const PHONE = '13812345678';
const { password: PASSWORD, answer: ANSWER } = NEW_ACCOUNT;
const NEW_PASSWORD = 'winterpath7';

let platform: TestPlatform;
test.beforeAll(async () => {
  // The steps with login codes and security answers count on this option.
  platform = await startTestPlatform({ enforceDevices: true });
});
test.afterAll(() => platform.stop());

/**
 * A new context has empty storage, so the platform meets a phone that it does not know.
 */
async function openUnusedPhone(browser: Browser): Promise<Page> {
  const page = await (await browser.newContext()).newPage();
  await page.goto(platform.url);
  return page;
}

/**
 * The keys are test ids, and the fields are filled in the order in which they are given.
 */
const fillIn = async (page: Page, fields: Record<string, string>) => {
  for (const [field, text] of Object.entries(fields)) await page.getByTestId(field).fill(text);
};
const chooseQuestion = async (page: Page, field: string) => {
  await tap(page.getByTestId(field));
  await tap(page.getByText('What was the name of your first pet?'));
};
/** The first step of a forgotten password, from the sign-in page. */
async function answerForReset(page: Page, phone: string): Promise<void> {
  await page.getByTestId('login-account').fill(phone);
  await tap(page.getByTestId('login-forgot'));
  // The number typed on the sign-in page is carried over and need not be typed again.
  await expect(page.getByTestId('forgot-phone')).toHaveValue(phone);
  await chooseQuestion(page, 'forgot-question');
  await page.getByTestId('forgot-answer').fill(ANSWER);
  await tap(page.getByTestId('forgot-next'));
}
const expectSignedIn = (page: Page) => expect(page.getByTestId('tab-chats')).toBeVisible();

/** How often the app itself asks again for what may come twice. */
const TRIES = 3;

/** The server does what the next request of this kind asks for, and its answers get lost. */
const loseReply = (page: Page, path: string) =>
  page.route(
    `**/account/${path}`,
    async (route: Route) => {
      // Waiting for the server first makes sure that it has acted before the app sees a failure.
      // With TRIES at 3, the first three requests end this way and the fourth gets its reply.
      await route.fetch();
      await route.abort();
    },
    { times: TRIES },
  );

/** What the browser keeps of a session, read as the next user of it could. */
const keptOf = (page: Page, key: string) => page.evaluate((name) => localStorage.getItem(name) ?? '', key);

/** The login code, out of the chats list that the signed-in phone keeps for its next start. */
async function loginCodeOn(page: Page): Promise<string> {
  // Set by the poll and returned after it, as the poll itself hands nothing back.
  let code = '';
  await expect
    .poll(async () => {
      // Values in localStorage are often JSON themselves, so their quotes are escaped once or more
      // after stringify. Without the backslashes, \"code\":\"482913\" reads "code":"482913" and
      // the pattern below fits at any depth.
      const stored = await page.evaluate(() => JSON.stringify({ ...localStorage }).replaceAll('\\', ''));
      // Takes the first six digits stored as a code after the name of the notice. Until the notice
      // has arrived there is no match, the result is empty and the poll goes on.
      code = /"device_verify_code".*?"code":"(\d{6})"/.exec(stored)?.[1] ?? '';
      return code;
    })
    .not.toBe('');
  return code;
}

test('an account from its invitation to a second phone and a phone that is removed', async ({ browser }) => {
  const first = await signUp(browser, platform, { account: ACCOUNT, nickname: 'Maren Holt', phone: PHONE });
  // Opened here because several steps use it, and unknown to the account until the code lets it
  // in.
  const second = await openUnusedPhone(browser);

  await test.step('sign out without a trace', async () => {
    // The page of an account whose password was given by somebody else can only change it or sign out.
    await first.evaluate(() => localStorage.setItem('vrel_must_change_password', '1'));
    // The mark was written behind the app's back, so the page has to start again to take notice of
    // it.
    await reload(first);
    const otherTab = await first.context().newPage();
    await otherTab.goto(platform.url);
    await expect(otherTab.getByTestId('forced-sign-out')).toBeVisible();
    await tap(first.getByTestId('forced-sign-out'));
    // Listening starts before the tap, so that the load which follows the sign-out cannot be
    // missed.
    const isWiped = first.waitForEvent('load');
    await tap(first.getByRole('alertdialog').getByRole('button', { name: 'Sign out' }));
    await isWiped;
    await expect(first.getByTestId('login-account')).toHaveValue(ACCOUNT);
    // keptOf gives an empty text for a key that is gone.
    expect(await keptOf(first, 'vrel_im_token')).toBe('');
    // Nobody touches this tab: it has to notice the sign-out of the other one.
    await expect(otherTab.getByTestId('login-account')).toHaveValue(ACCOUNT);
    await otherTab.close();
  });

  await test.step('let another phone in by the security question while no phone is signed in', async () => {
    // A phone of its own, so that the second one is still unknown when the step with the code
    // needs it.
    const other = await openUnusedPhone(browser);
    await signIn(other, ACCOUNT, PASSWORD);
    await chooseQuestion(other, 'verify-question');
    await other.getByTestId('verify-answer').fill('Crow');
    await tap(other.getByTestId('verify-answer-submit'));
    // The message shows that the wrong answer has been judged before the right one replaces it.
    await expect(other.getByText('Incorrect answer')).toBeVisible();
    await other.getByTestId('verify-answer').fill(ANSWER);
    // by the keyboard: a second tap this soon after the first would be a double tap
    await other.getByTestId('verify-answer').press('Enter');
    await expectSignedIn(other);
    await other.close();
  });

  await test.step('sign in again with the known phone', async () => {
    await signIn(first, ACCOUNT, 'wrongpath1');
    await expect(first.getByText('Incorrect account or password.')).toBeVisible();
    // No code and no question come in between: signing out did not make this phone unknown.
    await signIn(first, ACCOUNT, PASSWORD);
    await expectSignedIn(first);
  });

  await test.step('let a second phone in by the code that the first one shows', async () => {
    await signIn(second, ACCOUNT, PASSWORD);
    await expect(second.getByTestId('verify-code')).toBeVisible();
    // as phones do with what they have put aside while the code was looked up in another app
    await reload(second);
    // without an answer the code stays and can be sent again, although it has done its work
    await loseReply(second, 'device/verify');
    // The code is sent as soon as it is filled in, without a tap on the button, and it is this
    // sending whose replies get lost.
    await second.getByTestId('verify-code').fill(await loginCodeOn(first));
    await expect(second.getByText('Your connection is unstable')).toBeVisible();
    // The same code goes out again. The server has used it already and still has to let this phone
    // in.
    await tap(second.getByTestId('verify-code-submit'));
    await expectSignedIn(second);
  });

  await test.step('remove the second phone', async () => {
    // its chats are there: it is connected and hears of its removal at once
    await expect(second.getByText('Vrelmoot Official').first()).toBeVisible();
    // The token of the first phone lets the test ask in its name, without going through its
    // screens.
    const headers = { token: await keptOf(first, 'vrel_chat_token'), operationID: 'test' };
    const ask = async (path: string, data: object) =>
      (await first.request.post(`${platform.url}/api/account${path}`, { headers, data })).json();
    const { devices } = (await ask('/devices', {})).data;
    // The first entry that is not the asking phone. It has to be the second one, or the notice
    // awaited below would not appear there.
    const other = devices.find(({ current }: { current: boolean }) => !current);
    await ask('/device/remove', { deviceID: other.deviceID });
    await expect(second.getByText('Device removed')).toBeVisible();
    const isWiped = second.waitForEvent('load');
    await tap(second.getByRole('button', { name: 'Sign in again' }));
    await isWiped;
    await expect(second.locator('#login-notice')).toHaveText('This device was signed out from another device');
  });

  await test.step('the answer that let a phone in a moment ago does not also reset the password', async () => {
    // Builds on the step with the security question: the answer has to be the same one and its use
    // recent. The removal has left this phone on the sign-in page, where the reset begins.
    await answerForReset(second, PHONE);
    await expect(second.getByTestId('forgot-notice')).toContainText('This answer has just let a new device in');
  });
});

test('a registration whose reply gets lost is finished after a reload, and its password can be reset', async ({
  browser,
}) => {
  const page = await openUnusedPhone(browser);
  // Set before the form is sent, so that the account exists on the server while the app knows
  // nothing of it.
  await loseReply(page, 'register');
  await fillInRegistration(page, platform, { account: 'liv77', nickname: 'Liv Aas', phone: '13812345679' });
  // who reads what they agree to comes back to all that they have filled in
  await tap(page.getByRole('button', { name: 'Terms of Service' }));
  await expect(page.getByRole('dialog', { name: 'Terms of Service' })).toBeVisible();
  await goBack(page);
  await tap(page.getByTestId('register-submit'));
  await expect(page.getByText('Your connection is unstable')).toBeVisible();
  // The name is taken now, by the person who types it again.
  await page.getByTestId('register-account').fill('liv7');
  await page.getByTestId('register-account').fill('liv77');
  await expect(page.getByTestId('register-submit')).toBeEnabled();
  // After the reload the app leads to the sign-in page with the name filled in, instead of
  // offering the same registration again.
  await reload(page);
  await expect(page.getByText('You may have this account already')).toBeVisible();
  await expect(page.getByTestId('login-account')).toHaveValue('liv77');
  // From here on by the keyboard alone: Tab has to lead from the name to the password, and Enter
  // has to send the form.
  await page.getByTestId('login-account').focus();
  await page.keyboard.press('Tab');
  await page.keyboard.type(PASSWORD);
  await page.keyboard.press('Enter');
  await expectSignedIn(page);

  const other = await openUnusedPhone(browser);
  await test.step('a password that was wrong too often is reset, and the phone stays signed in and hears of it', async () => {
    // Five wrong tries, numbered 0 to 4. The emptied password field shows that a try has been
    // answered; without that wait the next one could overlap it. The sixth, after the loop, has to
    // meet the limit.
    for (let count = 0; count < 5; count++) {
      await signIn(other, '13812345679', 'forgotten');
      await expect(other.getByTestId('login-password')).toHaveValue('');
    }
    await signIn(other, '13812345679', 'forgotten');
    await expect(other.getByText('Too many attempts')).toBeVisible();
    // The limit on sign-ins must not stand in the way of the reset, which is the way out of it.
    await answerForReset(other, '13812345679');
    await fillIn(other, { 'forgot-password': NEW_PASSWORD, 'forgot-password2': NEW_PASSWORD });
    await loseReply(other, 'password/reset/confirm');
    await tap(other.getByTestId('forgot-submit'));
    await expect(other.getByText('Your connection is unstable')).toBeVisible();
    // The password has been reset by now, and asking for the same once more has to end in success
    // and not in an error about a used answer.
    await tap(other.getByTestId('forgot-submit'));
    await tap(other.getByRole('alertdialog').getByRole('button', { name: 'Sign in' }));
    // With a ratio of 1 the whole button has to be in view, not just its edge.
    await expect(other.getByTestId('login-submit')).toBeInViewport({ ratio: 1 });
    // This phone was signed in before the reset. Opening a chat shows that it still is, and the
    // message there tells its owner what happened.
    await openChat(page, 'Vrelmoot Official');
    await expect(page.getByText('Your password was reset on')).toBeVisible();
  });

  await test.step('the phone on which that was done needs a code like any other', async () => {
    await signIn(other, '13812345679', NEW_PASSWORD);
    // The code exists because of the sign-in in the line above, so the two cannot change places.
    const code = await loginCodeOn(page);
    await tap(other.getByTestId('verify-recovery'));
    await tap(other.getByTestId('verify-recovery-submit'));
    await expect(other.getByText('Request submitted')).toBeVisible();
    // The request is still shown after a reload and does not have to be made again.
    await reload(other);
    await expect(other.getByText('Request submitted')).toBeVisible();
    await tap(other.getByRole('button', { name: 'Back to verification' }));
    // Asking for recovery has not used up the code that was read before it.
    await other.getByTestId('verify-code').fill(code);
    await expectSignedIn(other);
  });
});

test('a refusal that comes late leaves people on the screen that they have opened meanwhile', async ({ browser }) => {
  const page = await openUnusedPhone(browser);
  // What the server would send to ask for a code. Applied late, it would pull the person away from
  // the registration.
  const challenge = { challengeID: 'late', sentTo: ['Phone'], codeLength: 6, resendAfterSec: 60 };
  // The empty function is a placeholder until the promise hands over its resolve, which happens at
  // once. Calling answer then lets the held reply go.
  let answer = () => {};
  const isAnswered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  await page.route('**/account/login', async (route) => {
    // The reply waits here while the person goes on to the registration and begins to type.
    await isAnswered;
    await route.fulfill({ json: { errCode: 21501, errMsg: '', errDlt: '', data: challenge } });
  });
  await signIn(page, ACCOUNT, PASSWORD);
  await tap(page.getByTestId('login-register'));
  await page.getByTestId('register-nickname').fill('Maren');
  answer();
  // The button is no longer busy, so the late reply has been dealt with. Checked earlier, the
  // screen would be right simply because nothing had come yet.
  await expect(page.getByTestId('login-submit')).toHaveAttribute('aria-busy', 'false');
  await expect(page.locator('[data-screen="register"]')).toHaveAttribute('data-visible', 'true');
  // what was typed goes only when the person says so, by the phone's own "back" too
  await goBack(page);
  // The first "back" is taken back and the second, further down, is confirmed, so both ends of the
  // question are tried.
  await tap(page.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }));
  await expect(page.getByTestId('register-nickname')).toHaveValue('Maren');
  await page.getByTestId('register-password').fill(PASSWORD);
  // as phones do with what they have put aside while the invitation was looked up in another app
  await reload(page);
  await expect(page.getByTestId('register-nickname')).toHaveValue('Maren');
  // The nickname comes back after the reload, so the form is kept somewhere; the password must not
  // be kept with it in the session's storage.
  expect(await page.evaluate(() => JSON.stringify({ ...sessionStorage }))).not.toContain(PASSWORD);
  await tap(page.getByRole('button', { name: 'Back', exact: true }));
  await tap(page.getByRole('alertdialog').getByRole('button', { name: 'Discard' }));
  await expect(page.locator('[data-screen="login"]')).toHaveAttribute('data-visible', 'true');
});

test('the sign-in screens have all their words before those of the other screens arrive', async ({ browser }) => {
  // The page is made by hand, since openUnusedPhone would load the app before the route below is
  // in place.
  const page = await (await browser.newContext()).newPage();
  // never answered
  await page.route(/\/pack\.en-/, () => {});
  // a text that is missing shows its key
  const shownKeys = () =>
    page.evaluate(() => {
      // Takes the direct children of all elements under the root. Text nodes carry a value, while
      // elements give null, which becomes an empty text and is filtered out.
      const texts = [...document.querySelectorAll('#root *')].flatMap((element) => [...element.childNodes]);
      // Fits a single word that starts in lower case and goes on with a capital or a dot, as
      // "login.title" or "loginTitle" do. "Sign in" does not fit, for its first letter and its
      // space.
      return texts.map((node) => node.nodeValue ?? '').filter((text) => /^[a-z]+[A-Z.][\w.]+$/.test(text));
    });
  await page.goto(platform.url);
  await signIn(page, 'nobody', 'wrong-password-1');
  // Waiting for this text makes sure that the message of a failed sign-in is among the words
  // looked at next.
  await expect(page.getByText('Incorrect account or password.')).toBeVisible();
  expect(await shownKeys()).toEqual([]);
  await tap(page.getByTestId('login-forgot'));
  await expect(page.getByTestId('forgot-phone')).toBeVisible();
  expect(await shownKeys()).toEqual([]);
  await goBack(page);
  await fillInRegistration(page, platform, { account: 'ab', nickname: 'Ann', phone: '1' });
  expect(await shownKeys()).toEqual([]);
});

test('who signs in in one tab is signed in in the other, too', async ({ browser }) => {
  const first = await openUnusedPhone(browser);
  const second = await first.context().newPage();
  await second.goto(platform.url);
  // The second tab has to stand on the sign-in page before anybody signs in; opened later, it
  // would just find the session at its start.
  await expect(second.getByTestId('login-account')).toBeVisible();
  await fillInRegistration(first, platform, { account: 'nora77', nickname: 'Nora Lind', phone: '13812345680' });
  await tap(first.getByTestId('register-submit'));
  await expectSignedIn(first);
  // Without a tap or a reload in this tab, the sign-in has to reach it from the first one.
  await expectSignedIn(second);
});
