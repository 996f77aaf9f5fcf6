import { useCallback, useEffect, useRef, useState } from 'react';
import { readErrCode } from '@/api/errorText';
import { createGenerationCounter } from '@/base/singleFlight';
import { diagLog } from '@/diagnostics/diagLog';
import { usePageVisible } from '@/mobile/shell/frame/pageContext';
import { useRetryOnReconnect } from '@/store/contactViews';
import { precheckAccountDeletion } from './accountApi';
import { type DeletionPrecheck, normalizeDeletionPrecheck } from './accountDeletion';

export type PrecheckState = { phase: 'loading' } | { phase: 'error' } | { phase: 'ready'; result: DeletionPrecheck };

/** What stands in the way of a deletion, asked for anew whenever the person comes back to the page while `enabled`. */
export function useDeletionPrecheck(enabled: boolean): { state: PrecheckState; reload: () => Promise<void> } {
  const [state, setState] = useState<PrecheckState>({ phase: 'loading' });
  const requests = useRef(createGenerationCounter());
  const isVisible = usePageVisible();

  const reload = useCallback(async () => {
    const generation = requests.current.bump();
    const show = (next: PrecheckState) => {
      if (requests.current.isCurrent(generation)) setState(next);
    };
    setState({ phase: 'loading' });
    try {
      show({ phase: 'ready', result: normalizeDeletionPrecheck(await precheckAccountDeletion()) });
    } catch (error) {
      diagLog(`accountDeletion: precheck failed: ${readErrCode(error) ?? String(error)}`, 'warn');
      show({ phase: 'error' });
    }
  }, []);

  useEffect(() => {
    if (enabled && isVisible) void reload();
  }, [enabled, isVisible, reload]);
  useRetryOnReconnect(enabled && state.phase === 'error', reload);
  return { state, reload };
}
