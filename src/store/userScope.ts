import { describeError, diagLog } from '@/diagnostics/diagLog';

const clearings: (() => void)[] = [];

/** Registers what a module has to forget when the signed-in user is gone. */
export function onUserCleared(clear: () => void): void {
  clearings.push(clear);
}

export function runUserCleared(): void {
  for (const clear of clearings) {
    try {
      clear();
    } catch (error) {
      diagLog(`user data not cleared: ${describeError(error)}`, 'error');
    }
  }
}
