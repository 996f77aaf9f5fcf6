/*
 * Starts real servers to check that one data directory serves a single server at a time, and that
 * the directory alone is enough to find the address of the running one.
 */
import { mkdir, readdir, writeFile } from 'node:fs/promises';
import { networkInterfaces } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { DataInUse } from './dataLock';
import { startPlatform } from './main';
import { findRunningServer } from './ops/opsRoute';
import { startTestPlatform } from './testing';

test('a second server on the same data touches nothing and ends', async () => {
  const { dataDir } = await startTestPlatform();
  await mkdir(join(dataDir, 'uploads'));
  // Stands for an upload under way: it survives only if the second server gives up before it
  // cleans the directory.
  await writeFile(join(dataDir, 'uploads', 'under way'), '');
  await expect(startPlatform({ port: 0, dataDir })).rejects.toThrow(DataInUse);
  expect(await readdir(join(dataDir, 'uploads'))).toEqual(['under way']);
});

test('a server on an address of its own takes the commands of its staff', async () => {
  const addresses = Object.values(networkInterfaces()).flatMap((list) => list ?? []);
  const own = addresses.find(({ family, internal }) => family === 'IPv4' && !internal);
  const { dataDir, url } = await startTestPlatform({}, own?.address ?? '127.0.0.2');
  expect(await findRunningServer(dataDir)).toBe(url());
});
