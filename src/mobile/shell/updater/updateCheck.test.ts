/*
 * Checks that a manual update check ends with an error toast when the service worker's update
 * never answers.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { useFeedbackStore } from '@/ui/useFeedbackStore';
import { checkForUpdateManually } from './updateCheck';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('whoever asks for an update on a dead line hears that it did not work', async () => {
  vi.useFakeTimers();
  // Never settles, so only the time limit in updateCheck can end the wait.
  const update = () => new Promise<void>(() => {});
  vi.stubGlobal('navigator', { serviceWorker: { getRegistration: async () => ({ update }) } });
  const said: (string | undefined)[] = [];
  onTestFinished(useFeedbackStore.subscribe(({ toast }) => void said.push(toast?.text)));
  void checkForUpdateManually();
  // Well past the ten seconds allowed for an answer.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(said).toContain('networkRequestFailed');
});
