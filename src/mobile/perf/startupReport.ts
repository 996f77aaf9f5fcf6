/*
 * Measures one start of the app and sends the sample, together with samples that earlier page
 * loads could not hand over. The module-wide report and core state are filled from two sides, in
 * either order: a DOM observer notes when the page is interactive, and the core's outcome is
 * reported from outside. When both are there, tryFinish sends the final sample. Before that,
 * hiding or leaving the page or reaching the deadline sends what is known so far, and a refused
 * batch waits in local storage.
 */
import { apiBase } from '@/base/config';
import { readLocalList, removeLocal, writeLocal } from '@/base/storage';
import {
  buildBaseItem,
  isDesktopCase,
  keepMax,
  REPORT_DEADLINE_MS,
  randomId,
  reportUrlOf,
  SEND_MIN_GAP_MS,
  SENDS_MAX,
  type StartupItem,
  type StartupSentinel,
  sanitizeVersion,
  sendItems,
} from './startupRules';

export interface CoreTiming {
  /** milliseconds of the download */
  dl?: number;
  /** milliseconds from its end until the core was ready */
  ini?: number;
}

interface Report {
  rid: string;
  ver: string;
  url: string;
  controlled: boolean;
  /** a page that starts in the background is no start that anybody waited for */
  dropped: boolean;
  startedAt: number;
  finalSent: boolean;
  partials: number;
  lastPartialAt: number;
  interactiveAt?: number;
}

const QUEUE_KEY = 'vrel:perf:q';
/**
 * Reading the queue gives at most five samples, so with the current one a batch holds up to six.
 */
const QUEUE_STORED_MAX = 5;
const QUEUE_SENT_MAX = 10;
/**
 * Browsers keep 250 resource entries by default and drop later ones, which could leave out the
 * core's download.
 */
const TIMING_BUFFER = 600;
const INTERACTIVE = 'input, textarea, button, [role="button"], a[href]';

let report: Report | undefined;
/** The message core may settle before the report starts. */
const core = { expected: true, settled: false, failed: false, timing: undefined as CoreTiming | undefined };

/** Measuring never disturbs the app. */
function quietly<Args extends unknown[]>(task: (...args: Args) => void): (...args: Args) => void {
  return (...args) => {
    try {
      task(...args);
    } catch {
      // This sample is lost, nothing else.
    }
  };
}

const isItem = (value: unknown): value is StartupItem => {
  const item = value as StartupItem | null;
  return typeof item?.rid === 'string' && typeof item.ver === 'string' && typeof item.m === 'object' && item.m !== null;
};

const readQueue = () => readLocalList(QUEUE_KEY).filter(isItem).slice(-QUEUE_STORED_MAX);

function addCoreMetrics(item: StartupItem, startedAt: number, now: number): void {
  let timing = core.timing;
  const isMeasured = timing?.dl !== undefined || timing?.ini !== undefined;
  // A core that settled without times of its own is measured from the start of the report: started
  // at 400 and sampled at 1900 gives 1500.
  if (core.expected && core.settled && !isMeasured) timing = { ini: now - startedAt };
  if (timing?.dl !== undefined) keepMax(item.m, 'wdl', timing.dl);
  if (timing?.ini !== undefined && !core.failed) keepMax(item.m, 'wini', timing.ini);
  // The browser's own entry is only a substitute for missing times. Without an entry, a core still
  // awaited counts the page's whole age as its download so far.
  if (item.m.wdl !== undefined || timing?.ini !== undefined) return;
  const download = performance.getEntriesByType('resource').find(({ name }) => /\/im-core\.wasm(\?|$)/.test(name));
  if (download) keepMax(item.m, 'wdl', download.duration);
  else if (core.expected && !core.settled) keepMax(item.m, 'wdl', now);
}

function buildItem({ rid, ver, controlled, interactiveAt, startedAt }: Report): StartupItem {
  const now = performance.now();
  const item = buildBaseItem(rid, ver, controlled);
  // Depends on interactivity alone: a page hidden after that, but before the core settles, already
  // sends its final sample.
  item.done = interactiveAt !== undefined;
  keepMax(item.m, 'ti', interactiveAt ?? now);
  const [paint] = performance.getEntriesByName('first-contentful-paint');
  if (paint) keepMax(item.m, 'fcp', paint.startTime);
  addCoreMetrics(item, startedAt, now);
  return item;
}

