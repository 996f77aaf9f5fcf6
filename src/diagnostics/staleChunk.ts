import { resolveAssetUrl } from '@/base/config';
import type { diagLog } from './diagLog';

type Log = typeof diagLog;

const RETRY_KEY = 'vrelmoot:preload_retry:';
const RELOADS_KEY = 'vrelmoot:preload_reloads';
const PRELOAD_RELOAD_MAX = 3;
const PRELOAD_RELOAD_WAIT_MS = 3000;

/** Addresses of chunks that could not be loaded: fetched anew before the page reloads. */
const refetch = new Set<string>();

/** The script comes with a newer build, and what somebody has begun would end with the page. */
export class HeldUpdateError extends Error {}

/** What to say to whoever has tapped something that needs a script. */
export const loadFailureKey = (error: unknown, otherwise: string) =>
  error instanceof HeldUpdateError ? 'updateHeld' : otherwise;

/** Loads that wait for the page to reload. */
let waitingForReload: ((reason: Error) => void)[] = [];

/** The chunks that a loader imports, read from its own text: `() => import("./page-1a2b.js")`. */
function chunkUrlsOf(loader: () => unknown): string[] {
  const paths = loader.toString().matchAll(/import\(\s*["'`]([^"'`]+)["'`]/g);
  return Array.from(paths, ([, path = '']) => {
    try {
      return new URL(path, import.meta.url).href;
    } catch {
      return '';
    }
  }).filter(Boolean);
}

/**
 * Every module that is loaded on demand comes through here. A load that gives nothing was cancelled by
 * the recovery below: then nothing after it may run, since the page is about to reload. It fails after all
 * when there is nobody to reload from, or something that would be lost by it.
 */
export async function importWithRecovery<T>(loader: () => Promise<T>): Promise<T> {
  const remember = () => {
    for (const url of chunkUrlsOf(loader)) refetch.add(url);
  };
  try {
    const module = await loader();
    if (module) return module;
  } catch (error) {
    remember();
    throw error;
  }
  remember();
  return new Promise<T>((_, reject) => waitingForReload.push(reject));
}

const ignoreFailure = (pending: Promise<unknown>) => pending.catch(() => undefined);

async function deleteCaches(): Promise<void> {
  if (typeof caches === 'undefined') return;
  const names = await caches.keys();
  await Promise.all(names.map((name) => ignoreFailure(caches.delete(name))));
}

async function unregisterServiceWorkers(): Promise<void> {
  const registrations = (await navigator.serviceWorker?.getRegistrations()) ?? [];
  await Promise.all(registrations.map((registration) => ignoreFailure(registration.unregister())));
}

/** Forgets every cached copy of the app and fetches the given and the remembered addresses anew; never fails. */
async function purgeStaleCaches(urls: string[]): Promise<void> {
  await new Promise((resolve) => setTimeout(resolve, 0));
  await Promise.all([ignoreFailure(deleteCaches()), ignoreFailure(unregisterServiceWorkers())]);
  const wanted = new Set([...urls, ...refetch]);
  await Promise.all(Array.from(wanted, (url) => ignoreFailure(fetch(url, { cache: 'reload' }))));
}

/** A page that a hotel's network gives in the place of every file is none of ours. */
const isServed = () =>
  fetch(resolveAssetUrl('build-info.json'), { cache: 'no-store' })
    .then((response) => response.json())
    .then(
      () => true,
      () => false,
    );

interface RecoveryPage {
  window: Pick<Window, 'addEventListener' | 'removeEventListener'>;
  storage: () => Storage;
  /** whether a reload would find the app */
  isServed: () => Promise<boolean>;
  /** whether something would be lost by a reload */
  isHeld: () => boolean;
  reload: () => void;
  purge: (urls: string[]) => Promise<void>;
  describe: (error: unknown) => string;
  log: Log;
}

/** Answers a chunk that is gone after an update with one clean reload; gives the function that stops it. */
export function createStaleChunkRecovery(page: RecoveryPage): () => void {
  const countReload = (step: 1 | -1) => {
    const storage = page.storage();
    storage.setItem(RELOADS_KEY, String(Number(storage.getItem(RELOADS_KEY)) + step));
  };

  /** The next load that fails is recovered as the first. */
  const stay = (description: string, reason: string, error: Error) => {
    page.log(`preloadError, but ${reason}, no reload: ${description}`, 'warn');
    page.storage().removeItem(RETRY_KEY + description);
    countReload(-1);
    for (const fail of waitingForReload) fail(error);
    waitingForReload = [];
  };

  const purgeAndReload = async (description: string) => {
    let isDecided = false;
    const decide = (act: () => void) => {
      if (!isDecided) act();
      isDecided = true;
    };
    const reload = () => {
      if (page.isHeld()) stay(description, 'something would be lost', new HeldUpdateError());
      else page.reload();
    };
    setTimeout(decide, PRELOAD_RELOAD_WAIT_MS, reload);
    if (await page.isServed()) {
      // A page that stays still needs what is kept of it.
      if (!page.isHeld()) await ignoreFailure(page.purge(description.match(/https?:\/\/[^\s"'()<>]+/g) ?? []));
      decide(reload);
    } else {
      // Without a server the app as it is serves people better than the browser's error page.
      decide(() => stay(description, 'no server answers', new Error('Network Error')));
    }
  };

  const onPreloadError = (event: Event) => {
    const payload = (event as Event & { payload?: unknown }).payload;
    const description = payload === undefined ? 'unknown' : page.describe(payload);
    try {
      const storage = page.storage();
      const reloads = Number(storage.getItem(RELOADS_KEY)) || 0;
      if (storage.getItem(RETRY_KEY + description)) {
        page.log(`preloadError reload already attempted: ${description}`, 'error');
        return;
      }
      if (reloads >= PRELOAD_RELOAD_MAX) {
        page.log(`preloadError reload budget exhausted (${reloads}): ${description}`, 'error');
        return;
      }
      storage.setItem(RETRY_KEY + description, '1');
      countReload(1);
    } catch {
      page.log(`preloadError: storage unavailable, no reload: ${description}`, 'error');
      return;
    }
    page.log(`preloadError, purging caches then reloading: ${description}`, 'warn');
    event.preventDefault();
    void purgeAndReload(description);
  };

  page.window.addEventListener('vite:preloadError', onPreloadError);
  return () => page.window.removeEventListener('vite:preloadError', onPreloadError);
}

export const installStaleChunkRecovery = (
  actions: Pick<RecoveryPage, 'isHeld' | 'reload' | 'describe' | 'log'>,
): (() => void) =>
  createStaleChunkRecovery({
    window,
    storage: () => sessionStorage,
    isServed,
    purge: purgeStaleCaches,
    ...actions,
  });
