/*
 * Puts the signed-in app together: the page stack with its tab bar, the security guard and the
 * call layer. Background work hangs on the effects of MainTabsHost, so it begins when the
 * signed-in area mounts, and the functions those effects return stop it again. Heavier loading is
 * put off until the chats are there and the first frames are drawn, and unsent texts and media are
 * retried after each sync.
 */
import { useEffect } from 'react';
import { SecuritySetupGuard } from '@/auth/SecuritySetupGuard';
import { readLocal } from '@/base/storage';
import { afterFrames, runWhenIdle } from '@/base/timers';
import { CallLayer } from '@/call/CallLayer';
import { preloadCalls } from '@/call/callHost';
import { sendLeftMedia } from '@/conversations/sendLeftMedia';
import { sendLeftTexts } from '@/conversations/sendLeftTexts';
import { startDateLocale } from '@/i18n/dateLocale';
import { restoreCameraCapture, watchCameraResume } from '@/media/cameraRestore';
import { autoCheckForUpdate } from '@/mobile/shell/updater/appUpdate';
import { startMomentsBadge } from '@/moments/momentsBadge';
import { messageSoundPlayer } from '@/notifications/messageSound';
import { offerNotificationsAfterFirstMessage } from '@/notifications/notifyBanner';
import { onSynced } from '@/store/useConnectionStore';
import { useConversationStore } from '@/store/useConversationStore';
import type { MainAreaProps } from './mainAreaModule';
import { renderRoutePage } from './RoutePage';
import { preloadNextPages, preloadTabChunks } from './routeTable';
import { StackView } from './StackView';
import { MainTabBar } from './TabBar';

const WARM_UP_AFTER_MS = 5000;

// Runs once when this module loads, not on each mount.
offerNotificationsAfterFirstMessage();

function warmUp(): void {
  preloadTabChunks();
  void preloadCalls().then(preloadNextPages);
}

/** Loads what is opened next once the chats are there, or after five seconds; gives the function that cancels it. */
function startWarmUp(): () => void {
  // Holds the cancel function of the stage that is pending, first the frames and then the idle
  // wait, so the cleanup stops whichever it is.
  let cancel = () => {};
  const begin = () => {
    // Ends both triggers first, so the timer and the chat list cannot start the warm-up twice.
    stopWaiting();
    cancel = afterFrames(2, () => {
      cancel = runWhenIdle(warmUp, { timeout: 5000, fallback: 1000 });
    });
  };
  const timer = setTimeout(begin, WARM_UP_AFTER_MS);
  const unsubscribe = useConversationStore.subscribe(({ conversationList }) => {
    if (conversationList.length > 0) begin();
  });
  function stopWaiting(): void {
    clearTimeout(timer);
    unsubscribe();
  }
  // The subscription tells only of later changes; chats that are already in the store begin here.
  // It comes last because begin uses the timer and unsubscribe.
  if (useConversationStore.getState().conversationList.length > 0) begin();
  return () => {
    stopWaiting();
    cancel();
  };
}

const tellOfLostPayments = async () => {
  // The wallet code is fetched only when the stored key has a value.
  if (readLocal('vq.openPayments')) await (await import('@/wallet/lostPayments')).settleLostPayments();
};

function MainTabsHost() {
  useEffect(startMomentsBadge, []);
  useEffect(startWarmUp, []);
  useEffect(startDateLocale, []);
  useEffect(() => afterFrames(2, () => void autoCheckForUpdate()), []);
  useEffect(() => {
    messageSoundPlayer.arm();
    return () => messageSoundPlayer.disarm();
  }, []);
  useEffect(() => {
    const sendLeft = () => {
      void sendLeftTexts();
      void sendLeftMedia();
      tellOfLostPayments().catch(() => {}); // its script did not come: again after the next sync
    };
    sendLeft();
    // Another tab may have been closed meanwhile.
    return onSynced(sendLeft);
  }, []);
  useEffect(() => {
    void restoreCameraCapture();
    return watchCameraResume();
  }, []);
  return <StackView renderPage={renderRoutePage} tabBar={<MainTabBar />} />;
}

/** The signed-in app. */
export default function MainArea({ onMounted }: MainAreaProps) {
  // React runs the effects of children first, so those of MainTabsHost have run when onMounted is
  // called.
  useEffect(onMounted, [onMounted]);
  return (
    <>
      <MainTabsHost />
      <SecuritySetupGuard />
      <CallLayer />
    </>
  );
}
