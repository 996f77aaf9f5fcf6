/*
 * Answers hiding, showing, network changes, page caches, notification clicks and the death of the
 * IM core by reporting, reconnecting or reloading. Hiding notes the time in hiddenAt; showing
 * reads it and either reloads, when the core is dead or an iOS page was away too long, or wakes,
 * which reports or reconnects depending on the length of the absence. Reconnects after a wake or a
 * cached page share one time gate, while network events go straight to the SDK gate. Once silenced
 * for a reload, visibility and pageshow events are ignored.
 */
import { isDesktopShell } from '@/base/runtime';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { savePreventiveRestore } from '@/diagnostics/preventiveRestore';
import { markCheckpoint, probeWatchdog } from '@/diagnostics/watchdog';
import { onSdkDeath, reloadPage } from '@/im/imsdk';
import { useMessageStore } from '@/messages/useMessageStore';
import { clearAppBadgeQuietly, isPageInUse, onBadgeSet, updateUnreadBadge } from '@/notifications/badges';
import { subscribeDesktopNotificationClick } from '@/notifications/desktopShell';
import { openChatID } from '@/notifications/openChatPath';
import { isReloadHeld } from '@/store/reloadHold';
import { useConnectionStore } from '@/store/useConnectionStore';
import { reportBackgroundStatus } from './backgroundStatus';
import { retryFailedLogin } from './imLogin';
import { KEEPALIVE_MS, scheduleKeepalive, startKeepalive, stopKeepalive } from './keepalive';
import { isSilenced, logWakeStep, notifyNetworkChanged, silenceForReload } from './sdkGate';

/**
 * Smallest distance between two passed triggers. A wake and a pageshow often come together and
 * should reconnect once.
 */
const TRIGGER_GAP_MS = 5000;
const LONG_HIDDEN_MS = 5000;
/**
 * Close together at first and then ever wider, so that both a short stall and one of many seconds
 * show in the log.
 */
const HEARTBEAT_DELAYS_MS = [0, 50, 100, 250, 500, 1000, 2000, 4000, 8000, 16_000];

const isIphoneAgent = () => /iphone|ipad|ipod/i.test(navigator.userAgent);
/** iPads call themselves a Macintosh, but Macs have no touch screen. */
const isIosDevice = () =>
  isIphoneAgent() || (/macintosh/i.test(navigator.userAgent) && (navigator.maxTouchPoints ?? 0) > 1);

/** iOS hands back a page whose connections and timers no longer work after a while in the background. */
const hiddenReloadLimitMs = () => (!isDesktopShell && isIosDevice() ? LONG_HIDDEN_MS : Number.POSITIVE_INFINITY);

type OpenPendingConversation = (source: string, conversationID?: string) => void;

/**
 * Numbers the series, so that lines of two wakes in quick succession can be told apart in the log.
 */
let fenceCount = 0;
let fenceTimers: ReturnType<typeof setTimeout>[] = [];

/** Writes down how late the page's timers run after a wake. */
function armWakeFence(): void {
  // A second wake within 16 seconds would otherwise leave the timers of the first running, and the
  // remover would no longer know them.
  disarmWakeFence();
  try {
    fenceCount += 1;
    const series = fenceCount;
    const startedAt = Date.now();
    const actual = () => `actual+${Date.now() - startedAt}ms`;
    queueMicrotask(() => diagLog(`hb micro #${series} ${actual()}`));
    // Each line holds the planned and the real delay: '+250ms actual+900ms' means that the timer
    // ran 650 ms late.
    fenceTimers = HEARTBEAT_DELAYS_MS.map((delay) =>
      setTimeout(() => diagLog(`hb #${series} +${delay}ms ${actual()}`), delay),
    );
  } catch (error) {
    diagLog(`wake fence arm failed: ${describeError(error)}`, 'warn');
  }
}

function disarmWakeFence(): void {
  fenceTimers.forEach(clearTimeout);
  fenceTimers = [];
}

