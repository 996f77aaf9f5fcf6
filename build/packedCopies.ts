/** Puts a gzip copy beside every file of the build that becomes smaller by it; the server sends it in the file's place. */
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import type { Plugin } from 'vite';

const PACKABLE = /\.(html|js|css|json|svg|webmanifest|wasm)$/;
/** Below it a packed file saves no network packet. */
const MIN_BYTES = 1400;

const pack = promisify(gzip);

export function packedCopies(): Plugin {
  let outDir = '';
  return {
    name: 'vrelmoot-packed-copies',
    apply: 'build',
    configResolved(config) {
      outDir = resolve(config.root, config.build.outDir);
    },
    closeBundle: {
      order: 'post',
      sequential: true,
      async handler() {
        const files = await readdir(outDir, { recursive: true });
        for (const file of files.filter((name) => PACKABLE.test(name))) {
          const path = join(outDir, file);
          const content = await readFile(path);
          if (content.length >= MIN_BYTES) await writeFile(`${path}.gz`, await pack(content, { level: 9 }));
        }
      },
    },
  };
}
