import { expect, test } from 'vitest';
import { readScriptSteps, STEPS } from './scriptSteps';

const named = Object.fromEntries(Object.values(STEPS).flatMap((paths) => paths.map((path) => [path, [] as string[]])));

/** Modules with what they import; a star marks what is loaded on demand. */
function scriptsOf(modules: Record<string, string[]>) {
  const graph = new Map(Object.entries(modules).map(([id, imports]) => [`/app/${id}`, imports]));
  return readScriptSteps('/app', {
    ids: graph.keys(),
    importsOf(id) {
      const imports = graph.get(id)?.map((name) => `/app/${name}`);
      return imports
        ? {
            importedIds: imports.filter((name) => !name.endsWith('*')),
            dynamicallyImportedIds: imports.filter((name) => name.endsWith('*')).map((name) => name.slice(0, -1)),
          }
        : null;
    },
  });
}

test('a module comes with the first screen that needs it, and never needs a later script', () => {
  const scripts = scriptsOf({
    ...named,
    'src/entry.ts': ['src/wallet/Bills.tsx*', 'src/aiops/Home.tsx*', 'src/groups/Mine.tsx*', 'src/loose.ts*'],
    'src/chat/page/ChatPage.tsx': ['src/bubble.ts'],
    'src/wallet/WalletPage.tsx': ['src/bubble.ts', 'src/coin.ts'],
    'src/bubble.ts': ['src/time.ts'],
    'src/time.ts': ['src/bubble.ts'],
    'src/coin.ts': [],
    'src/wallet/Bills.tsx': ['src/coin.ts', 'src/bill.ts', 'src/radio.ts'],
    'src/bill.ts': [],
    'src/aiops/Home.tsx': ['src/radio.ts'],
    'src/radio.ts': ['src/dot.ts'],
    'src/dot.ts': [],
    'src/groups/Mine.tsx': ['src/time.ts'],
    'src/loose.ts': [],
  });
  const found = ['bubble', 'time', 'coin', 'bill', 'radio', 'dot', 'loose'].map((name) =>
    scripts.get(`/app/src/${name}.ts`),
  );
  expect(found).toEqual(['chat', 'chat', 'next', 'wallet', 'next', 'next', undefined]);
  const screens = ['wallet/Bills', 'aiops/Home', 'groups/Mine'].map((name) => scripts.get(`/app/src/${name}.tsx`));
  expect(screens).toEqual(['wallet', 'aiops', 'pages']);
});

test('a named screen that is gone fails the build', () => {
  const { 'src/chat/page/ChatPage.tsx': _, ...others } = named;
  expect(() => scriptsOf(others)).toThrow('src/chat/page/ChatPage.tsx is gone');
});
