import type { StoredKey } from '@/base/storedKeys';

/**
 * What a start-up sample says. The page's first script and the app both build samples with these rules, so
 * that one input gives the same sample. This module becomes part of an inline script: it imports nothing but types.
 */
type MetricKey = 'ti' | 'fcp' | 'r_doc' | 'r_entry' | 'r_vendor' | 'r_css' | 'r_sw' | 'r_worker' | 'wdl' | 'wini';
type Metrics = Partial<Record<MetricKey, number>>;

/** Durations and choices from fixed lists only: nothing in it tells who or where somebody is. */
export interface StartupItem {
  /** one for each page load */
  rid: string;
  ver: string;
  kernel: 'chromium' | 'webkit' | 'gecko' | 'other';
  plat: 'ios' | 'android' | 'desktop' | 'other';
  shell: 'electron' | 'capacitor' | 'pwa' | 'web';
  /** no service worker served this load */
  cold: boolean;
  sw: 'hit' | 'miss' | 'none';
  /** the page became interactive */
  done: boolean;
  m: Metrics;
}

/** Left on the page by its first script. */
export interface StartupSentinel {
  rid: string;
  ver: string;
  url: string;
  controlled: boolean;
  hiddenAtStart: boolean;
  sent: boolean;
  sends: number;
  lastAt: number;
  /** the app has taken over */
  booted: boolean;
  buildItem(): StartupItem;
  flush(): void;
  release(): void;
}

const REPORT_PATH = '/perf/startup/report';
export const SEND_MIN_GAP_MS = 2000;
export const SENDS_MAX = 4;
export const REPORT_DEADLINE_MS = 120_000;
const METRIC_MAX_MS = 600_000;
const DID_KEY = 'vrel:perf:did' satisfies StoredKey;
const ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789_-';

export const reportUrlOf = (apiBase: string) => apiBase.replace(/\/+$/, '') + REPORT_PATH;
export const sanitizeVersion = (commit: string) => commit.replace(/[^A-Za-z0-9._-]/g, '').slice(0, 24) || 'unknown';

export function randomId(): string {
  const bytes = new Uint8Array(22);
  try {
    crypto.getRandomValues(bytes);
  } catch {
    for (let index = 0; index < bytes.length; index += 1) bytes[index] = Math.random() * 256;
  }
  return Array.from(bytes, (byte) => ALPHABET.charAt(byte % 64)).join('');
}

/** Tells the samples of one installation from those of others. */
function getDid(): string {
  try {
    const stored = localStorage.getItem(DID_KEY);
    if (stored && /^[A-Za-z0-9_-]{8,40}$/.test(stored)) return stored;
    const made = randomId();
    localStorage.setItem(DID_KEY, made);
    return made;
  } catch {
    return randomId();
  }
}

/** Of several values the largest stays; values that cannot be true are left out. */
export function keepMax(metrics: Metrics, key: MetricKey, value: number): void {
  if (!Number.isFinite(value) || value < 0 || value > METRIC_MAX_MS) return;
  metrics[key] = Math.max(metrics[key] ?? 0, Math.round(value));
}

const pathOf = (url: string) => {
  try {
    return new URL(url, 'https://page.invalid/').pathname;
  } catch {
    return url;
  }
};

/** Which kind of resource an address is; undefined for those that are not reported. */
function classify(url: string, entryUrl: string): MetricKey | undefined {
  const path = pathOf(url);
  const file = path.slice(path.lastIndexOf('/') + 1);
  const isAsset = path.includes('/assets/');
  if (path === '/sw.js') return 'r_sw';
  if (file === 'im-core.wasm') return 'wdl';
  if (file.startsWith('sdk.worker-')) return 'r_worker';
  if (entryUrl && path === pathOf(entryUrl)) return 'r_entry';
  if (isAsset && file.startsWith('vendor-')) return 'r_vendor';
  return isAsset && file.endsWith('.css') ? 'r_css' : undefined;
}

