import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import react from '@vitejs/plugin-react';
import { build, preview } from 'vite';
import { signInTexts } from '../../../build/signInTexts';

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));

/** Builds the gallery and serves it. To look at it by hand: `npm run dev`, then /tests/browser/kit/index.html */
export async function openGallery(): Promise<{ url: (query: string) => string; close: () => Promise<void> }> {
  const outDir = mkdtempSync(join(tmpdir(), 'vrelmoot-kit-'));
  const shared = { root: here('.'), configFile: false, logLevel: 'error' } as const;
  await build({
    ...shared,
    base: './',
    publicDir: false,
    plugins: [react(), signInTexts()],
    resolve: { alias: { '@': here('../../../src') } },
    build: { outDir, target: 'es2022', reportCompressedSize: false },
  });
  const server = await preview({ ...shared, build: { outDir }, preview: { port: 0, host: '127.0.0.1' } });
  const [base] = server.resolvedUrls?.local ?? [];
  return {
    url: (query) => `${base}index.html?${query}`,
    close: async () => {
      await server.close();
      rmSync(outDir, { recursive: true, force: true });
    },
  };
}
