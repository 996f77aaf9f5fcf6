import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { bootPages } from './build/bootPages.ts';
import { copySqlite, leaveSqliteOut } from './build/copySqlite.ts';
import { OLDEST_BROWSERS } from './build/oldestBrowsers.ts';
import { openSourceList } from './build/openSourcePackages.ts';
import { packedCopies } from './build/packedCopies.ts';
import { scriptSteps } from './build/scriptSteps.ts';
import { serviceWorker } from './build/serviceWorker.ts';
import { signInTexts } from './build/signInTexts.ts';

/** Where `npm run dev` finds the local platform. */
const PLATFORM = process.env.PLATFORM_URL ?? 'http://localhost:4180';

/** Whoever runs `npm start` waits for an address, not for the build tool's timings. */
const rolldownOptions = { checks: { bundlerTimings: false } };

copySqlite();

export default defineConfig({
  base: './',
  plugins: [react(), scriptSteps(), bootPages(), openSourceList(), signInTexts(), serviceWorker(), packedCopies()],
  resolve: { tsconfigPaths: true },
  worker: { format: 'es', plugins: () => [leaveSqliteOut()], rolldownOptions },
  optimizeDeps: { exclude: ['@journeyapps/wa-sqlite'] },
  build: {
    target: OLDEST_BROWSERS,
    outDir: 'dist',
    // the client of media servers is that large, and loaded with the first call only
    chunkSizeWarningLimit: 1000,
    rolldownOptions,
  },
  server: {
    port: 5173,
    proxy: {
      '/api': { target: PLATFORM },
      '/object': { target: PLATFORM },
      '/ws': { target: PLATFORM.replace(/^http/, 'ws'), ws: true },
    },
  },
});
