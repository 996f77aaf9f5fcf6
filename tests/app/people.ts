/** What people do in the built app, whatever a test is about. */
import type { Browser, BrowserContextOptions, Locator, Page } from '@playwright/test';
import sharp from 'sharp';
import { DEMO_PASSWORD, type TestPlatform } from './platform';
import { translatePage } from './translatePage';

/** From seeing a thing to touching it people take at least this long. */
const AIMING_MS = 250;

/** Nothing slides in or out, and the thing has stood in one place for as long as people take to aim. */
export async function seeResting(thing: Locator): Promise<void> {
  // What leaves the screen may hold a thing of the same name, and the start screen may still lie over this one: unlike a
  // click, a bare finger lands on that.
  await thing.page().waitForFunction(() => !document.querySelector('[data-anim], [data-closing], #vq-boot'));
  const isStillThere = await thing.evaluate(async (element, aimingMs) => {
    const look = () => {
      const { x, y } = element.getBoundingClientRect();
      const isMoving = document.querySelector('[data-anim], [data-closing]') !== null;
      return { place: `${x} ${y}`, isMoving };
    };
    let seen = look();
    for (let since = performance.now(); performance.now() - since < aimingMs; ) {
      // the page's own timers run in order: those that guard against slips end first, however slow the machine is
      await new Promise((resolve) => setTimeout(resolve, 25));
      const now = look();
      if (now.isMoving || now.place !== seen.place) since = performance.now();
      seen = now;
    }
    return element.isConnected;
  }, AIMING_MS);
  if (!isStillThere) await seeResting(thing);
}

/** Taps as people do, whose second tap is never meant for what the first one has brought. */
export async function tap(thing: Locator): Promise<void> {
  await seeResting(thing);
  await thing.click();
}

/** As `tap`, by a key. */
export async function pressKey(thing: Locator, key: string): Promise<void> {
  await seeResting(thing);
  await thing.press(key);
}

/** By the phone's own "back". */
export async function goBack(page: Page): Promise<void> {
  await seeResting(page.locator('body'));
  await page.goBack();
}

/** Begins the page anew, again if the app has called that off: it takes what was closed out of the browser's history. */
export async function reload(page: Page): Promise<void> {
  const isCalledOff = await page.reload().then(
    () => false,
    (error) => {
      if (String(error).includes('ERR_ABORTED')) return true;
      throw error;
    },
  );
  if (isCalledOff) await reload(page);
}

/** Holds a finger on a thing until its menu is there. */
export async function hold(thing: Locator): Promise<void> {
  const page = thing.page();
  await thing.scrollIntoViewIfNeeded();
  await seeResting(thing);
  const box = await thing.boundingBox();
  if (!box) throw new Error('nothing to press');
  const finger = await page.context().newCDPSession(page);
  const touchPoints = [{ x: box.x + box.width / 2, y: box.y + box.height / 2 }];
  await finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints });
  await page.getByRole('dialog').waitFor();
  await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await finger.detach();
}

/** In the menu of what was held. */
export const chooseInMenu = (page: Page, action: string) =>
  tap(page.getByRole('dialog').getByRole('button', { name: action, exact: true }));

export async function holdAndChoose(thing: Locator, action: string): Promise<void> {
  await hold(thing);
  await chooseInMenu(thing.page(), action);
}

/** Chooses a small picture in the menu that a button for one picture opens. */
export async function pickFromAlbum(button: Locator): Promise<void> {
  const page = button.page();
  await tap(button);
  const choosing = page.waitForEvent('filechooser');
  await tap(page.getByText('Album', { exact: true }));
  const picture = sharp({ create: { width: 60, height: 80, channels: 3, background: 'wheat' } }).png();
  await (await choosing).setFiles({ name: 'paper.png', mimeType: 'image/png', buffer: await picture.toBuffer() });
}

/** Fills in the sign-in page that is open; by the keyboard, since two taps within 200 ms are one to a button. */
export async function signIn(page: Page, account: string, password = DEMO_PASSWORD): Promise<void> {
  await page.getByTestId('login-account').fill(account);
  await page.getByTestId('login-password').fill(password);
  await page.getByTestId('login-password').press('Enter');
}

/**
 * Opens the app and signs one of the demo accounts in, until the chats are there. Alice reads the page as it is, all
 * others let the browser translate it: the app has to work both ways.
 */
export async function openApp(page: Page, url: string, account: string): Promise<void> {
  if (account !== 'alice') await page.addInitScript(translatePage);
  await page.goto(url);
  await signIn(page, account);
  await page.getByTestId('conversation-row').first().waitFor();
}

/** A phone of its own, signed in. */
export async function openPhone(
  browser: Browser,
  url: string,
  account: string,
  options?: BrowserContextOptions,
): Promise<Page> {
  const page = await (await browser.newContext(options)).newPage();
  await openApp(page, url, account);
  return page;
}

