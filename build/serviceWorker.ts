/** Builds the service worker as one script at the site's root, with the list of files it keeps and its texts. */
import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { build, loadEnv, type Plugin } from 'vite';
import { getManifest } from 'workbox-build';
import { sqlWasmPath } from './bootPages.ts';
import { OLDEST_BROWSERS } from './oldestBrowsers.ts';

/** Fonts, compiled modules and the decoder of HEIC photos are fetched as they are needed. */
const PRECACHED = ['**/*.{html,js,css,svg,png,webmanifest,mp3}'];
const NOT_PRECACHED = ['sw.js', 'splash/**', 'build-*.json', 'assets/heic-to-*.js', '**/*.map'];

/** Only an app that is built for a media server may reach one. */
const unusedFiles = (root: string) => (loadEnv('production', root).VITE_CALL_SERVER ? [] : ['assets/serverRoom-*.js']);

function readTextPack(root: string, language: 'en' | 'zh') {
  const pack = JSON.parse(readFileSync(join(root, `src/res/lang/translation.${language}.json`), 'utf8'));
  const { packetSummary, transferSummary } = pack.wallet;
  const { officialAccountName } = pack.placeholder;
  return {
    messageDescription: pack.messageDescription,
    wallet: { packetSummary, transferSummary },
    placeholder: { officialAccountName },
  };
}

/** A phone fetches all of them after its first visit, while its owner writes the first texts. */
const MAX_FILES = 70;

const digestOf = (path: string) => `sha256-${createHash('sha256').update(readFileSync(path)).digest('base64')}`;

/** Writes `sw.js` beside the built pages in `outDir`; gives what the file list warns of. */
export async function buildServiceWorker(root: string, outDir: string): Promise<string[]> {
  const { manifestEntries, warnings } = await getManifest({
    globDirectory: outDir,
    globPatterns: PRECACHED,
    globIgnores: [...NOT_PRECACHED, ...unusedFiles(root)],
    // The build has put the content's digest into these names.
    dontCacheBustURLsMatching: /^assets\//,
    // A network that answers with a page of its own must not become the app.
    manifestTransforms: [
      (entries) => ({
        manifest: entries.map((entry) => ({ ...entry, integrity: digestOf(join(outDir, entry.url)) })),
      }),
    ],
  });
  if (manifestEntries.length > MAX_FILES)
    throw new Error(`The service worker would fetch ${manifestEntries.length} files; ${MAX_FILES} are allowed.`);
  await build({
    root,
    configFile: false,
    logLevel: 'error',
    publicDir: false,
    resolve: { tsconfigPaths: true },
    define: {
      SW_PRECACHE: JSON.stringify(manifestEntries),
      SW_SQL_WASM_PATH: JSON.stringify(sqlWasmPath(root)),
      SW_TEXT_PACKS: JSON.stringify({ en: readTextPack(root, 'en'), zh: readTextPack(root, 'zh') }),
      'process.env.NODE_ENV': '"production"',
    },
    build: {
      outDir,
      emptyOutDir: false,
      target: OLDEST_BROWSERS,
      lib: { entry: join(root, 'src/sw/sw.ts'), formats: ['iife'], name: 'sw', fileName: () => 'sw.js' },
    },
  });
  return warnings;
}

export function serviceWorker(): Plugin {
  let root = process.cwd();
  let outDir = 'dist';
  return {
    name: 'vrelmoot-service-worker',
    apply: 'build',
    configResolved(config) {
      root = config.root;
      outDir = resolve(root, config.build.outDir);
    },
    closeBundle: {
      order: 'post',
      sequential: true,
      async handler() {
        for (const warning of await buildServiceWorker(root, outDir)) this.warn(warning);
      },
    },
  };
}
