import { useEffect } from 'react';
import { useSessionPhase } from '@/auth/useSessionPhaseStore';
import { subscribeCallActions } from '@/notifications/callActions';
import { handleNativeCallAction, loadedCallOverlay, setCallsEnabled, tearDownCall } from './callHost';
import { useCallUi } from './useCallStore';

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

  // not by `lazy`: React would hold the first call back for 300 ms
  const CallOverlay = loadedCallOverlay();
  return CallOverlay && ui && ui.phase !== 'ended' ? <CallOverlay ui={ui} /> : null;
}
