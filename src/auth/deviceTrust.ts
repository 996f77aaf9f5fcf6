import { useCallback, useEffect } from 'react';
import { create } from 'zustand';
import { getChatToken } from '@/api/credentials';
import {
  bindDevice,
  type DeviceEntry,
  type DeviceList,
  listDevices,
  removeDevice,
  removeOtherDevices,
} from '@/api/deviceApi';
import { isNetworkError, NETWORK_TEXT_KEY, readErrCode } from '@/api/errorText';
import { isRecord, positiveWholeOf } from '@/base/records';
import { createFreshReads, createSingleFlight } from '@/base/singleFlight';
import { diagLog } from '@/diagnostics/diagLog';
import { onOtherDeviceRemoved } from '@/im/session/businessSignals';
import { watchOfficialNotices } from '@/store/officialNotices';
import { onSynced } from '@/store/useConnectionStore';
import { useDeviceProtectionStore } from '@/store/useDeviceProtectionStore';
import { failureName } from './accountErrors';
import { setDeviceProtection, useDeviceProtection } from './deviceProtection';
import { leaveServer } from './leftSessions';

export interface DeviceTrustView {
  limit?: number;
  freshHours?: number;
  inactiveDays?: number;
  enforce: boolean;
  /** 0 when this device may do everything */
  protectionUntil: number;
  needBind: boolean;
  currentDeviceID: string;
  current?: DeviceEntry;
  /** most recently used first */
  others: DeviceEntry[];
}

interface DeviceTrustState {
  status: 'idle' | 'loading' | 'ready' | 'error';
  view?: DeviceTrustView;
  /** grows when the list has changed elsewhere */
  epoch: number;
}

type DeviceTrustFailure =
  | { kind: 'fresh'; allowedAt?: number }
  | { kind: 'needBind' }
  | { kind: 'network' }
  | { kind: 'other'; errCode?: number };

export type RemovalResult =
  { ok: true; removed: number; degraded: boolean } | { ok: false; failure: DeviceTrustFailure };

const useDeviceTrustStore = create<DeviceTrustState>()(() => ({ status: 'idle', epoch: 0 }));
const { getState, setState } = useDeviceTrustStore;

const isDeviceEntry = (value: unknown): value is DeviceEntry => isRecord(value) && typeof value.deviceID === 'string';

/** Puts this device first and the others in the order of their last use. */
export function shapeDeviceTrustView(reply: Partial<DeviceList>): DeviceTrustView {
  const { current, devices } = reply;
  const currentDeviceID = typeof current?.deviceID === 'string' ? current.deviceID : '';
  const isThisDevice = (device: DeviceEntry) =>
    device.current === true || (currentDeviceID !== '' && device.deviceID === currentDeviceID);
  const sorted = (Array.isArray(devices) ? devices.filter(isDeviceEntry) : []).sort(
    (a, b) => Number(isThisDevice(b)) - Number(isThisDevice(a)) || (b.lastActiveAt || 0) - (a.lastActiveAt || 0),
  );
  const [first] = sorted;
  const own = first && isThisDevice(first) ? first : undefined;
  return {
    limit: positiveWholeOf(reply.limit),
    freshHours: positiveWholeOf(reply.freshHours),
    inactiveDays: positiveWholeOf(reply.inactiveDays),
    enforce: reply.enforce === true,
    protectionUntil: positiveWholeOf(current?.protectionUntil) ?? 0,
    needBind: current?.needBind === true || reply.needBind === true || currentDeviceID === '',
    currentDeviceID,
    current: own,
    others: own ? sorted.slice(1) : sorted,
  };
}

function classifyDeviceTrustError(error: unknown): DeviceTrustFailure {
  const errCode = readErrCode(error);
  if (errCode === 21503) {
    const { data } = error as { data?: { allowedAt?: unknown } | null };
    return { kind: 'fresh', allowedAt: positiveWholeOf(data?.allowedAt) };
  }
  if (errCode === 1001) return { kind: 'needBind' };
  return isNetworkError(error) ? { kind: 'network' } : { kind: 'other', errCode };
}

const FAILURE_KEYS: Record<DeviceTrustFailure['kind'], string> = {
  fresh: 'errCodeFreshDevice',
  network: NETWORK_TEXT_KEY,
  needBind: 'errCodeBadRequest',
  other: 'operationFailed',
};
export const deviceTrustErrorKey = ({ kind }: DeviceTrustFailure) => FAILURE_KEYS[kind];

