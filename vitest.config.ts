import { defineConfig } from 'vitest/config';

export default defineConfig({
  resolve: { tsconfigPaths: true },
  test: {
    include: ['src/**/*.test.{ts,tsx}', 'platform/**/*.test.ts', 'build/**/*.test.ts'],
    environment: 'node',
    // a test that starts a platform of its own takes its time on a busy machine
    testTimeout: 30_000,
  },
});
