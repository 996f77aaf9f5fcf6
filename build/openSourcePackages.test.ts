/*
 * Runs the package list on this project's own lock file and sources, and checks that it is sorted,
 * complete in versions and licenses, and free of a server package.
 */
import { expect, test } from 'vitest';
import { openSourcePackages } from './openSourcePackages.ts';

test('lists what the app is built from, not what the local platform needs', () => {
  const packages = openSourcePackages(process.cwd());
  const names = packages.map(({ name }) => name);
  expect(names).toEqual(expect.arrayContaining(['react', 'scheduler', '@journeyapps/wa-sqlite', 'workbox-precaching']));
  expect(names).not.toContain('fastify');
  expect(names).toEqual([...names].sort());
  expect(packages.filter(({ version, license }) => !version || !license)).toEqual([]);
});
