import { type ApiEnvelope, businessApi } from './client';
import { getChatToken, getImToken, getUserID } from './credentials';
import { devicePayload } from './deviceIdentity';
import { postQuietly } from './quietPost';

export interface DeviceEntry {
  deviceID: string;
  current: boolean;
  lastActiveAt: number;
  deviceName?: string;
  platform?: string;
  /** such as "web" */
  clientKind?: string;
  appVersion?: string;
  lastRegion?: string;
  trustedAt?: number;
  /** trusted, but not signed in now */
  signedOut?: boolean;
}

export interface DeviceList {
  current?: { deviceID: string; protectionUntil?: number; needBind?: boolean };
  devices: DeviceEntry[];
  limit: number;
  freshHours?: number;
  inactiveDays?: number;
  enforce?: boolean;
  needBind?: boolean;
}

interface DeviceRecovery {
  waitHours: number;
  requestedAt: number;
  eligibleAt: number;
}

/** What a sign-in is answered with that needs a login code. */
export interface DeviceChallenge {
  challengeID: string;
  /** whether the account has been signed in on this device before */
  known?: boolean;
  /** names of the devices that show the login code */
  sentTo: string[];
  codeLength: number;
  resendAfterSec: number;
  /** "security_question" when its answer may stand in for the code */
  fallback?: string;
  /** the device that a successful verification signs out */
  limit?: { limit: number; evict?: { deviceName: string } };
  recovery?: { available: boolean } & Partial<DeviceRecovery>;
}

/** The answer to a sign-in from one device too many. */
export interface DeviceLimit {
  challengeID?: string;
  limit: number;
  devices: { deviceName: string; lastActiveAt: number }[];
  fallback?: string;
}

export const requestDeviceVerification = <T>(body: { challengeID: string; code: string }): Promise<ApiEnvelope<T>> =>
  businessApi.post<T>('/account/device/verify', body, { isRepeatable: true });

export const requestSecurityVerification = <T>(body: {
  challengeID: string;
  questionID: number;
  answer: string;
}): Promise<ApiEnvelope<T>> => businessApi.post<T>('/account/device/verify_security', body, { isRepeatable: true });

export const resendDeviceChallenge = async (challengeID: string) =>
  (await businessApi.post<Partial<DeviceChallenge>>('/account/device/resend', { challengeID })).data;

export const requestDeviceRecovery = async (challengeID: string) =>
  (await businessApi.post<DeviceRecovery>('/account/device/recovery/request', { challengeID })).data;

export const listDevices = async () => (await businessApi.post<DeviceList>('/account/devices', {})).data;

export const removeDevice = async (deviceID: string) =>
  (await businessApi.post<{ revokeDegraded?: boolean }>('/account/device/remove', { deviceID }, { isRepeatable: true }))
    .data;

export const removeOtherDevices = async () =>
  (
    await businessApi.post<{ revokeDegraded?: boolean; removed?: number }>(
      '/account/device/remove_others',
      {},
      { isRepeatable: true },
    )
  ).data;

/** Binds this device to the account and gives its ID. */
export async function bindDevice(): Promise<string> {
  const device = devicePayload();
  await businessApi.post<unknown>('/account/device/bind', { ...device, imToken: getImToken() });
  return device.deviceID;
}

const PROBE_TIMEOUT_MS = 6000;

export type DeviceProbe = { ok: true; data: DeviceList | undefined } | { ok: false; errCode?: number };

export async function probeDevicesQuietly(): Promise<DeviceProbe> {
  try {
    const token = getChatToken();
    if (!token) return { ok: false };
    const { envelope } = await postQuietly<DeviceList>('/account/devices', {
      token,
      body: {},
      timeoutMs: PROBE_TIMEOUT_MS,
    });
    if (envelope?.errCode === 0) return { ok: true, data: envelope.data };
    return envelope?.errCode === undefined ? { ok: false } : { ok: false, errCode: envelope.errCode };
  } catch {
    return { ok: false };
  }
}

export async function checkImTokenValidity(): Promise<'valid' | 'invalid' | 'unknown'> {
  try {
    const token = getImToken();
    const userID = getUserID();
    if (!token || !userID) return 'invalid';
    const { envelope } = await postQuietly('/im/user/get_users_info', {
      token,
      body: { userIDs: [userID] },
      timeoutMs: PROBE_TIMEOUT_MS,
    });
    const code = envelope?.errCode;
    if (code === 0) return 'valid';
    return typeof code === 'number' && code >= 1501 && code <= 1507 ? 'invalid' : 'unknown';
  } catch {
    return 'unknown';
  }
}