function kernelOf(agent: string, isDesktop: boolean): StartupItem['kernel'] {
  if (isDesktop) return 'chromium';
  if (/iPhone|iPad|iPod/.test(agent)) return 'webkit';
  if (agent.includes('Firefox/')) return 'gecko';
  if (/Chrome\/|Chromium\/|CriOS\/|Edg\/|OPR\//.test(agent)) return 'chromium';
  return agent.includes('Safari/') ? 'webkit' : 'other';
}

function platOf(agent: string, touchPoints: number): StartupItem['plat'] {
  if (/iPhone|iPad|iPod/.test(agent) || (agent.includes('Macintosh') && touchPoints > 1)) return 'ios';
  if (agent.includes('Android')) return 'android';
  return /Windows|Macintosh|X11|Linux|CrOS/.test(agent) ? 'desktop' : 'other';
}

interface ShellGlobals {
  electronAPI?: unknown;
  imRenderApi?: unknown;
  Capacitor?: { isNativePlatform?(): boolean };
}

export const isDesktopCase = () => {
  const page = globalThis as ShellGlobals;
  return Boolean(page.electronAPI || page.imRenderApi);
};

function shellOf(): StartupItem['shell'] {
  if (isDesktopCase()) return 'electron';
  if ((globalThis as ShellGlobals).Capacitor?.isNativePlatform?.()) return 'capacitor';
  const installed =
    (navigator as { standalone?: boolean }).standalone === true || matchMedia('(display-mode: standalone)').matches;
  return installed ? 'pwa' : 'web';
}

const entriesOf = <T extends PerformanceEntry>(type: string) => performance.getEntriesByType(type) as T[];

/** Its name is another one in each build. */
export const entryScriptUrl = () => document.querySelector<HTMLScriptElement>('script[type="module"][src]')?.src ?? '';

/** Everything a sample says but when the page became interactive and how the message core did. */
export function buildBaseItem(rid: string, ver: string, controlled: boolean): StartupItem {
  const now = performance.now();
  const entryUrl = entryScriptUrl();
  const metrics: Metrics = {};
  const received = new Set<string>();
  let viaServiceWorker = false;

  const [page] = entriesOf<PerformanceNavigationTiming>('navigation');
  if (page && page.responseEnd > 0) keepMax(metrics, 'r_doc', page.responseEnd - page.startTime);
  if (page && page.workerStart > 0) viaServiceWorker = true;

  for (const resource of entriesOf<PerformanceResourceTiming>('resource')) {
    const kind = classify(resource.name, entryUrl);
    if (!kind || kind === 'wdl' || resource.responseEnd <= 0) continue;
    received.add(resource.name);
    keepMax(metrics, kind, resource.responseEnd - resource.startTime);
    if (kind === 'r_entry' && resource.workerStart > 0) viaServiceWorker = true;
  }

  const declared = document.querySelectorAll<HTMLScriptElement | HTMLLinkElement>(
    'script[src], link[rel="modulepreload"], link[rel="stylesheet"]',
  );
  for (const element of declared) {
    const url = 'src' in element ? element.src : element.href;
    const kind = classify(url, entryUrl);
    // It has taken at least as long as the page is old.
    if (kind && kind !== 'wdl' && !received.has(url)) keepMax(metrics, kind, now);
  }

  const isDesktop = isDesktopCase();
  const hasServiceWorkers = 'serviceWorker' in navigator && !isDesktop;
  return {
    rid,
    ver,
    kernel: kernelOf(navigator.userAgent, isDesktop),
    plat: platOf(navigator.userAgent, navigator.maxTouchPoints),
    shell: shellOf(),
    cold: !controlled,
    sw: hasServiceWorkers ? (controlled && viaServiceWorker ? 'hit' : 'miss') : 'none',
    done: false,
    m: metrics,
  };
}

/** Says whether the samples went out; a beacon also survives the end of the page. */
export function sendItems(url: string, items: StartupItem[]): boolean {
  const body = JSON.stringify({ did: getDid(), items });
  const type = 'text/plain;charset=UTF-8';
  try {
    if (navigator.sendBeacon) return navigator.sendBeacon(url, new Blob([body], { type }));
  } catch {
    // Some web views refuse beacons by throwing.
  }
  fetch(url, { method: 'POST', body, headers: { 'Content-Type': type }, keepalive: true, credentials: 'omit' }).catch(
    () => {},
  );
  return true;
}
