/** Puts packed copies beside every file of the build that becomes smaller by it; the server sends one in its place. */
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants, gzip } from 'node:zlib';
import type { Plugin } from 'vite';

const PACKABLE = /\.(html|js|css|json|svg|webmanifest|wasm)$/;
/** Below it a packed file saves no network packet. */
const MIN_BYTES = 1400;

/** The last steps of Brotli take very long for what they save of a large file. */
const LARGE_BYTES = 500_000;

const packForAll = promisify(gzip);
const packForMost = promisify(brotliCompress);

async function writeCopies(path: string): Promise<void> {
  const content = await readFile(path);
  if (content.length < MIN_BYTES) return;
  const quality = content.length > LARGE_BYTES ? 9 : constants.BROTLI_MAX_QUALITY;
  const params = { [constants.BROTLI_PARAM_QUALITY]: quality, [constants.BROTLI_PARAM_SIZE_HINT]: content.length };
  await Promise.all([
    packForAll(content, { level: 9 }).then((packed) => writeFile(`${path}.gz`, packed)),
    packForMost(content, { params }).then((packed) => writeFile(`${path}.br`, packed)),
  ]);
}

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
        await Promise.all(files.filter((name) => PACKABLE.test(name)).map((name) => writeCopies(join(outDir, name))));
      },
    },
  };
}
