import { availableParallelism } from 'node:os';
import { defineConfig } from '@playwright/test';
import type { BrowserOptions } from './tests/test';

const executablePath = process.env.CHROMIUM_PATH || undefined;

export default defineConfig<object, BrowserOptions>({
  testDir: 'tests',
  testMatch: '**/*.test.ts',
  // generous: a busy machine is no fault of the product
  timeout: 300_000,
  expect: { timeout: 60_000 },
  // the tests of a file share its platform; each worker keeps about one core busy, of those that it may use
  workers: Math.max(1, Math.floor(availableParallelism() * 0.75)),
  projects: [
    { name: 'all' },
    // as on iPhones
    { name: 'cannot suspend', testMatch: '**/browser/{core,localdb}/*.test.ts', use: { canSuspend: false } },
  ],
  forbidOnly: Boolean(process.env.CI),
  reporter: 'line',
  use: {
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    isMobile: true,
    deviceScaleFactor: 2,
    locale: 'en-US',
    // it fetches the whole app at each first visit, and its requests cannot be broken off
    serviceWorkers: 'block',
    screenshot: 'only-on-failure',
    launchOptions: {
      executablePath,
      args: [
        '--disable-gpu',
        '--disable-background-networking',
        '--disable-component-update',
        '--disable-sync',
        '--disable-quic',
        '--use-fake-device-for-media-stream',
        '--use-fake-ui-for-media-stream',
      ],
    },
  },
});
