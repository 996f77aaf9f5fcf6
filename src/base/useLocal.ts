import { useCallback, useSyncExternalStore } from 'react';
import { onLocalChange, readLocal } from './storage';
import type { StoredKey } from './storedKeys';

/** The entry as it is now, also when another tab changes it. */
export function useLocal(key: StoredKey): string | null {
  const listen = useCallback((run: () => void) => onLocalChange(() => key, run), [key]);
  return useSyncExternalStore(listen, () => readLocal(key));
}
