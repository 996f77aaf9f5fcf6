/*
 * Builds a test page with Vite into a new temporary folder and adds the service worker, so that a
 * server can hand it out like a finished app. The caller owns the folder and calls `remove` when
 * nothing serves it any more.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';
import { copySqlite, leaveSqliteOut } from '../../../build/copySqlite';
import { buildServiceWorker } from '../../../build/serviceWorker';
import { signInTexts } from '../../../build/signInTexts';

/**
 * Ends in a slash, which the alias replacements below rely on.
 */
const ROOT = fileURLToPath(new URL('../../../', import.meta.url));

/** Builds a test page with its workers and the real service worker; the platform serves the folder. */
export async function buildPage(page = 'tests/browser/session/page'): Promise<{ dir: string; remove(): void }> {
  copySqlite();
  const dir = mkdtempSync(join(tmpdir(), 'vrelmoot-page-'));
  await build({
    root: join(ROOT, page),
    configFile: false,
    logLevel: 'error',
    base: './',
    publicDir: join(ROOT, 'public'),
    resolve: {
      alias: [
        { find: /^@\//, replacement: `${ROOT}src/` },
        { find: /^@platform\//, replacement: `${ROOT}platform/` },
      ],
    },
    plugins: [signInTexts()],
    worker: { format: 'es', plugins: () => [leaveSqliteOut()] },
    build: { outDir: dir, emptyOutDir: true, target: 'es2022', reportCompressedSize: false },
  });
  // Comes after the page build, because `emptyOutDir` clears the folder first.
  await buildServiceWorker(ROOT, dir);
  return { dir, remove: () => rmSync(dir, { recursive: true, force: true }) };
}
