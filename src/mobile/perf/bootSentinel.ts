/**
 * The page's first inline script, before anything else is fetched: it reports the starts in which the app
 * never comes up. It goes silent when the app takes over.
 */
import {
  buildBaseItem,
  keepMax,
  REPORT_DEADLINE_MS,
  randomId,
  reportUrlOf,
  SEND_MIN_GAP_MS,
  SENDS_MAX,
  type StartupSentinel,
  sanitizeVersion,
  sendItems,
} from './startupRules';

/** Written by the build; one that wrote nothing reports nothing. */
declare const __VREL_COMMIT__: string;
declare const __VREL_API_BASE__: string;
const COMMIT = __VREL_COMMIT__;
const API_BASE = __VREL_API_BASE__;

const page = globalThis as { __vrelPerfBoot?: StartupSentinel };

function install(): void {
  if (!COMMIT || !API_BASE || page.__vrelPerfBoot) return;
  const apiBase = API_BASE.startsWith('/') ? location.origin + API_BASE : API_BASE;
  const sentinel: StartupSentinel = {
    rid: randomId(),
    ver: sanitizeVersion(COMMIT),
    url: reportUrlOf(apiBase),
    controlled: Boolean(navigator.serviceWorker?.controller),
    hiddenAtStart: document.visibilityState === 'hidden',
    sent: false,
    sends: 0,
    lastAt: 0,
    booted: false,
    buildItem() {
      const item = buildBaseItem(sentinel.rid, sentinel.ver, sentinel.controlled);
      keepMax(item.m, 'ti', performance.now());
      return item;
    },
    flush() {
      const now = performance.now();
      if (sentinel.booted || sentinel.hiddenAtStart || sentinel.sends >= SENDS_MAX) return;
      // Closing a page fires several of the triggers at once.
      if (sentinel.sends > 0 && now - sentinel.lastAt < SEND_MIN_GAP_MS) return;
      sentinel.sends += 1;
      sentinel.lastAt = now;
      sentinel.sent = true;
      sendItems(sentinel.url, [sentinel.buildItem()]);
    },
    release: () => removeEventListener('beforeunload', flushQuietly),
  };
  const flushQuietly = () => {
    try {
      sentinel.flush();
    } catch {
      // Measuring never disturbs the page.
    }
  };
  page.__vrelPerfBoot = sentinel;
  addEventListener('beforeunload', flushQuietly);
  addEventListener('pagehide', flushQuietly);
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'hidden') flushQuietly();
  });
  setTimeout(flushQuietly, REPORT_DEADLINE_MS);
}

try {
  install();
} catch {
  // Measuring never disturbs the page.
}
