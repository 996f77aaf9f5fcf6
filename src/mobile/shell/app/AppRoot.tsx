import { useCallback, useEffect, useMemo, useState } from 'react';
import { AuthFlowHost } from '@/auth/AuthFlowHost';
import { type SessionPhase, useSessionPhase } from '@/auth/useSessionPhaseStore';
import { afterFrames, afterPaint, runWhenIdle } from '@/base/timers';
import { readStoredSession } from '@/im/session/storedSession';
import { bootMark } from '@/mobile/perf/bootMark';
import { closeLayers } from '@/mobile/shell/frame/backHandlers';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { useServiceWorkerDisplayNames } from '@/notifications/useServiceWorkerDisplayNames';
import { unansweredInvite } from '@/store/unansweredInvite';
import { useConversationStore } from '@/store/useConversationStore';
import { removeBootLayer } from './bootLayer';
import { subscribeLaunchTargets, takeLaunchTarget } from './deepLinks';
import { LazyScreen, type ScreenSource } from './LazyScreen';
import { lazyPage, loadedPage } from './lazyPage';
import { mainAreaSource, preloadMainArea } from './mainAreaModule';
import { PageErrorBoundary } from './PageErrorBoundary';
import { requestPersistentStorage } from './serviceWorkerRegistration';

type RenderMode = 'boot' | 'main' | 'login';

/** What the sign-in phase shows: only the brand layer, the signed-in app or the sign-in screens. */
function renderModeOf(phase: SessionPhase): RenderMode {
  if (phase.kind === 'ready' || phase.kind === 'terminated') return 'main';
  return phase.kind === 'signingIn' && phase.via === 'restore' ? 'boot' : 'login';
}

const NO_PROPS = {};
/** Whoever has to sign in waits for nothing more than this page. */
const authFlow = loadedPage(AuthFlowHost);
const forcedPasswordChange = lazyPage(() => import('@/auth/ForcedChangePasswordPage'));
const loginScreenOf = (phase: SessionPhase) => (phase.kind === 'needPasswordChange' ? forcedPasswordChange : authFlow);

/** Loads the chats while the texts are on their way; whoever has to sign in gets them behind the sign-in page. */
export function preloadFirstScreen(): void {
  if (readStoredSession()) preloadMainArea();
}

/** Opens the invite links that arrive while the user is signed in, and the one that waited. */
function useInviteLinks(ready: boolean): void {
  useEffect(() => {
    if (!ready) return;
    const openPending = (otherwise = '') => {
      const token = takeLaunchTarget()?.token ?? otherwise;
      if (token) pushPage(`/join-group/${encodeURIComponent(token)}`);
    };
    openPending(unansweredInvite.read());
    return subscribeLaunchTargets(() => {
      closeLayers();
      openPending();
    });
  }, [ready]);
}

/** The brand layer goes when there is something to see: the sign-in screen, or the main area with its chats. */
function useBootLayer(loginScreen: ScreenSource | undefined, listShown: boolean): void {
  useEffect(() => {
    if (!listShown) return;
    void removeBootLayer();
    return afterPaint(() => bootMark('web:list-painted'));
  }, [listShown]);

  useEffect(() => {
    if (!loginScreen) return;
    let cancel = () => {};
    let gone = false;
    const onArrived = () => {
      if (gone) return;
      void removeBootLayer();
      cancel = afterFrames(1, () => bootMark('web:login-painted'));
    };
    loginScreen.load().then(onArrived, onArrived);
    return () => {
      gone = true;
      cancel();
    };
  }, [loginScreen]);
}

export function AppRoot() {
  const { phase } = useSessionPhase();
  const mode = renderModeOf(phase);
  const ready = phase.kind === 'ready';
  const loginScreen = mode === 'login' ? loginScreenOf(phase) : undefined;
  const hasConversations = useConversationStore(({ conversationList }) => conversationList.length > 0);
  const listLoaded = useConversationStore(({ conversationListLoaded }) => conversationListLoaded);
  const [mounted, setMounted] = useState(false);
  const onMounted = useCallback(() => setMounted(true), []);
  const mainAreaProps = useMemo(() => ({ onMounted }), [onMounted]);

  useServiceWorkerDisplayNames(ready);
  useInviteLinks(ready);
  useBootLayer(loginScreen, mode === 'main' && hasConversations && mounted);

  useEffect(() => {
    if (listLoaded) return afterPaint(() => bootMark('web:list-live-painted'));
  }, [listLoaded]);

  useEffect(() => {
    if (mode === 'login') return runWhenIdle(preloadMainArea);
  }, [mode]);

  useEffect(() => {
    if (ready) void requestPersistentStorage();
  }, [ready]);

  if (mode === 'boot') return null;
  return (
    <PageErrorBoundary key={loginScreen === forcedPasswordChange ? 'password' : mode}>
      {loginScreen ? (
        <LazyScreen source={loginScreen} props={NO_PROPS} />
      ) : (
        <LazyScreen source={mainAreaSource} props={mainAreaProps} />
      )}
    </PageErrorBoundary>
  );
}
