/*
 * Runs the inline scripts of the completed entry page in JSDOM and checks what they decide for
 * different visitors: texts, preloads, theme and the early worker. The page is completed once with
 * fixed chunk names, and `open` loads it into a fresh window for each visitor. The last two tests
 * need no window: one reads the policy that is made from build settings, the other the page files
 * themselves.
 */
import { readFileSync } from 'node:fs';
import { JSDOM } from 'jsdom';
import { expect, test } from 'vitest';
import { completeEntryPage, securityPolicy } from './bootPages';

const page = completeEntryPage(readFileSync('index.html', 'utf8'), {
  sentinel: '',
  sdkAssets: { coreWasmPath: './im-core.wasm?v=1', sqlWasmPath: './sql-wasm.wasm?v=1', wasmExecUrl: './wasm_exec.js' },
  sdkWorker: 'assets/sdk.worker-1.js',
  fontStyles: 'assets/font-1.css',
  packs: { zh: './zh.js', en: './en.js' },
  signInPacks: { zh: './zh.sign-in.js', en: './en.sign-in.js' },
  mainArea: { entry: 'index-1.js', scripts: ['./main.js'], styles: ['./main.css'] },
});

interface Visitor {
  languages?: string[];
  stored?: Record<string, string>;
  /** of the phone shell's boot tracer */
  flags?: string;
}

/** Runs the page's inline scripts as the visitor's browser would. */
function open({ languages = ['en-US'], stored = {}, flags }: Visitor) {
  const started: string[] = [];
  const { window } = new JSDOM(page, {
    url: 'https://app.example/',
    runScripts: 'dangerously',
    pretendToBeVisual: true,
    // All of this must be in place before parsing, because the inline scripts run while the page
    // is being parsed and would otherwise see JSDOM's own values.
    beforeParse(view) {
      Object.defineProperty(view.navigator, 'languages', { value: languages });
      Object.defineProperty(view.navigator, 'language', { value: languages[0] });
      for (const [key, value] of Object.entries(stored)) view.localStorage.setItem(key, value);
      // Without flags `VqBoot` is not defined at all, which stands for a page outside the phone
      // shell.
      if (flags !== undefined) Object.assign(view, { VqBoot: { flags: () => flags, mark: () => {} } });
      class FakeWorker extends view.EventTarget {
        /**
         * Records the URL instead of starting a thread, so a test can count the workers that the
         * page asked for.
         */
        constructor(url: string) {
          super();
          started.push(url);
        }
        postMessage() {}
      }
      Object.assign(view, { Worker: FakeWorker });
    },
  });
  const { document } = window;
  // The scripts have already run when the constructor returns, so the links they added can be read
  // without waiting.
  const preloads = Array.from(document.querySelectorAll('link[rel="modulepreload"]'), (link) =>
    link.getAttribute('href'),
  );
  return { document, preloads, started };
}

test('a chosen language picks the texts; name and manifest follow the system', () => {
  const { document, preloads } = open({
    languages: ['zh-TW'],
    stored: { IM_LOCALE: 'en-US', IM_LOCALE_FOLLOW_SYSTEM: '0' },
  });
  // The system asks for Chinese, but the stored choice with following set to '0' wins for the text
  // pack. Name, manifest and `lang` still come out Chinese.
  expect(preloads).toEqual(['./en.sign-in.js']);
  expect(document.getElementById('vq-boot-word')?.textContent).toBe('雀铃');
  expect(document.getElementById('vq-manifest')?.getAttribute('href')).toBe('./m.zh.webmanifest');
  expect(document.documentElement.lang).toBe('zh-CN');
});

// Signed-out visitors get the small sign-in pack; the signed-in one gets the full pack and the
// main area's script. The second visitor stores no follow setting, so the default system language,
// en-US, beats the stored zh-CN.
test.each([
  ['a system with Chinese among its languages', { languages: ['en-US', 'zh-CN'] }, ['./zh.sign-in.js']],
  ['a language chosen earlier, now following the system', { stored: { IM_LOCALE: 'zh-CN' } }, ['./en.sign-in.js']],
  [
    'somebody who is signed in, with chats from the last time',
    { stored: { vrel_im_token: 't', vrel_user_id: 'u1', 'vq.convSnap.v2.u1': '{}' } },
    ['./en.js', './main.js'],
  ],
])('loads ahead for %s', async (_, visitor, expected) => {
  const { preloads } = open(visitor);
  expect(preloads).toEqual(expected);
});

// 'early=10' contains 'early=1', so a plain search for the text would start the worker wrongly;
// the flag has to match as a whole.
test.each([
  ['early=1', 'snap=0 early=1', 1],
  ['a longer flag that begins so', 'early=10', 0],
  ['no shell', undefined, 0],
])('starts the message core early with %s', (_, flags, count) => {
  expect(open({ flags }).started).toHaveLength(count);
});

test.each(['dark', 'light', 'x'])('theme %s', (theme) => {
  const { document } = open({ stored: { 'vrel.theme': theme } });
  expect(document.documentElement.classList.contains('dark')).toBe(theme === 'dark');
});

test('the policy lets the app reach every server that the build names, and no other', () => {
  const policy = securityPolicy([], {
    VITE_API_BASE: 'https://api.example/v1',
    VITE_IM_WS_URL: 'wss://im.example/ws',
    VITE_STORAGE_BASE: '/here',
    VITE_MEDIA_ORIGINS: 'https://old.example, https://cdn.example:8443',
    VITE_CALL_SERVER: 'wss://calls.example',
  });
  // Paths are cut off and ports kept. '/here' is no absolute URL and drops out, and the call
  // server appears under both wss and https.
  const sources =
    "'self' blob: data: https://api.example wss://im.example https://old.example https://cdn.example:8443 " +
    'wss://calls.example https://calls.example';
  expect(policy.split('; ')).toEqual(
    expect.arrayContaining(['connect-src', 'img-src', 'media-src'].map((kind) => `${kind} ${sources}`)),
  );
});

test('every page is plain ASCII: the first script stands before the character set', () => {
  const pages = ['index.html', 'public/splash.html', 'public/proto-blank.html', 'public/webview-update.html'];
  // biome-ignore lint/suspicious/noControlCharactersInRegex: the range of ASCII
  for (const name of pages) expect(readFileSync(name, 'utf8')).toMatch(/^[\x00-\x7f]*$/);
});
