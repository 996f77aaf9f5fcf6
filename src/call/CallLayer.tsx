import { lazy, Suspense, useEffect } from 'react';
import { useSessionPhase } from '@/auth/useSessionPhaseStore';
import { subscribeCallActions } from '@/notifications/callActions';
import { handleNativeCallAction, setCallsEnabled, tearDownCall } from './callHost';
import { useCallUi } from './useCallStore';

/** Here by the time there is a call: both are loaded together. */
const CallOverlay = lazy(async () => ({ default: (await import('./CallOverlay')).CallOverlay }));

/** Makes calls possible and shows the current one. */
export function CallLayer() {
  const ui = useCallUi();
  const { phase } = useSessionPhase();
  const isOver = phase.kind === 'terminated';

  useEffect(() => {
    setCallsEnabled(true);
    const stopActions = subscribeCallActions(handleNativeCallAction);
    return () => {
      stopActions();
      setCallsEnabled(false);
    };
  }, []);

  useEffect(() => {
    if (isOver) tearDownCall();
  }, [isOver]);

  if (!ui || ui.phase === 'ended') return null;
  return (
    <Suspense fallback={null}>
      <CallOverlay ui={ui} />
    </Suspense>
  );
}
