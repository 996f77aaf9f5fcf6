import { deepLinkHosts } from '@/base/config';
import { createListeners } from '@/base/emitter';
import { parseUrl } from '@/base/parseUrl';
import { AppPlugin } from '@/base/plugins';
import { isAndroidShell } from '@/base/runtime';
import { readSession, writeSession } from '@/base/storage';
import { diagLog } from '@/diagnostics/diagLog';
import { unansweredInvite } from '@/store/unansweredInvite';

interface DeepLinkTarget {
  kind: 'joinGroup';
  token: string;
}

const CONSUMED_KEY = 'vq.launchUrlConsumed';
const CONSUMED_LAUNCH_URLS_MAX = 8;
const URL_MAX_LENGTH = 2048;
const DEEP_LINK_DEDUP_MS = 3000;
const INVITE_TOKEN = /^[A-Za-z0-9_-]{8,128}$/;

/** An invite link of one of the app's own web hosts. */
export function parseDeepLink(text: string): DeepLinkTarget | null {
  if (!text || text.length > URL_MAX_LENGTH) return null;
  const url = parseUrl(text);
  if (url?.protocol !== 'https:' || !deepLinkHosts.includes(url.hostname)) return null;
  const [path = '', query = ''] = url.hash.slice(1).split('?');
  if (path.replace(/\/+$/, '') !== '/join/group') return null;
  const token = new URLSearchParams(query).get('t') ?? '';
  return INVITE_TOKEN.test(token) ? { kind: 'joinGroup', token } : null;
}

interface ConsumedStore {
  read(key: string): string | null;
  write(key: string, value: string): unknown;
}

type Source = 'launch' | 'open';

/**
 * Holds the newest link until the app can follow it. The phone shell reports the address that launched it
 * again after every reload of the page: one that was followed is remembered for as long as the tab lives.
 */
export function createLaunchUrlQueue(
  parse: (url: string) => DeepLinkTarget | null,
  storage: ConsumedStore,
  now: () => number = Date.now,
) {
  let pending: { target: DeepLinkTarget; url: string } | null = null;
  let last = { url: '', at: Number.NEGATIVE_INFINITY };
  const { listen, tell } = createListeners();

  function consumed(): string[] {
    try {
      const stored: unknown = JSON.parse(storage.read(CONSUMED_KEY) ?? '[]');
      return Array.isArray(stored) ? stored.filter((url) => typeof url === 'string') : [];
    } catch {
      return [];
    }
  }

  return {
    /** Says whether the link was taken up. */
    offer(url: string, source: Source): boolean {
      const target = parse(url);
      if (!target || (source === 'launch' && consumed().includes(url))) return false;
      const at = now();
      if (url === last.url && at - last.at < DEEP_LINK_DEDUP_MS) return false;
      last = { url, at };
      pending = { target, url };
      tell();
      return true;
    },
    take(): DeepLinkTarget | null {
      if (!pending) return null;
      const { target, url } = pending;
      pending = null;
      const urls = [...consumed().filter((other) => other !== url), url].slice(-CONSUMED_LAUNCH_URLS_MAX);
      storage.write(CONSUMED_KEY, JSON.stringify(urls));
      return target;
    },
    subscribe: listen,
  };
}

const launchUrlQueue = createLaunchUrlQueue(parseDeepLink, { read: readSession, write: writeSession });
export const takeLaunchTarget = launchUrlQueue.take;
export const subscribeLaunchTargets = launchUrlQueue.subscribe;

function offerLink(url: string | undefined, source: Source): boolean {
  const isTaken = url !== undefined && launchUrlQueue.offer(url, source);
  if (isTaken) diagLog('shell deep link: join group');
  return isTaken;
}

const pageLink = () => `https://${deepLinkHosts[0]}/${location.hash}`;

/** An invite link opened in a browser: must run before the navigation writes the page's hash. */
export function offerPageLink(): void {
  const link = pageLink();
  const token = parseDeepLink(link)?.token;
  // Whoever has to sign in first may look for a code in another app, and come back to a page that begins anew.
  if (token && offerLink(link, 'launch')) unansweredInvite.note(token);
}

/** Where the app is open already, such a link changes only the address. */
export function watchPageLinks(): void {
  window.addEventListener('hashchange', () => {
    const link = pageLink();
    if (!parseDeepLink(link)) return;
    // or "back" would lead to the link again
    history.replaceState({ vq: 0 }, '', location.pathname + location.search);
    offerLink(link, 'open');
  });
}

let started = false;

/** Invite links that the phone's system hands to the shell. */
export function startShellDeepLinks(): void {
  if (!isAndroidShell || started) return;
  started = true;
  AppPlugin.addListener('appUrlOpen', ({ url }) => offerLink(url, 'open')).catch(() => {});
  AppPlugin.getLaunchUrl()
    .then((launch) => offerLink(launch?.url, 'launch'))
    .catch(() => {});
}
