/*
 * Mounts the phone app inside its shell and starts what runs beside the screens. The realtime
 * handlers are registered before the sign-in is restored, so they are in place for whatever that
 * sets off. Unmounting cancels the paint mark and the timer and unregisters the handlers.
 */
import { useEffect } from 'react';
import { restoreSignInAtStart } from '@/auth/session';
import { afterPaint } from '@/base/timers';
import { bootMark } from '@/mobile/perf/bootMark';
import { AppRoot } from './AppRoot';
import { AppShell } from './AppShell';
import { removeBootLayer } from './bootLayer';
import { startShellDeepLinks } from './deepLinks';
import { registerRealtimeHandlers } from './realtimeHandlers';

/** A start that takes longer shows what there is. */
const BOOT_LAYER_FORCE_MS = 8000;

export function App() {
  useEffect(() => {
    bootMark('web:react-mounted');
    const cancelMark = afterPaint(() => bootMark('web:react-first-frame'));
    const timer = setTimeout(() => void removeBootLayer({ force: true }), BOOT_LAYER_FORCE_MS);
    const unregister = registerRealtimeHandlers();
    startShellDeepLinks();
    restoreSignInAtStart();
    return () => {
      cancelMark();
      clearTimeout(timer);
      unregister();
    };
  }, []);

  return (
    <AppShell>
      <AppRoot />
    </AppShell>
  );
}
