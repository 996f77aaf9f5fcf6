/**
 * Completes the pages that stand before the app: writes the names of the built chunks into their inline
 * scripts, and beside them the build record and the digests for the content security policy.
 */
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { build, loadEnv, type Plugin, type Rolldown } from 'vite';
import { startupImageLinks } from './startupImages.ts';

const PAGES_WITH_SCRIPTS = ['splash.html', 'proto-blank.html'];
/**
 * Compared with the ends of module ids. If the module moves and this stays, no chunk is found and
 * the main area's lists come out empty without an error.
 */
const MAIN_AREA = '/src/mobile/shell/app/MainArea.tsx';
const textPack = (language: string) => `/src/res/lang/pack.${language}.ts`;
const signInPack = (language: string) => `virtual:sign-in-texts/${language}`;

interface BuildRecord {
  version: string;
  commit: string;
  builtAt: string;
}

function shortCommit(root: string): string {
  try {
    // Only the output of git is read; its error text is dropped, since a folder without a
    // repository is an expected case that ends in 'local'.
    return execFileSync('git', ['rev-parse', '--short=8', 'HEAD'], { cwd: root, stdio: ['ignore', 'pipe', 'ignore'] })
      .toString()
      .trim();
  } catch {
    return 'local';
  }
}

/** Each part can be set from outside, for builds that are made without the repository. */
function readBuildRecord(root: string): BuildRecord {
  const { version } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8')) as { version: string };
  const { BUILD_VERSION, BUILD_COMMIT, BUILD_TIME } = process.env;
  // `||` lets an empty variable fall back as a missing one does. A BUILD_TIME that `Date` cannot
  // parse makes `toISOString` throw, which stops the build.
  return {
    version: BUILD_VERSION || version,
    commit: BUILD_COMMIT || shortCommit(root),
    builtAt: new Date(BUILD_TIME || Date.now()).toISOString(),
  };
}

/** Twelve digits that change with the content of the file, or of the files in the folder. */
function contentVersion(path: string): string {
  const hash = createHash('sha256');
  try {
    // Sorted, because the digest depends on the order in which the files are fed in.
    const files = path.includes('.') ? [path] : readdirSync(path, { recursive: true, encoding: 'utf8' }).sort();
    // A recursive listing also names subfolders; the test for an extension passes over them, as
    // they cannot be read like files.
    for (const file of files)
      if (/\.\w+$/.test(file)) hash.update(readFileSync(file === path ? path : join(path, file)));
  } catch {
    // Without the file its version is that of nothing.
  }
  return hash.digest('hex').slice(0, 12);
}

export const sqlWasmPath = (root: string) => `./sql-wasm.wasm?v=${contentVersion(join(root, 'public/sql-wasm.wasm'))}`;

/** The first script of the page is a module of the app's source, made into one plain script. */
async function bundleSentinel(root: string, settings: Record<string, string>): Promise<string> {
  // A build of its own, kept in memory by `write: false`. Without the project's config file, none
  // of the plugins named there run for it.
  const result = await build({
    root,
    configFile: false,
    logLevel: 'error',
    publicDir: false,
    define: settings,
    build: {
      write: false,
      target: 'es2018',
      lib: { entry: join(root, 'src/mobile/perf/bootSentinel.ts'), formats: ['iife'], name: 'sentinel' },
    },
  });
  // Vite returns one output or an array of them; `flat` makes both a list.
  const [output] = [result].flat() as Rolldown.RolldownOutput[];
  return output?.output[0].code.trim() ?? '';
}

const relative = (fileName: string) => `./${fileName}`;

type Chunk = Rolldown.OutputChunk & { viteMetadata?: { importedCss: Set<string> } };

/** The chunk and all it needs at once. */
function chunkFamily(bundle: Rolldown.OutputBundle, chunk: Chunk, seen = new Set<string>()): Chunk[] {
  // `seen` is shared by the whole recursion, so chunks that import each other do not loop and a
  // chunk reached by two ways is listed once.
  if (seen.has(chunk.fileName)) return [];
  seen.add(chunk.fileName);
  // `imports` holds static imports only; what a chunk loads later by `import()` is left out.
  const needed = chunk.imports.map((name) => bundle[name]).filter((other) => other?.type === 'chunk') as Chunk[];
  return [chunk, ...needed.flatMap((other) => chunkFamily(bundle, other, seen))];
}

/** The slices of the app font that the desktop shell's start window names. */
const splashFonts = (root: string): [fileName: string, source: Uint8Array][] => {
  const splash = readFileSync(join(root, 'public/splash.html'), 'utf8');
  const fonts = join(root, 'node_modules/@fontsource-variable/noto-sans-sc/files');
  // The path is kept as the page writes it, so that the emitted file lies where the page looks for
  // it.
  return Array.from(splash.matchAll(/fonts\/noto-sans-sc\/([\w-]+\.woff2)/g), ([path, name = '']) => [
    path,
    readFileSync(join(fonts, name)),
  ]);
};

