// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { storeCredentials } from '@/api/credentials';
import { finishLeftSessions, signOutThisDevice } from './leftSessions';

const fetched = vi.fn<(url: string, init: RequestInit) => Promise<Response>>();
vi.stubGlobal('fetch', fetched);
/**
 * `Headers` reads the token whatever form the request's headers were given in.
 */
const tokens = () => fetched.mock.calls.map(([, { headers }]) => new Headers(headers).get('token'));
const kept = () => localStorage.getItem('vrel_left_sessions');

test('a sign-out without a connection reaches the server later, and then leaves nothing behind', async () => {
  fetched.mockRejectedValueOnce(new TypeError('Failed to fetch'));
  storeCredentials({ chatToken: 'offline', imToken: '', userID: 'alice' });
  await signOutThisDevice();
  // The token is stored before the request goes out, so a failed request leaves it there for
  // another try.
  expect(kept()).toContain('offline');
  // a hotel's page is no answer either
  fetched.mockResolvedValueOnce(new Response('<html>'));
  finishLeftSessions();
  await vi.waitFor(() => expect(fetched).toHaveBeenCalledTimes(2));
  expect(kept()).toContain('offline');
  // A numeric errCode counts as an answer even when it reports an error, so 1506 is enough to drop
  // the token.
  fetched.mockResolvedValue(new Response('{"errCode":1506}'));
  dispatchEvent(new Event('online'));
  await vi.waitFor(() => expect(kept()).toBeNull());
  // One request each from the sign-out, `finishLeftSessions` and the 'online' event.
  expect(tokens()).toEqual(['offline', 'offline', 'offline']);
});
