/** Lists the published packages that the app is built from, for its open-source notices. */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Plugin } from 'vite';

const MODULE_ID = 'virtual:open-source-packages';

/** What runs in the browser; the local platform's own packages are not part of the app. */
const APP_FOLDERS = ['src', 'platform/core'];

interface LockedPackage {
  version: string;
  license?: string;
  dependencies?: Record<string, string>;
}

/** A package whose record names no license has it in a file. */
function licenseFromFile(folder: string): string {
  const text = readFileSync(join(folder, 'LICENSE'), 'utf8');
  const [, name] = /^\s*(?:The )?(\w+) License/.exec(text) ?? [];
  if (!name) throw new Error(`The license of ${folder} is not known.`);
  return name;
}

export function openSourcePackages(root: string) {
  const read = (path: string) => readFileSync(join(root, path), 'utf8');
  const locked: Record<string, LockedPackage> = JSON.parse(read('package-lock.json')).packages;
  const sources = APP_FOLDERS.flatMap((folder) =>
    readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' })
      .filter((path) => /(?<!\.test)\.(tsx?|css)$/.test(path))
      .map((path) => read(join(folder, path))),
  ).join('\n');
  const isImported = (name: string) =>
    ['"', "'"].some((quote) => new RegExp(`${quote}${name}[/${quote}]`).test(sources));

  const found = new Set<string>();
  /** npm looks for a package beside the one that needs it, then further out. */
  function add(name: string, neededBy: string) {
    const place = `${neededBy}${neededBy && '/'}node_modules/${name}`;
    if (!locked[place]) {
      if (neededBy) add(name, neededBy.slice(0, Math.max(0, neededBy.lastIndexOf('/node_modules/'))));
      return;
    }
    if (found.has(place)) return;
    found.add(place);
    for (const dependency of Object.keys(locked[place].dependencies ?? {})) add(dependency, place);
  }
  for (const name of Object.keys(locked['']?.dependencies ?? {})) if (isImported(name)) add(name, '');

  return [...found]
    .map((place) => {
      const { version = '', license = licenseFromFile(join(root, place)) } = locked[place] ?? {};
      return { name: place.slice(place.lastIndexOf('node_modules/') + 'node_modules/'.length), version, license };
    })
    .sort((a, b) => (a.name < b.name ? -1 : 1));
}

export function openSourceList(): Plugin {
  let root = process.cwd();
  return {
    name: 'vrelmoot-open-source-list',
    configResolved(config) {
      root = config.root;
    },
    resolveId: (id) => (id === MODULE_ID ? `\0${MODULE_ID}` : undefined),
    load: (id) => (id === `\0${MODULE_ID}` ? `export default ${JSON.stringify(openSourcePackages(root))}` : undefined),
  };
}