async function bindQuietly(): Promise<boolean> {
  try {
    await bindDevice();
    return true;
  } catch (error) {
    diagLog(`deviceTrust: bind failed: ${failureName(error)}`, 'warn');
    return false;
  }
}

const { read, noteChange } = createFreshReads();

async function loadView(): Promise<DeviceTrustView> {
  const view = shapeDeviceTrustView((await read(listDevices)) ?? {});
  setDeviceProtection(view.protectionUntil, view.freshHours);
  return view;
}

const singleFlight = createSingleFlight();

/** Finds out whether this device counts as new; without an answer the server's refusal tells. */
export function useKnownProtection(): void {
  const { known } = useDeviceProtection();
  useEffect(() => {
    if (!known) reloadDeviceTrust(true).catch(() => {});
  }, [known]);
}

/** `quiet` leaves a list that is shown as it is until the new one has come; rejects when there is none. */
export const reloadDeviceTrust = (quiet = false): Promise<DeviceTrustView> =>
  singleFlight('reload', async () => {
    const keepsView = () => quiet && getState().view !== undefined;
    if (!keepsView()) setState({ status: 'loading' });
    try {
      let view = await loadView();
      if (view.needBind && (await bindQuietly())) view = await loadView();
      setState({ status: 'ready', view });
      return view;
    } catch (error) {
      diagLog(`deviceTrust: list failed: ${failureName(error)}`, 'warn');
      if (!keepsView()) setState({ status: 'error' });
      throw error;
    }
  });

/** A failure shows in the status, or leaves what is shown. */
const reloadInBackground = (quiet: boolean) => void reloadDeviceTrust(quiet).catch(() => {});

function bumpDeviceTrustEpoch(): void {
  noteChange();
  setState(({ epoch }) => ({ epoch: epoch + 1 }));
}

onOtherDeviceRemoved(bumpDeviceTrustEpoch);

/** The devices of the account, renewed whenever one leaves it or signs in. */
export function useDeviceTrust() {
  const { status, view, epoch } = useDeviceTrustStore();
  useEffect(() => reloadInBackground(epoch > 0), [epoch]);
  useEffect(() => watchOfficialNotices(bumpDeviceTrustEpoch), []);
  useEffect(() => onSynced(bumpDeviceTrustEpoch), []);
  const reload = useCallback(() => reloadInBackground(false), []);
  return { status, view, reload };
}

function dropOthers(isGone: (device: DeviceEntry) => boolean): void {
  noteChange();
  const { view } = getState();
  if (view) setState({ view: { ...view, others: view.others.filter((device) => !isGone(device)) } });
  reloadInBackground(true);
}

async function recoverFromRefusal(error: unknown): Promise<RemovalResult> {
  const failure = classifyDeviceTrustError(error);
  diagLog(`deviceTrust: remove failed: ${failure.kind}`, 'warn');
  if (failure.kind === 'fresh' && failure.allowedAt) setDeviceProtection(failure.allowedAt);
  if (failure.kind === 'needBind') await bindQuietly();
  // it may have been done all the same
  noteChange();
  reloadInBackground(true);
  return { ok: false, failure };
}

/** Never rejects. */
export async function revokeDevice(deviceID: string): Promise<RemovalResult> {
  try {
    const reply = await removeDevice(deviceID);
    dropOthers((device) => device.deviceID === deviceID);
    return { ok: true, removed: 1, degraded: reply?.revokeDegraded === true };
  } catch (error) {
    return recoverFromRefusal(error);
  }
}

/** Never rejects. */
export async function revokeOtherDevices(): Promise<RemovalResult> {
  const shown = getState().view?.others.length ?? 0;
  try {
    const reply = await removeOtherDevices();
    dropOthers(() => true);
    return {
      ok: true,
      removed: positiveWholeOf(reply?.removed) ?? shown,
      degraded: reply?.revokeDegraded === true,
    };
  } catch (error) {
    return recoverFromRefusal(error);
  }
}

/**
 * This device leaves the account as part of a sign-out. It forgets at once that it was trusted: the answer of the
 * server may be late, or come to a closed app.
 */
export async function signOutThisDevice(): Promise<void> {
  const left = leaveServer(getChatToken());
  useDeviceProtectionStore.getState().clearProtection();
  setState({ status: 'idle', view: undefined });
  await left;
}
