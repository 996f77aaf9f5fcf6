import { defineConfig } from 'vitest/config';
import { openSourceList } from './build/openSourcePackages.ts';

export default defineConfig({
  plugins: [openSourceList()],
  resolve: { tsconfigPaths: true },
  test: {
    include: ['src/**/*.test.{ts,tsx}', 'platform/**/*.test.ts', 'build/**/*.test.ts'],
    environment: 'node',
    // a test that starts a platform of its own takes its time on a busy machine
    testTimeout: 30_000,
  },
});
