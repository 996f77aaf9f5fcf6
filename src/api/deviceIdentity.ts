import { BUILD_INFO } from '@/base/buildInfo';
import { randomUuid } from '@/base/ids';
import { VrelDevice } from '@/base/plugins';
import { textOf } from '@/base/records';
import { desktopShell, isAndroidShell } from '@/base/runtime';
import { readLocal, writeLocal } from '@/base/storage';
import { raceWithDefault } from '@/base/timers';

const DEVICE_ID_KEY = 'vrel_device_id';
const DEVICE_ID_PATTERN = /^[A-Za-z0-9-]{8,64}$/;

/** The platform numbers of the message server. */
const ANDROID_PLATFORM = 2;
const WEB_PLATFORM = 5;
export const currentPlatformID = isAndroidShell ? ANDROID_PLATFORM : (desktopShell()?.getPlatform?.() ?? WEB_PLATFORM);

interface DeviceFacts {
  manufacturer: string;
  model: string;
  osVersion: string;
}

let facts: DeviceFacts | undefined;

/** The ID of this installation; made at the first call where the phone shell gave none. */
export function getLocalDeviceId(): string {
  const stored = readLocal(DEVICE_ID_KEY);
  if (stored && DEVICE_ID_PATTERN.test(stored)) return stored;
  const made = randomUuid();
  writeLocal(DEVICE_ID_KEY, made);
  return made;
}

/** What the server learns about this device with every sign-in. */
export const devicePayload = () => ({ deviceID: getLocalDeviceId(), appVersion: BUILD_INFO.version, ...facts });

/** Asks the phone shell who this device is; always completes. */
export async function readDeviceFacts(timeoutMs = 1000): Promise<void> {
  if (!isAndroidShell) return;
  const bounded = <T>(pending: Promise<T>) => raceWithDefault(pending, timeoutMs, undefined).catch(() => undefined);
  const [id, info] = await Promise.all([bounded(VrelDevice.getDeviceId()), bounded(VrelDevice.getDeviceInfo())]);
  const deviceId = textOf(id?.deviceId);
  if (DEVICE_ID_PATTERN.test(deviceId)) writeLocal(DEVICE_ID_KEY, deviceId);
  if (info) {
    facts = {
      manufacturer: textOf(info.manufacturer),
      model: textOf(info.model),
      osVersion: textOf(info.osVersion),
    };
  }
}
