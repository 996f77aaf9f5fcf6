import { fileURLToPath } from 'node:url';
import { createServer, type Plugin } from 'vite';
import { copySqlite } from '../../build/copySqlite';

const ROOT = fileURLToPath(new URL('../..', import.meta.url));

/** As in WebKit. */
const withoutSuspension: Plugin = {
  name: 'without-suspension',
  transform: (code, id) =>
    id.endsWith('/sqliteModulePath.ts') ? `delete WebAssembly.Suspending;\n${code}` : undefined,
};

/** Serves the project's source files with one of the pages beside this file, so that it can start the workers as they are. */
export async function serveSources(
  page: 'core' | 'localdb',
  canSuspend = true,
): Promise<{ url: string; close(): Promise<void> }> {
  copySqlite();
  const server = await createServer({
    root: ROOT,
    configFile: false,
    logLevel: 'error',
    resolve: { alias: { '@platform': `${ROOT}platform`, '@': `${ROOT}src` } },
    plugins: canSuspend ? [] : [withoutSuspension],
    optimizeDeps: { noDiscovery: true },
    server: { port: 0, host: '127.0.0.1', hmr: false, watch: null },
  });
  await server.listen();
  const [base] = server.resolvedUrls?.local ?? [];
  return { url: `${base}tests/browser/${page}/index.html`, close: () => server.close() };
}