/** Keeps the session alive over hiding, sleep, lost networks and page caches. Gives the remover. */
export function installWakeHandlers(openPendingConversation: OpenPendingConversation): () => void {
  /** 0 = the page has not been hidden yet */
  let hiddenAt = 0;
  // 0 means that nothing has been triggered yet; the log then shows sinceLast=-1 and the gap is
  // not checked.
  let lastTriggerAt = 0;
  let isCoreDead = false;

  function triggerReconnect(source: string): void {
    if (isSilenced()) return;
    const now = Date.now();
    const sinceLast = lastTriggerAt ? now - lastTriggerAt : -1;
    // With a gap of 5000, a trigger after 4999 ms is dropped and one after 5000 ms passes. Dropped
    // triggers do not move lastTriggerAt, so a stream of them cannot put off the next reconnect
    // for ever.
    if (lastTriggerAt && sinceLast < TRIGGER_GAP_MS) {
      logWakeStep(`trigger[${source}] throttled sinceLast=${sinceLast}ms`);
      return;
    }
    logWakeStep(`trigger[${source}] pass sinceLast=${sinceLast}ms`);
    lastTriggerAt = now;
    markCheckpoint(`before networkStatusChanged[${source}] invoke`);
    logWakeStep(`trigger[${source}] notifyNetworkChanged:before`);
    // Not awaited: the 'returned' line below says that the call gave control back, not that the
    // reconnect is finished.
    void notifyNetworkChanged(source);
    logWakeStep(`trigger[${source}] notifyNetworkChanged:returned`);
  }

  function clearBadgeWhenInUse(): void {
    if (!isDesktopShell && isPageInUse()) void clearAppBadgeQuietly();
  }

  // The order matters. Handlers are silenced and the keepalive stopped first, so that nothing
  // starts new work on a page about to end, and the open chat is saved before the reload, since
  // nothing after it can be relied on to run.
  function reloadPreventively(reason: string): void {
    hiddenAt = 0;
    diagLog(`preventive reload (${reason}, ios=${isIphoneAgent()})`, 'warn');
    silenceForReload();
    stopKeepalive();
    diagLog('preventive reload: handlers silenced');
    savePreventiveRestore(openChatID());
    void reloadPage();
  }

  function wake(hiddenMs: number): void {
    armWakeFence();
    logWakeStep('fence armed');
    probeWatchdog('wake');
    logWakeStep('worker probe sent');
    // Taken just before the frame is requested, so the logged time is how long the page needed to
    // draw again.
    const wokeAt = Date.now();
    diagLog(`wake: hidden ${hiddenMs}ms connect=${useConnectionStore.getState().state}`);
    requestAnimationFrame(() => diagLog(`wake first-frame in ${Date.now() - wokeAt}ms`));
    logWakeStep('rAF scheduled');
    markCheckpoint(`wake:hidden ${hiddenMs}ms`);
    // Exactly 5000 ms still counts as short. Only the short branch reports 'visible' here; the
    // long one leaves it at the network change.
    if (hiddenMs > LONG_HIDDEN_MS) {
      logWakeStep(`branch reconnect (hidden ${hiddenMs}ms > ${LONG_HIDDEN_MS}ms)`);
      triggerReconnect('wake');
      logWakeStep('branch reconnect done');
    } else {
      logWakeStep(`branch bgStatus (hidden ${hiddenMs}ms <= ${LONG_HIDDEN_MS}ms)`);
      void reportBackgroundStatus('visible');
      logWakeStep('branch bgStatus done');
    }
    scheduleKeepalive(KEEPALIVE_MS);
    logWakeStep('keepalive rescheduled');
    clearBadgeWhenInUse();
  }

  function onVisibilityChange(): void {
    if (isSilenced()) return;
    markCheckpoint(`visibilitychange:${document.visibilityState}`);
    if (document.visibilityState !== 'visible') {
      hiddenAt = Date.now();
      void reportBackgroundStatus('hidden');
      void updateUnreadBadge();
      return;
    }
    logWakeStep('enter(visible)');
    // A 'visible' without an earlier 'hidden' counts as 0 ms and so takes the short way. With
    // hiddenAt at 10000 and a return at 16000 it is 6000 ms: a reload on an iPhone, a reconnect
    // elsewhere, where the limit is infinite.
    const hiddenMs = hiddenAt ? Date.now() - hiddenAt : 0;
    const limitMs = hiddenReloadLimitMs();
    // A call, an upload or a form that nobody has saved would end with the page.
    if (!isReloadHeld() && isCoreDead) reloadPreventively('sdk dead');
    else if (!isReloadHeld() && hiddenMs > limitMs) reloadPreventively(`hidden ${hiddenMs}ms > ${limitMs}ms`);
    else wake(hiddenMs);
    logWakeStep('exit(visible)');
  }

  function onPageShow({ persisted }: PageTransitionEvent): void {
    if (isSilenced()) return;
    markCheckpoint(`pageshow:persisted=${persisted}`);
    // Only a page from the back/forward cache has stood still; pageshow also follows every
    // ordinary load, which needs no reconnect.
    if (persisted) triggerReconnect('pageshow');
    clearBadgeWhenInUse();
  }

  function onServiceWorkerMessage({ data, ports }: MessageEvent<{ type?: unknown } | null>): void {
    // Answered even when hidden or silenced, as the sender asks for just this state. The reply
    // goes through the port that came with the message; without a port there is none.
    if (data?.type === 'VREL_FG_PROBE') {
      ports[0]?.postMessage({
        visible: document.visibilityState === 'visible',
        conversationID: useMessageStore.getState().activeConversationID,
      });
    }
    // A hidden page looks for the conversation when it is shown, unless it reloads then.
    const isShown = !isSilenced() && document.visibilityState === 'visible';
    if (data?.type === 'VREL_NOTIFICATION_CLICK' && isShown) openPendingConversation('sw-message');
  }

  // One abort removes every listener that was added with this signal, so a new one needs only the
  // signal to be cleaned up too.
  const listening = new AbortController();
  const { signal } = listening;
  for (const network of ['online', 'offline'] as const) {
    window.addEventListener(network, () => void notifyNetworkChanged(network), { signal });
  }
  window.addEventListener('online', () => void retryFailedLogin(), { signal });
  document.addEventListener('visibilitychange', onVisibilityChange, { signal });
  window.addEventListener('pageshow', onPageShow, { signal });
  window.addEventListener('focus', clearBadgeWhenInUse, { signal });
  if ('serviceWorker' in navigator && !isDesktopShell) {
    navigator.serviceWorker.addEventListener('message', onServiceWorkerMessage, { signal });
    // Messages for listeners added with addEventListener can be held back until the document has
    // loaded; this lets them through at once.
    navigator.serviceWorker.startMessages();
  }
  const stopClicks = subscribeDesktopNotificationClick((conversationID) =>
    openPendingConversation('electron-notification-click', conversationID),
  );
  const stopBadges = onBadgeSet(clearBadgeWhenInUse);
  // Death only marks the connection as failed. The reload waits for the next time the page is
  // shown, so nobody loses the page while looking at it.
  const stopDeaths = onSdkDeath(() => {
    isCoreDead = true;
    useConnectionStore.getState().onConnectFailed();
  });
  startKeepalive();
  // The page was shown before anybody listened, and what was read elsewhere changes no count here.
  clearBadgeWhenInUse();

  return () => {
    stopKeepalive();
    disarmWakeFence();
    listening.abort();
    stopClicks();
    stopBadges();
    stopDeaths();
  };
}
