/** Picks the texts of the sign-in screens out of the packs: on a slow line nobody waits there for all the others. */
import { existsSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Plugin } from 'vite';
import { mergeMobileKeys } from '../src/res/lang/mergeMobileKeys.ts';

const ROOT = fileURLToPath(new URL('..', import.meta.url));
const MODULE_IDS = { en: 'virtual:sign-in-texts/en', zh: 'virtual:sign-in-texts/zh' };
/** What runs before anybody has signed in, and the page that may stand between the sign-in and the chats. */
const FIRST_MODULES = ['src/mobile/shell/app/main.tsx', 'src/auth/ForcedChangePasswordPage.tsx'];

interface TextTree {
  [name: string]: string | TextTree;
}

function sourceFile(root: string, from: string, target: string): string | undefined {
  const path = target.startsWith('@/') ? join(root, 'src', target.slice(2)) : join(dirname(from), target);
  if (!/^(@\/|\.)/.test(target)) return undefined;
  return ['.ts', '.tsx'].map((extension) => path + extension).find((file) => existsSync(file));
}

function initialSources(root: string): string[] {
  const sources = new Map<string, string>();
  const read = (file: string) => {
    if (sources.has(file)) return;
    const source = readFileSync(file, 'utf8');
    sources.set(file, source);
    for (const [, target = ''] of source.matchAll(/^(?:import|export)(?! type)\b[^;]*?'([^']+)';/gm)) {
      const imported = sourceFile(root, file, target);
      if (imported) read(imported);
    }
  };
  for (const module of FIRST_MODULES) read(join(root, module));
  return [...sources.values()];
}

/** Decides by the words in quotes: a key stands there whole, or with its beginning before the first value. */
function createTextCheck(sources: string[]): (key: string) => boolean {
  const words = new Set(sources.flatMap((source) => Array.from(source.matchAll(/['"`]([\w.]+)['"`]/g), ([, w]) => w)));
  const beginnings = sources.flatMap((source) =>
    Array.from(source.matchAll(/`([a-zA-Z][\w.]{3,})\$\{/g), ([, beginning = '']) => beginning),
  );
  return (key) =>
    words.has(key.replace(/_(one|other)$/, '')) || beginnings.some((beginning) => key.startsWith(beginning));
}

function pickTexts(texts: TextTree, isNeeded: (key: string) => boolean, path = ''): TextTree {
  const picked = Object.entries(texts).map(([name, value]): [string, string | TextTree | undefined] => {
    if (typeof value === 'string') return [name, isNeeded(path + name) ? value : undefined];
    const inner = pickTexts(value, isNeeded, `${path}${name}.`);
    return [name, Object.keys(inner).length > 0 ? inner : undefined];
  });
  return Object.fromEntries(picked.filter((entry): entry is [string, string | TextTree] => entry[1] !== undefined));
}

export function signInTexts(): Plugin {
  return {
    name: 'vrelmoot-sign-in-texts',
    resolveId: (id) => (Object.values(MODULE_IDS).includes(id) ? `\0${id}` : undefined),
    load(id) {
      const language = Object.entries(MODULE_IDS).find(([, moduleId]) => id === `\0${moduleId}`)?.[0];
      if (!language) return undefined;
      const read = (table: string) =>
        JSON.parse(readFileSync(join(ROOT, `src/res/lang/${table}.${language}.json`), 'utf8'));
      const isNeeded = createTextCheck(initialSources(ROOT));
      const mobile = mergeMobileKeys(read('mobileFlat'), read('mobileHand'), language === 'zh' ? 'zh' : 'en');
      return [
        `export const translation = ${JSON.stringify(pickTexts(read('translation'), isNeeded))};`,
        `export const mobile = ${JSON.stringify(pickTexts(mobile, isNeeded))};`,
      ].join('\n');
    },
  };
}
