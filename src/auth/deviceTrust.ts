/*
 * Loads the account's devices, shapes the reply into one view and removes devices from the
 * account. The view is cached under a single query key, which the hooks read and the removals
 * edit, so all screens share one list. Each load also passes the protection time on to the store
 * behind the countdown. Signals about other devices, subscribed to when the module is first
 * imported, have the list asked for again. Removals report failure as a value, so callers need no
 * catch.
 */
import { queryOptions } from '@tanstack/react-query';
import { useEffect } from 'react';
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
import { useAnswer } from '@/components/useAnswer';
import { diagLog } from '@/diagnostics/diagLog';
import { onOtherDeviceRemoved } from '@/im/session/businessSignals';
import { watchOfficialNotices } from '@/store/officialNotices';
import { askAgain, askNow, queries, sendChange } from '@/store/queries';
import { failureName } from './accountErrors';
import { setDeviceProtection, useDeviceProtection } from './deviceProtection';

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

type DeviceTrustFailure =
  | { kind: 'fresh'; allowedAt?: number }
  | { kind: 'needBind' }
  | { kind: 'network' }
  | { kind: 'other'; errCode?: number };

export type RemovalResult =
  { ok: true; removed: number; degraded: boolean } | { ok: false; failure: DeviceTrustFailure };

/**
 * Only the ID is checked, so other fields of an entry may still be missing at run time; the sort
 * below therefore falls back to 0 for the last use.
 */
const isDeviceEntry = (value: unknown): value is DeviceEntry => isRecord(value) && typeof value.deviceID === 'string';

/** Puts this device first and the others in the order of their last use. */
export function shapeDeviceTrustView(reply: Partial<DeviceList>): DeviceTrustView {
  const { current, devices } = reply;
  const currentDeviceID = typeof current?.deviceID === 'string' ? current.deviceID : '';
  // Either sign is enough: the entry's own mark, or the ID that the reply gives for the current
  // device. An empty ID must not match an entry.
  const isThisDevice = (device: DeviceEntry) =>
    device.current === true || (currentDeviceID !== '' && device.deviceID === currentDeviceID);
  // The first difference puts this device in front, and the second orders the rest by last use,
  // newest first. With uses old 1, own 2, new 3 the result is own, new, old.
  const sorted = (Array.isArray(devices) ? devices.filter(isDeviceEntry) : []).sort(
    (a, b) => Number(isThisDevice(b)) - Number(isThisDevice(a)) || (b.lastActiveAt || 0) - (a.lastActiveAt || 0),
  );
  const [first] = sorted;
  // When no entry is this device, own stays undefined and the whole list counts as others; slicing
  // off the first one regardless would hide a device.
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
    // The data can be null or lack a time; the failure then carries no allowedAt, and callers have
    // to cope without one.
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

/**
 * Gives false instead of rejecting, so a failed binding does not cost the person the list that has
 * already been loaded.
 */
async function bindQuietly(): Promise<boolean> {
  try {
    await bindDevice();
    return true;
  } catch (error) {
    diagLog(`deviceTrust: bind failed: ${failureName(error)}`, 'warn');
    return false;
  }
}

async function loadView(): Promise<DeviceTrustView> {
  const view = shapeDeviceTrustView((await listDevices()) ?? {});
  // A side effect of every load: the countdown follows the newest reply even where nobody shows
  // the device list.
  setDeviceProtection(view.protectionUntil, view.freshHours);
  return view;
}

const deviceTrust = queryOptions({
  queryKey: ['devices'],
  queryFn: async () => {
    const view = await loadView();
    // Binds at most once per load. After a success the list is fetched again, since the first
    // reply describes the unbound state; if the second still asks for binding, it is returned as
    // it is.
    return view.needBind && (await bindQuietly()) ? loadView() : view;
  },
});

// One has left the account, or signed in.
const renew = () => askAgain(deviceTrust.queryKey);
onOtherDeviceRemoved(renew);
watchOfficialNotices(renew);

/** The devices of the account. */
export function useDeviceTrust() {
  const { data, isError, refetch } = useAnswer(deviceTrust);
  return { view: data, isFailed: isError, refresh: refetch };
}

/** Finds out whether this device counts as new; without an answer the server's refusal tells. */
export function useKnownProtection(): void {
  const { known } = useDeviceProtection();
  useEffect(() => {
    // The error can be dropped here, because a failed load only leaves the protection unknown.
    if (!known) askNow(deviceTrust).catch(() => {});
  }, [known]);
}

/** Never rejects. `wish`: what tells one removal from another. */
async function revoke(
  wish: string,
  isMeant: (device: DeviceEntry) => boolean,
  send: () => Promise<{ removed?: number; revokeDegraded?: boolean } | undefined>,
): Promise<RemovalResult> {
  const { queryKey } = deviceTrust;
  // Counted before sending, as the update below takes these entries out. It serves when the reply
  // names no number: an empty reply for one listed device gives removed 1.
  const shown = queries.getQueryData(queryKey)?.others.filter(isMeant).length;
  try {
    const reply = await sendChange(queryKey, wish, async () => {
      const answer = await send();
      // Takes the devices out of the cached view as soon as the server has agreed, without waiting
      // for a new list. With no view cached yet there is nothing to edit, and undefined stays.
      queries.setQueryData(
        queryKey,
        (view) => view && { ...view, others: view.others.filter((device) => !isMeant(device)) },
      );
      return answer;
    });
    return {
      ok: true,
      removed: positiveWholeOf(reply?.removed) ?? shown ?? 0,
      degraded: reply?.revokeDegraded === true,
    };
  } catch (error) {
    const failure = classifyDeviceTrustError(error);
    diagLog(`deviceTrust: remove failed: ${failure.kind}`, 'warn');
    // A refusal that names a time is news about this device, so the countdown starts from it; the
    // known hours are kept.
    if (failure.kind === 'fresh' && failure.allowedAt) setDeviceProtection(failure.allowedAt);
    return { ok: false, failure };
  }
}

export const revokeDevice = (deviceID: string): Promise<RemovalResult> =>
  revoke(
    deviceID,
    (device) => device.deviceID === deviceID,
    () => removeDevice(deviceID),
  );

/**
 * Accepting every device is right here, because the filter sees just the others; the current
 * device is held apart in the view.
 */
export const revokeOtherDevices = (): Promise<RemovalResult> => revoke('', () => true, removeOtherDevices);
