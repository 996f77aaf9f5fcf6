import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { bootPages } from './build/bootPages';

/** Where `npm run dev` finds the local platform. */
const PLATFORM = process.env.PLATFORM_URL ?? 'http://localhost:4180';

export default defineConfig({
  base: './',
  plugins: [react(), bootPages()],
  resolve: { tsconfigPaths: true },
  worker: { format: 'es' },
  optimizeDeps: { exclude: ['@journeyapps/wa-sqlite'] },
  build: { target: 'es2022', outDir: 'dist' },
  server: {
    port: 5173,
    proxy: {
      '/api': PLATFORM,
      '/object': PLATFORM,
      '/ws': { target: PLATFORM.replace(/^http/, 'ws'), ws: true },
    },
  },
});