interface Newcomer {
  account: string;
  nickname: string;
  phone: string;
  locale?: string;
  dark?: boolean;
}

export const NEW_ACCOUNT = { password: 'autumnpath9', answer: 'Rook' };

/** From the sign-in page to a registration that only has to be sent; its security question asks for the first pet. */
export async function fillInRegistration(page: Page, platform: TestPlatform, newcomer: Newcomer): Promise<void> {
  const { account, nickname, phone } = newcomer;
  await tap(page.getByTestId('login-register'));
  const fields = {
    'register-account': account,
    'register-nickname': nickname,
    'register-phone': phone,
    'register-password': NEW_ACCOUNT.password,
    'register-password2': NEW_ACCOUNT.password,
    'register-answer': NEW_ACCOUNT.answer,
    'register-invite': platform.invitation,
  };
  for (const [field, text] of Object.entries(fields)) await page.getByTestId(field).fill(text);
  await tap(page.getByTestId('register-question'));
  await tap(page.getByText(/first pet|第一只宠物/));
  // the middle of the row is a link
  await page.getByTestId('register-agree').check({ position: { x: 10, y: 10 } });
}

/** A new account on a phone of its own. */
export async function signUp(browser: Browser, platform: TestPlatform, newcomer: Newcomer): Promise<Page> {
  const { locale, dark } = newcomer;
  const context = await browser.newContext({ locale });
  if (dark) await context.addInitScript(() => localStorage.setItem('vrel.theme', 'dark'));
  const page = await context.newPage();
  await page.goto(platform.url);
  await fillInRegistration(page, platform, newcomer);
  await tap(page.getByTestId('register-submit'));
  await page.getByTestId('tab-chats').waitFor();
  return page;
}

/** By the avatar: other rows may quote the name. */
export const chatRow = (page: Page, name: string) =>
  page.getByTestId('conversation-row').filter({ has: page.getByRole('img', { name, exact: true }) });
/**
 * By a key: the chats may move at any moment, and a tap that follows its row faster than people can is taken for one on
 * the chat that stood there before.
 */
export async function openChat(page: Page, name: string): Promise<void> {
  await pressKey(chatRow(page, name), 'Enter');
  await page.locator('[data-vq-role="page"][data-visible="true"][data-path^="/chat/"]').waitFor();
}
export const leaveChat = (page: Page) => tap(page.getByRole('button', { name: 'Back', exact: true }));

/** The page that the person looks at, not those below it. */
export const shownPage = (page: Page) => page.locator('[data-vq-role="page"][data-visible="true"]').last();
export const buttonOf = (page: Page, name: string | RegExp) =>
  shownPage(page).getByRole('button', { name, exact: typeof name === 'string' });
export const press = (page: Page, name: string | RegExp) => tap(buttonOf(page, name));

/** in a sheet */
export const choose = (page: Page, name: string) =>
  tap(page.locator('[data-vq-role="sheet"]').getByRole('button', { name, exact: true }));
/** in a dialog */
export const confirm = (page: Page, name: string) =>
  tap(page.getByRole('alertdialog').getByRole('button', { name, exact: true }));

export const bubble = (page: Page, text: string) =>
  page.locator('[data-vq-role="message-bubble"]').filter({ hasText: text });
/** Of the chat on top; another one may lie below it. */
export const composerInput = (page: Page) => page.locator('[data-vq-role="composer-input"]').last();
export const sendButton = (page: Page) => page.locator('[data-vq-role="composer-send"]').last();

export async function write(page: Page, text: string): Promise<void> {
  await composerInput(page).fill(text);
  await tap(sendButton(page));
}

/**
 * Lets the page itself count the time. Its timers run in order, so that all it does within this time is done, however
 * slow the machine is.
 */
export const pageWaits = (page: Page, ms: number) =>
  page.evaluate((time) => new Promise<void>((resolve) => setTimeout(resolve, time)), ms);

/** Holds back what a page asks for at an address, until the result is called. */
export async function holdBack(page: Page, url: string, options?: { times: number }): Promise<() => void> {
  let letGo = () => {};
  const isLetGo = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  await page.route(url, (route) => isLetGo.then(() => route.continue()), options);
  return letGo;
}

/** Whether the phone itself holds a text, to be read without a network. */
export const hasStored = (page: Page, text: string) =>
  page.evaluate(async (wanted) => {
    const name = (await indexedDB.databases()).find((database) => database.name?.endsWith('.sqlite'))?.name;
    if (!name) return false;
    const answerTo = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve, reject) => {
        request.onsuccess = () => resolve(request.result);
        request.onerror = () => reject(request.error);
      });
    const database = await answerTo(indexedDB.open(name));
    const pages: Uint8Array[] = await answerTo(database.transaction('pages').objectStore('pages').getAll());
    database.close();
    return pages.some((bytes) => new TextDecoder().decode(bytes).includes(wanted));
  }, text);
