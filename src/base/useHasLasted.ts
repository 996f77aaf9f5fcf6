import { useEffect, useState } from 'react';

/** Whether something has been so for this long without a break; with another `attempt` the time begins anew. */
export function useHasLasted(isSo: boolean, ms: number, attempt = 0): boolean {
  const [hasLasted, setHasLasted] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: every attempt has the whole time
  useEffect(() => {
    if (!isSo) return;
    const timer = setTimeout(() => setHasLasted(true), ms);
    return () => {
      clearTimeout(timer);
      setHasLasted(false);
    };
  }, [isSo, ms, attempt]);
  return isSo && hasLasted;
}
