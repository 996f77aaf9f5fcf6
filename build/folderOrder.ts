/**
 * The order of the source folders, lowest first: a module imports only from folders before its own.
 * `npm run lint:order` writes it into biome.json as lint rules.
 */
import { readFileSync, writeFileSync } from 'node:fs';

const ORDER = [
  'base',
  'mobile/perf',
  'format',
  'diagnostics',
  'styles',
  'res/lang',
  'i18n',
  'api',
  'localdb',
  'im',
  'store',
  'messages',
  'mobile/shell/frame',
  'ui',
  'notifications',
  'im/session',
  'media',
  'conversations',
  'components',
  'mobile/shell/updater',
  'auth',
  'call',
  'contacts',
  'groups',
  'wallet',
  'aiops',
  'moments',
  'chat/stickers',
  'chat/voice',
  'chat/bubbles',
  'chat/actions',
  'chat/composer',
  'chat/page',
  'chat/info',
  'chat/list',
  'settings',
  'mobile/shell/app',
  'sw',
];

/** Lower folders that a folder must nevertheless keep out of. */
const ALSO_FORBIDDEN: Record<string, string[]> = {
  ui: ['im', 'store', 'messages'],
  'mobile/shell/frame': ['im', 'store', 'messages'],
  sw: ORDER.filter((folder) => !['base', 'format', 'sw'].includes(folder)),
};

/** Lists of names, and the types of texts, which bring nothing else along. */
const ALLOWED_MODULES: Record<string, string[]> = {
  sw: ['im/types', 'messages/customTypes', 'res/lang/translation.en.json'],
};

/**
 * What `platform` shares of `src`: rules, types and lists of names that touch no browser, so that they run on the
 * server too. (`indexedDb` and `localdb` are for the message core.)
 */
const SHARED_WITH_PLATFORM = [
  'format/**',
  ...['durations', 'ids', 'indexedDb', 'lane', 'locks', 'numbers', 'records', 'timers'].map((name) => `base/${name}`),
  'localdb/**',
  ...['conversationIds', 'sdkConfig', 'sdkEvents', 'sdkOperations', 'types'].map((name) => `im/${name}`),
  ...['customTypes', 'forwardedHistory', 'messageMedia'].map((name) => `messages/${name}`),
  ...['aiOpsApi', 'momentsApi'].map((name) => `api/${name}`),
  ...['groupPumpApi', 'groupPumpRules', 'reply/replyConfig', 'zombieApi', 'zombieRules'].map((name) => `aiops/${name}`),
  'auth/verification/verificationForm',
  'moments/replyMarker',
  'wallet/pinRules',
];

/** Only started by URL, never imported. */
const NEVER_IMPORTED = ['localdb', 'sw'];

const isInside = (folder: string, parent: string) => folder.startsWith(`${parent}/`);

interface ForbiddenImports {
  /** in the manner of .gitignore */
  group: string[];
  message: string;
}

const forbid = (includes: string[], patterns: ForbiddenImports[]) => ({
  includes,
  linter: { rules: { style: { noRestrictedImports: { level: 'error', options: { patterns } } } } },
});

function overrideFor(folder: string, position: number) {
  const forbidden = new Set([
    ...ORDER.slice(position + 1),
    ...(ALSO_FORBIDDEN[folder] ?? []),
    ...NEVER_IMPORTED.filter((other) => other !== folder),
  ]);
  const subfolders = ORDER.filter((other) => isInside(other, folder));
  return forbid(
    [`src/${folder}/**`, ...subfolders.map((sub) => `!src/${sub}/**`)],
    [
      {
        group: [
          ...[...forbidden].map((other) => `@/${other}/**`),
          ...(ALLOWED_MODULES[folder] ?? []).map((module) => `!@/${module}`),
        ],
        message: `src/${folder} stands below this folder: move the shared piece down instead.`,
      },
      { group: ['../**'], message: 'Other folders are imported by "@/folder/module".' },
    ],
  );
}

const platformOverride = forbid(
  ['platform/**', '!platform/**/*.test.ts', '!platform/**/test*.ts'],
  [
    {
      group: ['@/**', ...SHARED_WITH_PLATFORM.map((module) => `!@/${module}`)],
      message: 'The platform shares what touches no browser; `build/folderOrder.ts` lists it.',
    },
  ],
);

const configPath = new URL('../biome.json', import.meta.url);
const config = JSON.parse(readFileSync(configPath, 'utf8'));
config.overrides = [
  ...config.overrides.filter((entry: { includes: string[] }) => !/^(src|platform)\//.test(entry.includes[0] ?? '')),
  ...ORDER.map(overrideFor),
  platformOverride,
];
writeFileSync(configPath, `${JSON.stringify(config, null, 2)}\n`);