const flushStartupReport = quietly(() => {
  if (!report || report.finalSent || report.dropped) return;
  const item = buildItem(report);
  if (item.done) {
    report.finalSent = true;
    // There is nothing left to send, and a beforeunload listener can keep a page out of the
    // back/forward cache.
    removeEventListener('beforeunload', flushStartupReport);
  } else {
    const now = performance.now();
    // The gap counts only after a first partial; lastPartialAt starts at 0, so a page left after
    // 500 ms would otherwise send nothing.
    if (report.partials >= SENDS_MAX || (report.partials > 0 && now - report.lastPartialAt < SEND_MIN_GAP_MS)) return;
    report.partials += 1;
    report.lastPartialAt = now;
  }
  // A newer sample of this same start replaces its refused predecessor, so a start is in the batch
  // once.
  const queue = [...readQueue().filter(({ rid }) => rid !== item.rid), item].slice(-QUEUE_SENT_MAX);
  if (sendItems(report.url, queue)) removeLocal(QUEUE_KEY);
  else writeLocal(QUEUE_KEY, JSON.stringify(queue.slice(-QUEUE_STORED_MAX)));
});

function tryFinish(): void {
  if (report?.interactiveAt !== undefined && (!core.expected || core.settled)) flushStartupReport();
}

/** Notes when the first thing to type into or to tap is there. */
function watchInteractive(current: Report): void {
  let scheduled = false;
  const check = () => {
    scheduled = false;
    if (current.interactiveAt !== undefined || !document.querySelector('#root')?.querySelector(INTERACTIVE)) return;
    current.interactiveAt = performance.now();
    changes.disconnect();
    tryFinish();
  };
  const changes = new MutationObserver(() => {
    // A burst of DOM changes leads to a single search, in a task after the burst.
    if (scheduled) return;
    scheduled = true;
    setTimeout(quietly(check), 0);
  });
  changes.observe(document, { childList: true, subtree: true });
  // The page may be interactive already. This call has to follow the creation of the observer,
  // which check disconnects.
  check();
}

/** Takes over from the page's first script and reports how long this start took; once per page. */
export const startStartupReport = quietly((commit: string) => {
  if (report || typeof document === 'undefined') return;
  const sentinel = (globalThis as { __vrelPerfBoot?: StartupSentinel }).__vrelPerfBoot;
  if (sentinel) {
    // From here on the first script's flush returns at once, so one start is not reported from
    // both sides under the same rid.
    sentinel.booted = true;
    sentinel.release();
  }
  report = {
    rid: sentinel?.rid ?? randomId(),
    ver: sanitizeVersion(commit),
    url: reportUrlOf(apiBase),
    controlled: sentinel?.controlled ?? Boolean(navigator.serviceWorker?.controller),
    dropped: sentinel?.hiddenAtStart ?? document.visibilityState === 'hidden',
    startedAt: performance.now(),
    finalSent: false,
    partials: 0,
    lastPartialAt: 0,
  };
  // Must be settled before watchInteractive, whose first check can already finish the report.
  if (isDesktopCase()) core.expected = false;
  performance.setResourceTimingBufferSize?.(TIMING_BUFFER);
  watchInteractive(report);

  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'hidden') flushStartupReport();
  });
  addEventListener('pagehide', flushStartupReport);
  if (!report.dropped) addEventListener('beforeunload', flushStartupReport);
  setTimeout(flushStartupReport, REPORT_DEADLINE_MS);
});

/** The message core is ready, or has failed. */
export function reportWasmSettled(ok: boolean, timing?: CoreTiming): void {
  // The first outcome stays. reportNoWasmExpected also marks the core as settled, so a later
  // outcome is ignored.
  if (core.settled) return;
  core.settled = true;
  core.failed = !ok;
  core.timing = timing;
  tryFinish();
}

/** The phone shell brings a core of its own: there is nothing to wait for. */
export function reportNoWasmExpected(): void {
  core.expected = false;
  core.settled = true;
  tryFinish();
}
