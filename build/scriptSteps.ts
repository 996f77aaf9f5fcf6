/**
 * Puts the app's modules into few scripts, since a phone fetches, stores and starts each of them by itself. A module
 * comes in the script in which people first meet it, and every script needs only those before it.
 */
import type { Plugin, Rolldown } from 'vite';

/** What every screen stands on; it stays in the browser's cache when the app's own code changes. */
const VENDOR =
  /node_modules\/(react|react-dom|scheduler|use-sync-external-store|zustand|@tanstack|i18next|react-i18next|axios|dayjs)\//;

/** What the sign-in page needs comes before all of these. */
export const STEPS: Record<string, string[]> = {
  legal: ['src/components/legal/LegalArticle.tsx'],
  main: ['src/mobile/shell/app/MainArea.tsx'],
  tabs: ['src/contacts/ContactsPage.tsx', 'src/settings/MinePage.tsx'],
  chat: ['src/chat/page/ChatPage.tsx'],
  photos: ['src/media/photoViewer.ts'],
  // loaded ahead, once the chats are there
  next: [
    'src/call/currentCall.ts',
    'src/call/CallOverlay.tsx',
    'src/call/room/roomPort.ts',
    'src/call/room/peerRoom.ts',
    'src/chat/info/ChatInfoPage.tsx',
    'src/components/picker/PickerPage.tsx',
    'src/contacts/ProfilePage.tsx',
    'src/contacts/SearchPage.tsx',
    'src/groups/GroupMembersPage.tsx',
    'src/moments/MomentsComposePage.tsx',
    'src/moments/MomentsPage.tsx',
    'src/settings/SettingsPage.tsx',
    'src/wallet/WalletPage.tsx',
  ],
};
const LAST_STEP = 'next';

/** All other screens are rare. These features have a script of their own: one for everything holds up a tap. */
const RARE_FEATURES = ['wallet', 'aiops'];
const OTHER_SCREENS = 'pages';

const LIMITS = { js: 40, css: 12 };

interface ModuleGraph {
  ids: Iterable<string>;
  importsOf(id: string): Pick<Rolldown.ModuleInfo, 'importedIds' | 'dynamicallyImportedIds'> | null;
}

/** Gives the modules that are loaded on demand the names of their scripts. */
export function readScriptSteps(root: string, { ids, importsOf }: ModuleGraph): Map<string, string> {
  const scripts = new Map<string, string>();
  /** The module with all that it needs, but for what is there by then. */
  function collect(id: string, found = new Set<string>()): Set<string> {
    if (scripts.has(id) || found.has(id)) return found;
    found.add(id);
    for (const imported of importsOf(id)?.importedIds ?? []) collect(imported, found);
    return found;
  }

  for (const [script, paths] of Object.entries(STEPS)) {
    for (const path of paths) {
      if (!importsOf(`${root}/${path}`)) throw new Error(`${path} is gone, which build/scriptSteps.ts names.`);
      for (const id of collect(`${root}/${path}`)) scripts.set(id, script);
    }
  }

  const rare = new Map<string, string>();
  for (const screen of Array.from(ids, (id) => importsOf(id)?.dynamicallyImportedIds ?? []).flat()) {
    if (!screen.startsWith(`${root}/src/`) || !screen.endsWith('.tsx')) continue;
    const feature = RARE_FEATURES.find((name) => screen.startsWith(`${root}/src/${name}/`)) ?? OTHER_SCREENS;
    // what several of them need is there before them
    for (const id of collect(screen)) rare.set(id, (rare.get(id) ?? feature) === feature ? feature : LAST_STEP);
  }
  return new Map([...scripts, ...rare]);
}

export function scriptSteps(): Plugin {
  let root = process.cwd();
  let scripts = new Map<string, string>();
  const groups: Rolldown.CodeSplittingGroup[] = [
    // two scripts for the sign-in page: on a slow line many small ones wait for each other
    { name: 'vendor', test: VENDOR, tags: ['$initial'], priority: 1 },
    { name: 'app', tags: ['$initial'] },
    { name: (id) => scripts.get(id), includeDependenciesRecursively: false },
  ];
  return {
    name: 'vrelmoot-script-steps',
    apply: 'build',
    config: () => ({ build: { rolldownOptions: { output: { codeSplitting: { groups } } } } }),
    configResolved(config) {
      root = config.root;
    },
    renderStart() {
      scripts = readScriptSteps(root, { ids: this.getModuleIds(), importsOf: (id) => this.getModuleInfo(id) });
    },
    generateBundle: {
      order: 'post',
      handler(_, bundle) {
        for (const [type, limit] of Object.entries(LIMITS)) {
          const files = Object.keys(bundle).filter((name) => name.endsWith(`.${type}`));
          if (files.length > limit) this.error(`${files.length} files where ${limit} are allowed: ${files.join(', ')}`);
        }
      },
    },
  };
}
