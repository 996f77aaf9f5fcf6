import { BUILD_INFO } from '@/base/buildInfo';
import { isAndroidShell } from '@/base/runtime';
import { readSession, writeSession } from '@/base/storage';
import { reloadPage } from '@/im/imsdk';
import { entryScriptUrl } from '@/mobile/perf/startupRules';
import { isReloadHeld } from '@/store/reloadHold';

const SW_RELOAD_AT_KEY = 'vq.sw.reloadAt';
const SW_RELOAD_GUARD_MS = 10_000;
/** Whoever only glances at another app finds this one as it was. */
const AWAY_AFTER_MS = 5000;
/** Some phones stop the timers of a page that is left: it begins anew when somebody is back after so long. */
const LONG_AWAY_MS = 5 * 60_000;
/** So soon after a start or a return nobody has begun anything. */
const STARTING_MS = 3000;

/** Keeps the page on the newest build: a waiting worker takes over while nobody looks, and the page follows it. */
export async function registerServiceWorker(): Promise<void> {
  if (!('serviceWorker' in navigator)) return;
  const container = navigator.serviceWorker;
  if (isAndroidShell) {
    // The shell brings its files along; a worker would keep old ones alive.
    const registrations = await container.getRegistrations().catch(() => []);
    for (const registration of registrations) registration.unregister().catch(() => undefined);
    return;
  }
  if (import.meta.env.DEV) return;

  let registration: ServiceWorkerRegistration | undefined;
  /** undefined: it could not be found out */
  let isReloadDue: boolean | undefined = false;
  /** by the clock of `performance`; Infinity while somebody is away */
  let unusedUntil = STARTING_MS;
  // A call, an upload or an unsaved form would end with the page: the next time it is left will do.
  const requestActivation = () => {
    if (!isReloadHeld()) registration?.waiting?.postMessage({ type: 'SKIP_WAITING' });
  };
  const reloadWhenDue = () => {
    if (isReloadDue && performance.now() < unusedUntil && !isReloadHeld()) reloadOnce();
  };

  const register = async () => {
    try {
      registration = await container.register(`./sw.js?v=${encodeURIComponent(BUILD_INFO.commit)}`);
      if (container.controller) requestActivation();
    } catch (error) {
      console.warn('[sw] register failed', error);
    }
  };
  const followWorker = async () => {
    // The first page of a new build brings the same worker again, under its own name, or that of a still newer build.
    isReloadDue = await isOutdated();
    if (!isReloadDue) return;
    // WebKit may bring no further worker to a page that begins anew while this one is still activating.
    const { controller } = container;
    if (controller?.state === 'activating') controller.addEventListener('statechange', reloadWhenDue, { once: true });
    else reloadWhenDue();
  };
  let isControlled = container.controller !== null;
  container.addEventListener('controllerchange', () => {
    if (isControlled) void followWorker();
    else keepLoadedFonts();
    isControlled = true;
  });

  // A page that ends becomes hidden, too, but a worker that takes over then disturbs the next one while it loads.
  let isEnding = false;
  window.addEventListener('pagehide', () => {
    isEnding = true;
  });
  // the browser may keep the page and bring it back
  window.addEventListener('pageshow', () => {
    isEnding = false;
  });

  let leftAt = 0;
  let awayTimer: ReturnType<typeof setTimeout> | undefined;
  document.addEventListener('visibilitychange', () => {
    clearTimeout(awayTimer);
    if (document.visibilityState === 'visible') {
      const hasStoodStill = unusedUntil < Number.POSITIVE_INFINITY && Date.now() - leftAt > LONG_AWAY_MS;
      unusedUntil = hasStoodStill ? performance.now() + STARTING_MS : 0;
      if (isReloadDue === undefined) void followWorker();
      else reloadWhenDue();
      // A first worker whose files could not all be fetched is gone: only a new registration brings another.
      if (registration?.active || registration?.installing) registration.update().catch(() => undefined);
      else void register();
    } else {
      leftAt = Date.now();
      if (!isEnding) requestActivation();
      awayTimer = setTimeout(() => {
        unusedUntil = Number.POSITIVE_INFINITY;
        reloadWhenDue();
      }, AWAY_AFTER_MS);
    }
  });
  // The worker may have changed while this page was loading.
  if (isControlled) await followWorker();
  await register();
}

/** Whether the next start shows another build: the page that the worker keeps for it then names other scripts. */
async function isOutdated(): Promise<boolean | undefined> {
  try {
    const page = await (await fetch('./index.html')).text();
    const ownScript = entryScriptUrl().split('/').pop() ?? '';
    // a gateway may answer with a page of its own
    return page.includes('id="root"') && !page.includes(ownScript);
  } catch {
    return undefined;
  }
}

/** The first page has loaded them before there was a worker to keep them; the browser still has them at hand. */
function keepLoadedFonts(): void {
  for (const { name } of performance.getEntriesByType('resource')) {
    if (name.endsWith('.woff2')) fetch(name).catch(() => undefined);
  }
}

/** A worker that keeps changing must not keep the page reloading. */
function reloadOnce(): void {
  const now = Date.now();
  if (now - Number(readSession(SW_RELOAD_AT_KEY) ?? 0) < SW_RELOAD_GUARD_MS) return;
  writeSession(SW_RELOAD_AT_KEY, String(now));
  void reloadPage();
}

let hasAskedForStorage = false;

/** Asks the browser, once per page, not to clear the app's data on its own; true when it promises that. */
export async function requestPersistentStorage(): Promise<boolean> {
  if (hasAskedForStorage) return false;
  hasAskedForStorage = true;
  try {
    const storage = navigator.storage;
    if (!storage?.persist) return false;
    return (await storage.persisted()) || (await storage.persist());
  } catch {
    return false;
  }
}
