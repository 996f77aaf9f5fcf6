/*
 * Runs the app's own API modules against a test platform, so both ends of the wire are checked
 * together. A test registers people on the platform, loads the clients with its address and stores
 * the credentials that later calls use.
 */
import { expect, test, vi } from 'vitest';
import { startTestPlatform } from './testing';

/** The clients read their addresses as they load. */
async function loadClients(url: string) {
  vi.stubEnv('VITE_API_BASE', `${url}/api`);
  // Without this the second loadClients in a test would get the cached modules, which still hold
  // the first address.
  vi.resetModules();
  return {
    ...(await import('@/api/credentials')),
    ...(await import('@/api/deviceApi')),
    ...(await import('@/api/presenceApi')),
    ...(await import('@/api/userApi')),
  };
}

test('the app reads and changes its user, however many people it asks for', async () => {
  const platform = await startTestPlatform({ rateLimits: false });
  const [ann, bob] = [await platform.register('annabel'), await platform.register('bobby')];
  const app = await loadClients(platform.url());
  app.storeCredentials({ chatToken: ann.token, imToken: ann.data.imToken, userID: ann.userID });

  await app.updateUserProfile({ signature: 'On the way', status: 3, allowBeep: 0 });
  const strangers = Array.from({ length: 450 }, (_, index) => `nobody${index}`);
  // Asks for 453 IDs, of which 450 are unknown and Bob's comes twice: unknown ones are left out,
  // and Bob is listed once.
  const { users } = (await app.findUsersFull([ann.userID, ...strangers, bob.userID, bob.userID])).data;
  expect(users.map(({ userID }) => userID)).toEqual([ann.userID, bob.userID]);
  expect(users[0]).toMatchObject({ signature: 'On the way', status: 3, allowBeep: 0, phoneNumber: expect.any(String) });
  // Ann sees her own phone number, but not Bob's.
  expect(users[1]).not.toHaveProperty('phoneNumber');
  expect((await app.searchUsersFull('bobby')).data.users).toMatchObject([{ userID: bob.userID, account: 'bobby' }]);
  await app.reportPresenceFocusByFetch(ann.token, 5, true, 1);
  await expect(app.reportPresenceFocusByFetch('old', 5, true, 2)).rejects.toThrow('errCode=1503');
});

test('a session that was ended elsewhere is told from a server that is away', async () => {
  const platform = await startTestPlatform();
  const ann = await platform.register('annabel');
  const app = await loadClients(platform.url());
  app.storeCredentials({ chatToken: ann.token, imToken: ann.data.imToken, userID: ann.userID });

  const deviceID = await app.bindDevice();
  expect(await app.probeDevicesQuietly()).toMatchObject({ ok: true, data: { current: { deviceID, needBind: false } } });
  expect(await app.checkImTokenValidity()).toBe('valid');
  await app.removeDevice(deviceID);
  // An answer with a code means that the server refused the session; below, where no server
  // answers, the code is missing and the token counts as unknown rather than invalid.
  expect(await app.probeDevicesQuietly()).toEqual({ ok: false, errCode: 1506 });
  expect(await app.checkImTokenValidity()).toBe('invalid');

  const away = await loadClients('http://localhost:9');
  away.storeCredentials({ chatToken: ann.token, imToken: ann.data.imToken, userID: ann.userID });
  expect(await away.probeDevicesQuietly()).toEqual({ ok: false });
  expect(await away.checkImTokenValidity()).toBe('unknown');
});
