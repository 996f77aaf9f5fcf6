import { expect, test, vi } from 'vitest';

vi.mock('@/i18n/i18n', () => ({ i18n: { language: 'en-US', on: () => {}, off: () => {} } }));

import { postShowDetailToServiceWorker } from './serviceWorkerBridge';

test('the first worker of a browser learns what it must know, however long it takes to install', async () => {
  vi.useFakeTimers();
  const postMessage = vi.fn();
  let finishInstalling = (_: object) => {};
  const ready = new Promise((resolve) => (finishInstalling = resolve));
  vi.stubGlobal('navigator', { serviceWorker: { controller: null, ready } });
  const posted = postShowDetailToServiceWorker(true);
  await vi.advanceTimersByTimeAsync(60_000);
  finishInstalling({ active: { postMessage } });
  await posted;
  expect(postMessage).toHaveBeenCalledWith({ type: 'VREL_SET_SHOW_DETAIL', showDetail: true });
});
