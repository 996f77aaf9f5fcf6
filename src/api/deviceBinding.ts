import { readLocal, writeLocal } from '@/base/storage';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { getUserID } from './credentials';
import { bindDevice } from './deviceApi';
import { devicePayload, getLocalDeviceId } from './deviceIdentity';

const BOUND_USER_KEY = 'vrel_device_bound_for';
const BOUND_VERSION_KEY = 'vrel_device_bound_version';

/** A phone shell that was slow at the first start gives this installation another ID at the next. */
const installationOf = (version: string) => `${version} ${getLocalDeviceId()}`;

export function setDeviceBound(userID: string, version: string): void {
  writeLocal(BOUND_USER_KEY, userID);
  writeLocal(BOUND_VERSION_KEY, installationOf(version));
}

const isDeviceBound = (userID: string, version: string): boolean =>
  userID !== '' && readLocal(BOUND_USER_KEY) === userID && readLocal(BOUND_VERSION_KEY) === installationOf(version);

let binding = false;

/** Once per user, app version and device ID; a failure is made up for at the next start. */
export async function bindDeviceAtStart(): Promise<void> {
  if (binding) return;
  binding = true;
  try {
    const userID = getUserID();
    const { appVersion } = devicePayload();
    if (!userID || isDeviceBound(userID, appVersion)) return;
    await bindDevice();
    setDeviceBound(userID, appVersion);
    diagLog('device bind ok');
  } catch (error) {
    diagLog(`device bind failed (will retry next start): ${describeError(error)}`, 'warn');
  } finally {
    binding = false;
  }
}
