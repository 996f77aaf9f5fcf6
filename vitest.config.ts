import { defineConfig } from 'vitest/config';

export default defineConfig({
  resolve: { tsconfigPaths: true },
  test: {
    include: ['src/**/*.test.{ts,tsx}', 'platform/**/*.test.ts', 'build/**/*.test.ts'],
    environment: 'node',
  },
});
