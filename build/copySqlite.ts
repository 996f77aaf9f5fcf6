/** SQLite for the database worker: its compiled modules, under the names that the app asks for. */
import { copyFileSync, mkdirSync } from 'node:fs';
import type { Plugin } from 'vite';

const FROM = new URL('../node_modules/@journeyapps/wa-sqlite/dist/', import.meta.url);
const TO = new URL('../public/', import.meta.url);

const MODULES = {
  'wa-sqlite-jspi.wasm': 'sql-wasm.wasm',
  'wa-sqlite.wasm': 'sql-wasm-sync.wasm',
};

/** Puts them beside the other static files, where the dev server and the build find them. */
export function copySqlite(): void {
  mkdirSync(TO, { recursive: true });
  for (const [source, target] of Object.entries(MODULES)) copyFileSync(new URL(source, FROM), new URL(target, TO));
}

/** The package names its modules by URL, so the build would pack a second copy of each: `worker.plugins`. */
export function leaveSqliteOut(): Plugin {
  return {
    name: 'leave-sqlite-out',
    apply: 'build',
    transform: {
      filter: { id: /wa-sqlite\/dist\/.*\.mjs/ },
      handler: (code) => code.replace(/new URL\("[^"]+\.wasm", ?import\.meta\.url\)\.href/g, '""'),
    },
  };
}
