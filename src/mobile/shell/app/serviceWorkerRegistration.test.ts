// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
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
const takeControl = () => container.dispatchEvent(new Event('controllerchange'));

beforeEach(async () => {
  vi.stubEnv('DEV', false);
  sessionStorage.clear();
  reload.mockClear();
  waiting = { postMessage: vi.fn() };
  registration = { active: {}, waiting, update: async () => {} };
  container = Object.assign(new EventTarget(), { controller: null, register: vi.fn(async () => registration) });
  vi.stubGlobal('navigator', { userAgent: '', serviceWorker: container });
  vi.spyOn(document, 'visibilityState', 'get').mockImplementation(() => visibility);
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
  show('hidden');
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
  show('hidden');
  takeOver('build');
  expect(reload).not.toHaveBeenCalled();
  show('visible');
  show('hidden');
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
  show('hidden');
  const release = holdReload();
  takeControl();
  show('visible');
  show('hidden');
  expect(reload).not.toHaveBeenCalled();
  release();
  show('visible');
  show('hidden');
  expect(reload).toHaveBeenCalledTimes(1);
});
