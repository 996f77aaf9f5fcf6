import { defineConfig } from 'vitest/config';
import { openSourceList } from './build/openSourcePackages.ts';
import { signInTexts } from './build/signInTexts.ts';

/** Newer Node.js has a `localStorage` of its own, which would hide that of the page. */
const WITHOUT_STORAGE = '--no-experimental-webstorage';

export default defineConfig({
  plugins: [openSourceList(), signInTexts()],
  resolve: { tsconfigPaths: true },
  test: {
    include: ['src/**/*.test.{ts,tsx}', 'platform/**/*.test.ts', 'build/**/*.test.ts'],
    environment: 'node',
    execArgv: process.allowedNodeEnvironmentFlags.has(WITHOUT_STORAGE) ? [WITHOUT_STORAGE] : [],
    setupFiles: ['build/patientTests.ts'],
    // the testing library then takes every component off the page after its test
    globals: true,
    // only there to end what hangs: on a busy machine all takes many times as long
    testTimeout: 120_000,
    hookTimeout: 120_000,
    expect: { poll: { timeout: 60_000 } },
  },
});
