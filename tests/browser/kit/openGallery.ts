import { fileURLToPath } from 'node:url';
import react from '@vitejs/plugin-react';
import { createServer } from 'vite';

const ROOT = fileURLToPath(new URL('../../..', import.meta.url));

/** Serves the gallery from the source files. */
export async function openGallery(): Promise<{ url: (query: string) => string; close: () => Promise<void> }> {
  const server = await createServer({
    root: ROOT,
    configFile: false,
    logLevel: 'error',
    cacheDir: `${ROOT}node_modules/.vite-kit`,
    plugins: [react()],
    resolve: { alias: { '@': `${ROOT}src` } },
    optimizeDeps: { entries: ['tests/browser/kit/gallery.tsx'] },
    server: { port: 0, host: '127.0.0.1', hmr: false, watch: null },
  });
  await server.listen();
  const [base] = server.resolvedUrls?.local ?? [];
  return { url: (query) => `${base}tests/browser/kit/index.html?${query}`, close: () => server.close() };
}