/** What the inline scripts of the entry page need to know of the built chunks. */
function readChunkNames(bundle: Rolldown.OutputBundle) {
  const chunks = Object.values(bundle).filter((file) => file.type === 'chunk') as Chunk[];
  const chunkOf = (module: string) => chunks.find(({ moduleIds }) => moduleIds.some((id) => id.endsWith(module)));
  const entry = chunks.find(({ isEntry }) => isEntry);
  const mainArea = chunkOf(MAIN_AREA);
  const loaded = new Set(entry ? chunkFamily(bundle, entry).map(({ fileName }) => fileName) : []);
  // Only what the entry does not already bring. If the entry needs index and vendor, and the main
  // area needs main, vendor and chat, then main and chat remain.
  const added = mainArea ? chunkFamily(bundle, mainArea).filter(({ fileName }) => !loaded.has(fileName)) : [];
  // The hash in a file name changes with its content, so the file is found by the fixed part of
  // its name. Without a match the result is empty.
  const nameOf = (pattern: RegExp) => Object.keys(bundle).find((name) => pattern.test(name)) ?? '';
  const urlOf = (chunk: Chunk | undefined) => (chunk ? relative(chunk.fileName) : '');
  return {
    sdkWorker: nameOf(/\/sdk\.worker-[^/]*\.js$/),
    fontStyles: nameOf(/\/font-[^/]*\.css$/),
    packs: { zh: urlOf(chunkOf(textPack('zh'))), en: urlOf(chunkOf(textPack('en'))) },
    signInPacks: { zh: urlOf(chunkOf(signInPack('zh'))), en: urlOf(chunkOf(signInPack('en'))) },
    mainArea: {
      entry: entry?.fileName.split('/').pop() ?? '',
      scripts: added.map(urlOf),
      styles: added.flatMap(({ viteMetadata }) => Array.from(viteMetadata?.importedCss ?? [], relative)),
    },
  };
}

type ChunkNames = ReturnType<typeof readChunkNames>;
/** The development server has no chunks to load ahead. */
const NO_CHUNKS: ChunkNames = {
  sdkWorker: '',
  fontStyles: '',
  packs: { zh: '', en: '' },
  signInPacks: { zh: '', en: '' },
  mainArea: { entry: '', scripts: [], styles: [] },
};

interface PageValues extends ChunkNames {
  /** the code of the first script */
  sentinel: string;
  sdkAssets: Record<string, string>;
}

/** Fills in what the inline scripts of index.html leave open. */
export function completeEntryPage(
  html: string,
  { sentinel, sdkAssets, sdkWorker, fontStyles, packs, signInPacks, mainArea }: PageValues,
): string {
  // The keys are the placeholders in the page. They are filled in this order, each at its first
  // occurrence only.
  const values: Record<string, string> = {
    '/*__VREL_SENTINEL__*/': sentinel,
    __VREL_SDK_WORKER__: sdkWorker && relative(sdkWorker),
    __VREL_FONT_STYLES__: fontStyles && relative(fontStyles),
    __VREL_SDK_ASSETS__: JSON.stringify(sdkAssets),
    __VREL_TEXT_PACKS__: JSON.stringify({ all: packs, signIn: signInPacks }),
    __VREL_MAIN_AREA__: JSON.stringify(mainArea),
    '<!--__VREL_STARTUP_IMAGES__-->': startupImageLinks(),
  };
  // The value is passed through a function because `replace` gives `$&` and similar signs in a
  // plain string a special meaning, and script code may contain them.
  return Object.entries(values).reduce((text, [name, value]) => text.replace(name, () => value), html);
}

/** The digests under which a policy allows exactly these inline scripts. */
function scriptDigests(html: string): string[] {
  // The digest covers the exact text between the tags, so a single changed space makes the browser
  // refuse the script. Only tags without attributes match.
  return Array.from(html.matchAll(/<script>([\s\S]*?)<\/script>/g), ([, script = '']) => {
    return `'sha256-${createHash('sha256').update(script).digest('base64')}'`;
  });
}

