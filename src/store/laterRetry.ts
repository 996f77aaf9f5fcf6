import { useConnectionStore } from './useConnectionStore';

const WAIT_MAX_MS = 60_000;

/**
 * Tries again later, after a longer wait each time. Nobody tells when a line that was dead for a while lives again without
 * a break; once one was lost, its return tells.
 */
export function createLaterRetry(firstWaitMs: number, retry: () => unknown) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let waitMs = firstWaitMs;
  const stop = () => clearTimeout(timer);
  return {
    /** In place of the try that was planned before. */
    plan(): void {
      stop();
      timer = setTimeout(() => {
        waitMs = Math.min(waitMs * 2, WAIT_MAX_MS);
        if (useConnectionStore.getState().state === 'connected') retry();
      }, waitMs);
    },
    stop,
  };
}
