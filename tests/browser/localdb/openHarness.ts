import { fileURLToPath } from 'node:url';
import { createServer } from 'vite';
import { copySqlite } from '../../../build/copySqlite';

const ROOT = fileURLToPath(new URL('../../..', import.meta.url));

/** Serves the project's source files, so that a page can start the database worker as it is. */
export async function openHarness(): Promise<{ url: string; close(): Promise<void> }> {
  copySqlite();
  const server = await createServer({
    root: ROOT,
    configFile: false,
    logLevel: 'error',
    resolve: { alias: { '@': `${ROOT}src` } },
    optimizeDeps: { noDiscovery: true },
    server: { port: 0, host: '127.0.0.1', hmr: false, watch: null },
  });
  await server.listen();
  const [base] = server.resolvedUrls?.local ?? [];
  return { url: `${base}tests/browser/localdb/index.html`, close: () => server.close() };
}