export function securityPolicy(digests: string[], env: Record<string, string>): string {
  const { VITE_API_BASE = '', VITE_IM_WS_URL = '', VITE_STORAGE_BASE = '', VITE_MEDIA_BASE = '' } = env;
  const fileOrigins = (env.VITE_MEDIA_ORIGINS ?? '').split(',').map((origin) => origin.trim());
  // the media server is asked over HTTPS before its websocket opens
  const callServer = [env.VITE_CALL_SERVER ?? '', (env.VITE_CALL_SERVER ?? '').replace(/^ws/, 'http')];
  const servers = [VITE_API_BASE, VITE_IM_WS_URL, VITE_STORAGE_BASE, VITE_MEDIA_BASE, ...fileOrigins, ...callServer]
    .filter((url) => URL.canParse(url))
    .map((url) => `${new URL(url).protocol}//${new URL(url).host}`);
  const ownSources = ["'self'", 'blob:', 'data:', ...new Set(servers)].join(' ');
  return [
    "default-src 'self'",
    `script-src 'self' 'wasm-unsafe-eval' ${digests.join(' ')}`,
    "style-src 'self' 'unsafe-inline'",
    "worker-src 'self' blob:",
    `connect-src ${ownSources}`,
    // a picture from anywhere else could tell its server who looks at it
    `img-src ${ownSources}`,
    `media-src ${ownSources}`,
    "font-src 'self' data:",
    "object-src 'none'",
    "base-uri 'self'",
    "frame-ancestors 'self'",
  ].join('; ');
}

/**
 * The hooks share these variables and rely on Vite's order: `config` fills root, env, record and
 * asset paths, `configResolved` bundles the first script from them, and only then are pages
 * completed. The development server completes the page as it is requested; a build does so once
 * the chunks have their names.
 */
export function bootPages(): Plugin {
  let root = process.cwd();
  let env: Record<string, string> = {};
  let record: BuildRecord;
  let sdkAssets: Record<string, string>;
  let sentinel = '';

  const complete = (html: string, chunks: ChunkNames) => completeEntryPage(html, { ...chunks, sentinel, sdkAssets });

  return {
    name: 'vrel-boot-pages',
    enforce: 'post',

    config(config, { mode }) {
      root = config.root ?? root;
      // Without a prefix argument `loadEnv` returns only variables that begin with VITE_.
      env = loadEnv(mode, root);
      record = readBuildRecord(root);
      sdkAssets = {
        coreWasmPath: `./im-core.wasm?v=${contentVersion(join(root, 'platform/core'))}`,
        sqlWasmPath: sqlWasmPath(root),
        wasmExecUrl: './wasm_exec.js',
      };
      // Gives the SDK worker the name that the pattern in `readChunkNames` looks for; the two must
      // change together.
      const workerName = ({ name }: { name: string }) =>
        name === 'sdkWorker' ? 'assets/sdk.worker-[hash].js' : 'assets/[name]-[hash].js';
      return {
        define: {
          'import.meta.env.VREL_BUILD_INFO': JSON.stringify(record),
          'import.meta.env.VREL_SDK_ASSETS': JSON.stringify(sdkAssets),
        },
        worker: { rolldownOptions: { output: { entryFileNames: workerName } } },
      };
    },

    async configResolved({ command }) {
      if (command !== 'build') return;
      // `define` inserts its values as code, so strings need the quotes that `JSON.stringify`
      // adds.
      sentinel = await bundleSentinel(root, {
        __VREL_COMMIT__: JSON.stringify(record.commit),
        __VREL_API_BASE__: JSON.stringify(env.VITE_API_BASE || '/api'),
      });
    },

    transformIndexHtml: {
      order: 'pre',
      // In a build the page passes through unchanged here, with its placeholders, because the
      // chunk names are not known yet.
      handler: (html, { server }) => (server ? complete(html, NO_CHUNKS) : undefined),
    },

    generateBundle: {
      order: 'post',
      handler(_, bundle) {
        const page = bundle['index.html'];
        // A bundle without the entry page gets none of the files below.
        if (page?.type !== 'asset') return;
        const html = complete(String(page.source), readChunkNames(bundle));
        page.source = html;
        const others = PAGES_WITH_SCRIPTS.map((name) => readFileSync(join(root, 'public', name), 'utf8'));
        // Taken from the completed page, since the filled-in values are part of the scripts. A
        // later change to an inline script would no longer fit its digest. The other pages are
        // read straight from `public`.
        const digests = [html, ...others].flatMap(scriptDigests);
        const apiBase = `${env.VITE_API_BASE || '/api'}/im`;
        const { commit, builtAt } = record;
        const files = {
          'build-info.json': JSON.stringify(record),
          'build-env.json': JSON.stringify({ env: 'production', apiBase, commit, builtAt }),
          'csp-hashes.txt': digests.join(' '),
          'content-security-policy.txt': securityPolicy(digests, env),
        };
        for (const [fileName, source] of Object.entries(files)) {
          this.emitFile({ type: 'asset', fileName, source: `${source}\n` });
        }
        for (const [fileName, source] of splashFonts(root)) this.emitFile({ type: 'asset', fileName, source });
      },
    },
  };
}
