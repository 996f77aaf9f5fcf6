import { useCallback, useEffect, useMemo, useState } from 'react';
import { type SessionPhase, useSessionPhase } from '@/auth/useSessionPhaseStore';
import { afterFrames, afterPaint, runWhenIdle } from '@/base/timers';
import { bootMark } from '@/mobile/perf/bootMark';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { useServiceWorkerDisplayNames } from '@/notifications/useServiceWorkerDisplayNames';
import { useConversationStore } from '@/store/useConversationStore';
import { removeBootLayer } from './bootLayer';
import { subscribeLaunchTargets, takeLaunchTarget } from './deepLinks';
import { LazyScreen } from './LazyScreen';
import { screenSource } from './lazyScreens';
import { mainAreaSource, preloadMainArea } from './mainAreaModule';
import { PageErrorBoundary } from './PageErrorBoundary';
import { requestPersistentStorage } from './serviceWorkerRegistration';

export type RenderMode = 'boot' | 'main' | 'login';

/** What the sign-in phase shows: only the brand layer, the signed-in app or the sign-in screens. */
export function renderModeOf(phase: SessionPhase): RenderMode {
  if (phase.kind === 'ready' || phase.kind === 'terminated') return 'main';
  return phase.kind === 'signingIn' && phase.via === 'restore' ? 'boot' : 'login';
}

const NO_PROPS = {};

/** Opens the invite links that arrive while the user is signed in, and the one that waited. */
function useInviteLinks(ready: boolean): void {
  useEffect(() => {
    if (!ready) return;
    const openPending = () => {
      const target = takeLaunchTarget();
      if (target) pushPage(`/join-group/${encodeURIComponent(target.token)}`);
    };
    openPending();
    return subscribeLaunchTargets(openPending);
  }, [ready]);
}

/** The brand layer goes when there is something to see: the sign-in screen, or the main area with its chats. */
function useBootLayer(mode: RenderMode, listShown: boolean): void {
  useEffect(() => {
    if (mode !== 'login' && !listShown) return;
    void removeBootLayer();
    if (listShown) return afterPaint(() => bootMark('web:list-painted'));
    return afterFrames(1, () => bootMark('web:login-painted'));
  }, [mode, listShown]);
}

export function AppRoot() {
  const { phase } = useSessionPhase();
  const mode = renderModeOf(phase);
  const ready = phase.kind === 'ready';
  const hasConversations = useConversationStore(({ conversationList }) => conversationList.length > 0);
  const listLoaded = useConversationStore(({ conversationListLoaded }) => conversationListLoaded);
  const [mounted, setMounted] = useState(false);
  const onMounted = useCallback(() => setMounted(true), []);
  const mainAreaProps = useMemo(() => ({ onMounted }), [onMounted]);

  useServiceWorkerDisplayNames(ready);
  useInviteLinks(ready);
  useBootLayer(mode, mode === 'main' && hasConversations && mounted);

  useEffect(() => {
    if (listLoaded) return afterPaint(() => bootMark('web:list-live-painted'));
  }, [listLoaded]);

  useEffect(() => {
    if (mode === 'boot') preloadMainArea();
    if (mode === 'login') return runWhenIdle(preloadMainArea);
  }, [mode]);

  useEffect(() => {
    if (ready) void requestPersistentStorage();
  }, [ready]);

  if (mode === 'boot') return null;
  if (mode === 'main') {
    return (
      <PageErrorBoundary key="main">
        <LazyScreen source={mainAreaSource} props={mainAreaProps} />
      </PageErrorBoundary>
    );
  }
  const screen = phase.kind === 'needPasswordChange' ? 'ForcedChangePasswordPage' : 'AuthFlowHost';
  return (
    <PageErrorBoundary key={screen}>
      <LazyScreen source={screenSource(screen)} props={NO_PROPS} />
    </PageErrorBoundary>
  );
}
