// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { holdReload } from '@/store/reloadHold';
import { registerServiceWorker } from './serviceWorkerRegistration';

const reload = vi.hoisted(() => vi.fn());
vi.mock('@/im/imsdk', () => ({ reloadPage: reload }));

let visibility: DocumentVisibilityState = 'visible';
let container: EventTarget & { controller: object | null; register: () => Promise<object> };
let registration: { active: object | null; waiting: object; update: () => Promise<void> };
let waiting: { postMessage: ReturnType<typeof vi.fn> };

const show = (state: DocumentVisibilityState) => {
  visibility = state;
  document.dispatchEvent(new Event('visibilitychange'));
};
const leave = () => {
  show('hidden');
  vi.advanceTimersByTime(5000);
};
const startPageOf = (build: string) => `<div id="root"></div><script src="./assets/${build}.js"></script>`;
/** A worker that keeps this page for the next start. */
async function takeControl(page = startPageOf('build'), controller: object = {}) {
  vi.stubGlobal('fetch', async () => ({ text: async () => page }));
  container.controller = controller;
  container.dispatchEvent(new Event('controllerchange'));
  await vi.advanceTimersByTimeAsync(0);
}
const NEWER = startPageOf('newer');

const listening = vi.spyOn(document, 'addEventListener');
afterEach(() => {
  for (const [type, listener] of listening.mock.calls) document.removeEventListener(type, listener);
  vi.useRealTimers();
});
beforeEach(async () => {
  vi.useFakeTimers();
  vi.advanceTimersByTime(60_000);
  vi.stubEnv('DEV', false);
  sessionStorage.clear();
  reload.mockClear();
  waiting = { postMessage: vi.fn() };
  registration = { active: {}, waiting, update: async () => {} };
  container = Object.assign(new EventTarget(), { controller: null, register: vi.fn(async () => registration) });
  vi.stubGlobal('navigator', { userAgent: '', serviceWorker: container });
  vi.spyOn(document, 'visibilityState', 'get').mockImplementation(() => visibility);
  show('visible');
  document.head.innerHTML = '<script type="module" src="/assets/build.js"></script>';
  await registerServiceWorker();
});

test('the first worker of a page does not reload it', async () => {
  await takeControl(NEWER);
  leave();
  expect(reload).not.toHaveBeenCalled();
});

test('a first worker that could not be installed is brought again', () => {
  show('visible');
  expect(container.register).toHaveBeenCalledTimes(1);
  registration.active = null;
  show('visible');
  expect(container.register).toHaveBeenCalledTimes(2);
});

test('a new build takes over while nobody looks, and the page follows once', async () => {
  await takeControl();
  leave();
  expect(waiting.postMessage).toHaveBeenCalledWith({ type: 'SKIP_WAITING' });
  await takeControl(NEWER);
  await takeControl(NEWER);
  expect(reload).toHaveBeenCalledTimes(1);
});

test('the page waits until the new worker is ready: WebKit would bring it no further one', async () => {
  await takeControl();
  leave();
  const activating = Object.assign(new EventTarget(), { state: 'activating' });
  await takeControl(NEWER, activating);
  expect(reload).not.toHaveBeenCalled();
  activating.dispatchEvent(new Event('statechange'));
  expect(reload).toHaveBeenCalledTimes(1);
});

test('the page that an update has brought stays until a worker brings another build', async () => {
  await takeControl();
  leave();
  await takeControl();
  await takeControl('<h1>Welcome to our hotel</h1>');
  expect(reload).not.toHaveBeenCalled();
  await takeControl(NEWER);
  expect(reload).toHaveBeenCalledTimes(1);
});

test('while something would be lost the new build waits for the next time', () => {
  const release = holdReload();
  leave();
  expect(waiting.postMessage).not.toHaveBeenCalled();
  release();
  show('visible');
  leave();
  expect(waiting.postMessage).toHaveBeenCalledTimes(1);
});

test('the new build does not take over while a reload brings the next page', () => {
  window.dispatchEvent(new Event('pagehide'));
  show('hidden');
  expect(waiting.postMessage).not.toHaveBeenCalled();
  // somebody goes back to the page, which the browser has kept
  window.dispatchEvent(new Event('pageshow'));
  show('visible');
  show('hidden');
  expect(waiting.postMessage).toHaveBeenCalledTimes(1);
});

test('a page that was loading while the new build took over follows it', async () => {
  container.controller = {};
  vi.stubGlobal('fetch', async () => ({ text: async () => NEWER }));
  await registerServiceWorker();
  leave();
  expect(reload).toHaveBeenCalledTimes(1);
});

test('what begins while the new build takes over is not cut off', async () => {
  await takeControl();
  leave();
  const release = holdReload();
  await takeControl(NEWER);
  show('visible');
  leave();
  expect(reload).not.toHaveBeenCalled();
  release();
  show('visible');
  expect(reload).not.toHaveBeenCalled();
  leave();
  expect(reload).toHaveBeenCalledTimes(1);
});

test('whoever only glances at another app keeps the page as it is', async () => {
  await takeControl();
  show('hidden');
  await takeControl(NEWER);
  vi.advanceTimersByTime(4000);
  show('visible');
  vi.advanceTimersByTime(60_000);
  expect(reload).not.toHaveBeenCalled();
});

test('a page follows the new build that another window has asked for, once it is left', async () => {
  await takeControl();
  await takeControl(NEWER);
  expect(reload).not.toHaveBeenCalled();
  leave();
  expect(reload).toHaveBeenCalledTimes(1);
});

test('a phone that stops the timers of the page gets the new build on the return from a long absence', async () => {
  await takeControl();
  const returnAfter = (minutes: number) => {
    show('hidden');
    vi.setSystemTime(Date.now() + minutes * 60_000);
    show('visible');
  };
  await takeControl(NEWER);
  returnAfter(1);
  expect(reload).not.toHaveBeenCalled();
  returnAfter(6);
  expect(reload).toHaveBeenCalledTimes(1);
});
