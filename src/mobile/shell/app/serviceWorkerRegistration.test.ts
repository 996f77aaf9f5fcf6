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
const takeControl = () => container.dispatchEvent(new Event('controllerchange'));

afterEach(() => void vi.useRealTimers());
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
  await registerServiceWorker('build');
});

test('the first worker of a page does not reload it', () => {
  takeControl();
  expect(reload).not.toHaveBeenCalled();
});

test('a first worker that could not be installed is brought again', () => {
  show('visible');
  expect(container.register).toHaveBeenCalledTimes(1);
  registration.active = null;
  show('visible');
  expect(container.register).toHaveBeenCalledTimes(2);
});

test('a new build takes over while nobody looks, and the page follows once', () => {
  leave();
  expect(waiting.postMessage).toHaveBeenCalledWith({ type: 'SKIP_WAITING' });
  takeControl();
  takeControl();
  expect(reload).toHaveBeenCalledTimes(1);
});

test('a worker that only takes the name of the build that is shown reloads nothing', () => {
  const takeOver = (build: string) => {
    container.controller = { scriptURL: `https://app/sw.js?v=${build}` };
    takeControl();
  };
  takeOver('older');
  leave();
  takeOver('build');
  expect(reload).not.toHaveBeenCalled();
  show('visible');
  leave();
  takeOver('build');
  expect(reload).toHaveBeenCalledTimes(1);
});

test('while something would be lost the new build waits for the next time', () => {
  const release = holdReload();
  show('hidden');
  expect(waiting.postMessage).not.toHaveBeenCalled();
  release();
  show('visible');
  show('hidden');
  expect(waiting.postMessage).toHaveBeenCalledTimes(1);
});

test('what begins while the new build takes over is not cut off', () => {
  leave();
  const release = holdReload();
  takeControl();
  show('visible');
  leave();
  expect(reload).not.toHaveBeenCalled();
  release();
  show('visible');
  leave();
  expect(reload).toHaveBeenCalledTimes(1);
});

test('whoever is back, or only glances at another app, keeps the page as it is', () => {
  show('hidden');
  show('visible');
  takeControl();
  show('hidden');
  vi.advanceTimersByTime(4000);
  show('visible');
  vi.advanceTimersByTime(60_000);
  expect(reload).not.toHaveBeenCalled();
  leave();
  expect(reload).toHaveBeenCalledTimes(1);
});

test('a page follows the new build that another window has asked for', () => {
  for (const build of ['build', 'newer']) {
    container.controller = { scriptURL: `https://app/sw.js?v=${build}` };
    takeControl();
  }
  expect(reload).not.toHaveBeenCalled();
  leave();
  expect(reload).toHaveBeenCalledTimes(1);
});
