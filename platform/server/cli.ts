/*
 * Starts the server from the command line: it turns environment variables into settings, waits for
 * the platform to start, prints where it runs and how to get in, and closes it when asked to stop.
 * Failures that a person can mend end with one line and exit code 1; others are thrown on.
 */
import { resolve } from 'node:path';
import { readCallSettings } from './calls/mediaServer';
import { DataInUse } from './dataLock';
import { startPlatform } from './main';
import { findRunningServer } from './ops/opsRoute';
import type { Welcome } from './seeds/prepareData';

/**
 * A default stands in only for a variable that is not set. One that is set to nothing stays an
 * empty text.
 */
const {
  PORT = '4180',
  HOST,
  DATA_DIR = 'data',
  DEMO_PASSWORD = '',
  DEVICE_ENFORCE,
  WALLET_CURRENCY = '',
} = process.env;

/** Waiting times that are worth shortening while trying things out, in seconds. */
const waits = Object.fromEntries(
  Object.entries({
    packetLifeMs: process.env.PACKET_LIFE,
    payPinLockMs: process.env.PIN_LOCK,
    depositReviewMs: process.env.REVIEW_WAIT,
    withdrawReviewMs: process.env.REVIEW_WAIT,
    aiPaceMs: process.env.AI_PACE,
  }).flatMap(([name, seconds]) =>
    Number(seconds) >= 0 && seconds ? [[name, Math.round(Number(seconds) * 1000)]] : [],
  ),
);

function welcomeText({ invitation, demo }: Welcome) {
  const lines = [`Invitation code for new accounts: ${invitation}`];
  if (demo) {
    lines.push(`Demo accounts: ${demo.accounts.join(', ')}`);
    // Without a password in `demo` there is none to show. Otherwise the one from the environment
    // is only referred to, not printed.
    if (!demo.password) lines.push('Their password is the one of an earlier start; set DEMO_PASSWORD to change it.');
    else if (DEMO_PASSWORD) lines.push('Their password is the one in DEMO_PASSWORD.');
    else lines.push(`Their password: ${demo.password} (shown only now)`);
    if (demo.securityAnswer) lines.push(`Answer to their security question: ${demo.securityAnswer} (shown only now)`);
  }
  return lines.join('\n');
}

const dataDir = resolve(DATA_DIR);

/**
 * The return type `never` lets callers return this call where a value is expected.
 */
function endWithReason(reason: string): never {
  console.error(reason);
  process.exit(1);
}

/**
 * Runs while the settings are put together, so a mistake in them ends the program before
 * `startPlatform` is called.
 */
function callSettings() {
  try {
    return readCallSettings(process.env);
  } catch (error) {
    return endWithReason(error instanceof Error ? error.message : String(error));
  }
}

const platform = await startPlatform({
  port: Number(PORT),
  host: HOST,
  dataDir,
  appDir: resolve('dist'),
  settings: {
    demoPassword: DEMO_PASSWORD,
    enforceDevices: DEVICE_ENFORCE !== '0',
    walletCurrency: WALLET_CURRENCY,
    ...waits,
    // whoever tries it out does not wait for the morning
    ...(process.env.AI_PACE ? { aiQuietHours: null } : {}),
    ...callSettings(),
  },
}).catch(async (error: NodeJS.ErrnoException) => {
  if (error instanceof DataInUse) {
    // The address may not be found; the message then names the data directory instead.
    const runningAt = await findRunningServer(dataDir);
    return endWithReason(`Vrelmoot is running already ${runningAt ? `at ${runningAt}` : `on ${dataDir}`}`);
  }
  // Anything but a taken port keeps its error and stack.
  if (error.code !== 'EADDRINUSE') throw error;
  return endWithReason(`Port ${PORT} is taken by another program: choose one with PORT=…`);
});

console.log(`Vrelmoot is ready at ${platform.url}`);
console.log(welcomeText(platform.welcome));

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  // `once` removes the handler after the first signal, so a second one of the same kind ends the
  // process at once, even if closing hangs. Normally the exit waits until `close` is done.
  process.once(signal, () => void platform.close().then(() => process.exit(0)));
}
