// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { storeCredentials } from './credentials';
import { bindDeviceAtStart, setDeviceBound } from './deviceBinding';
import { devicePayload } from './deviceIdentity';

/**
 * Hoisted because `vi.mock` is moved above the imports, and its factory needs this mock to exist
 * by then.
 */
const bindDevice = vi.hoisted(() => vi.fn(async () => {}));
vi.mock('./deviceApi', () => ({ bindDevice }));

test('a device is bound again when its phone shell has given it another ID since the sign-in', async () => {
  storeCredentials({ chatToken: 'chat', imToken: 'im', userID: '7' });
  setDeviceBound('7', devicePayload().appVersion);
  await bindDeviceAtStart();
  expect(bindDevice).not.toHaveBeenCalled();
  // This ID fits the accepted pattern, so it is used as it stands and the stored mark no longer
  // matches.
  localStorage.setItem('vrel_device_id', 'id-from-the-shell');
  await bindDeviceAtStart();
  // Finds the mark that the call before it wrote, so the count stays at one.
  await bindDeviceAtStart();
  expect(bindDevice).toHaveBeenCalledOnce();
});
