import { desktopShell, isStandalone } from '@/base/runtime';
import { cut, describeError, diagLog, isWakeWindow, loadDiagRing, noteWake, onDiagCleared } from './diagLog';
import { redactJwts, redactSecrets } from './redact';

const METHODS = ['log', 'info', 'warn', 'error', 'debug'] as const;
const REDACTED = Symbol.for('vrelmoot.consoleRedact');
const MISSED_TIMEOUT = 'missed timeout event';
const CONSOLE_LOG_THROTTLE_MS = 500;
const CONSOLE_ARG_MAX = 120;
const CONSOLE_FIELD_MAX = 300;

type ConsoleLike = Pick<Console, (typeof METHODS)[number]>;

/** Keeps tokens out of what the console shows; a second call does nothing. */
export function installConsoleRedaction(target: ConsoleLike = console): void {
  const marked = target as ConsoleLike & { [REDACTED]?: true };
  if (marked[REDACTED]) return;
  marked[REDACTED] = true;
  for (const method of METHODS) {
    const previous = target[method].bind(target);
    target[method] = (...args: unknown[]) =>
      previous(...args.map((arg) => (typeof arg === 'string' ? redactJwts(arg) : arg)));
  }
}

const plainArgText = (value: unknown) => {
  if (typeof value === 'string') return value;
  return value instanceof Error ? `${describeError(value)} ${value.stack ?? ''}` : describeError(value);
};

const shorten = (text: string, max = CONSOLE_ARG_MAX) => cut(redactSecrets(text), max);

const SUMMARY_FIELDS = [
  ['errMsg', CONSOLE_FIELD_MAX],
  ['errDlt', CONSOLE_FIELD_MAX],
  ['operationID', 64],
] as const;

/** One short line instead of whatever was handed to the console. */
function summarizeConsoleArg(arg: unknown): string {
  if (typeof arg === 'string') return shorten(arg.split('\n', 1)[0] ?? '');
  if (arg instanceof Error) return shorten(describeError(arg));
  if (typeof arg !== 'object' || arg === null) return shorten(String(arg));
  const record = arg as Record<string, unknown>;
  const code = record.errCode ?? record.code;
  if (code === undefined) return '[Object]';
  const fields = SUMMARY_FIELDS.filter(([name]) => record[name]).map(
    ([name, max]) => ` ${name}=${shorten(String(record[name]).replace(/\s+/g, ' '), max)}`,
  );
  return `[Object errCode=${code}${fields.join('')}]`;
}

function patchConsole(keepVerbose: boolean): void {
  const warn = console.warn.bind(console);
  const error = console.error.bind(console);
  let missedTimeouts = 0;
  let lastMissedLine = 0;
  let lastErrorLine = 0;
  let heldBack = 0;
  onDiagCleared(() => {
    missedTimeouts = 0;
  });

  if (!keepVerbose) {
    const silent = () => {};
    Object.assign(console, { log: silent, info: silent, debug: silent });
  }
  console.warn = (...args: unknown[]) => {
    const now = Date.now();
    if (args.map(plainArgText).join(' ').includes(MISSED_TIMEOUT)) {
      missedTimeouts += 1;
      if (now - lastMissedLine > CONSOLE_LOG_THROTTLE_MS) {
        lastMissedLine = now;
        diagLog(`wasm scheduleTimeoutEvent missed x${missedTimeouts}`, 'warn');
      }
    }
    warn(...args.map(summarizeConsoleArg));
  };
  console.error = (...args: unknown[]) => {
    const now = Date.now();
    const summary = args.map(summarizeConsoleArg);
    if (now - lastErrorLine > CONSOLE_LOG_THROTTLE_MS) {
      const throttled = heldBack ? ` (+${heldBack} 条被节流)` : '';
      lastErrorLine = now;
      heldBack = 0;
      diagLog(`console.error: ${summary.join(' ')}${throttled}`, 'error');
    } else {
      heldBack += 1;
    }
    error(...summary);
  };
}

function logUncaught(event: Event, kind: string, text: string, detail = ''): void {
  if (isWakeWindow()) {
    event.preventDefault();
    diagLog(`[wake-suppressed] ${kind}: ${text}`, 'warn');
  } else {
    diagLog(`${kind}: ${text}${detail}`, 'error');
  }
}

function installErrorHooks(): void {
  let hiddenAt = 0;
  window.addEventListener('error', (event) => {
    const text = `${event.message} @${event.filename || '?'}:${event.lineno || 0}`;
    logUncaught(event, 'error', text, ` ${(event.error as Error | null)?.stack ?? ''}`);
  });
  window.addEventListener('unhandledrejection', (event) => {
    logUncaught(event, 'rejection', plainArgText(event.reason));
  });
  document.addEventListener('visibilitychange', () => {
    const now = Date.now();
    if (document.visibilityState === 'hidden') {
      hiddenAt = now;
      diagLog('visibility: hidden');
    } else {
      noteWake(now);
      diagLog(`visibility: visible (hidden ${hiddenAt ? now - hiddenAt : -1}ms)`);
    }
  });
  window.addEventListener('pageshow', (event) => diagLog(`pageshow persisted=${event.persisted}`));
  window.addEventListener('pagehide', (event) => diagLog(`pagehide persisted=${event.persisted}`));
}

const shellName = () => {
  if (desktopShell()) return 'electron';
  return isStandalone() ? 'pwa' : 'browser';
};

let started = false;

/** Begins this page's part of the log and catches what would otherwise be lost; once per page. */
export function startDiagSession({ keepVerbose = false } = {}): void {
  if (started) return;
  started = true;
  loadDiagRing();
  const sid = Math.random().toString(36).slice(2, 6).padEnd(4, '0');
  const [navigation] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  const size = `${window.innerWidth}x${window.innerHeight}`;
  diagLog(
    `=== session start sid=${sid} nav=${navigation?.type ?? '?'} shell=${shellName()} ${size} ${navigator.userAgent}`,
  );
  installErrorHooks();
  patchConsole(keepVerbose);
}
