import { useCallback, useRef, useState } from 'react';

/** Runs one request at a time: a second tap in the same moment does nothing, and `busy` says that one runs. */
export function useExclusive() {
  const isRunning = useRef(false);
  const [busy, setBusy] = useState(false);

  const run = useCallback(async <T>(task: () => Promise<T>): Promise<T | undefined> => {
    if (isRunning.current) return undefined;
    isRunning.current = true;
    setBusy(true);
    try {
      return await task();
    } finally {
      isRunning.current = false;
      setBusy(false);
    }
  }, []);
  return { busy, run };
}
