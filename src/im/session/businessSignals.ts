import { getLocalDeviceId } from '@/api/deviceIdentity';
import { type SessionEndReason, terminateSession } from '@/api/sessionPolicy';
import type { BusinessUser } from '@/api/userApi';
import { type JsonRecord, recordOf } from '@/base/records';
import { diagLog } from '@/diagnostics/diagLog';
import { storeDisallowLeave } from '@/store/groupSettings';
import { onSynced } from '@/store/useConnectionStore';
import { replacePerson } from '@/store/usePeopleStore';
import { selfUserID } from '@/store/useUserStore';

interface SessionRevoked {
  reason: string;
  deviceID?: string;
}

export interface WalletSignal {
  /** `missed`: while the connection was lost any of them may have come */
  kind: 'balance' | 'deposit' | 'withdraw' | 'missed';
  refID: string;
  serverTime: number;
}

function signalData(signal: unknown, key: string): JsonRecord | null {
  const record = recordOf(signal);
  return record?.key === key ? (recordOf(record.data) ?? {}) : null;
}

const textOf = (value: unknown) => (typeof value === 'string' ? value.trim() : '');

export function parseSessionRevoked(signal: unknown): SessionRevoked | null {
  const data = signalData(signal, 'vrel.session.revoked');
  if (!data) return null;
  const deviceID = textOf(data.deviceID);
  return { reason: textOf(data.reason).toLowerCase(), ...(deviceID && { deviceID }) };
}

const isWalletKind = (kind: unknown): kind is WalletSignal['kind'] =>
  kind === 'balance' || kind === 'deposit' || kind === 'withdraw';

function parseWalletChanged(signal: unknown): WalletSignal | null {
  const data = signalData(signal, 'vrel.wallet.changed');
  if (!data || !isWalletKind(data.kind)) return null;
  return {
    kind: data.kind,
    refID: typeof data.refID === 'string' ? data.refID : '',
    serverTime: typeof data.serverTime === 'number' ? data.serverTime : 0,
  };
}

/** Another name, picture or badge, or no account any more. */
function parsePersonChanged(signal: unknown): { userID: string; person: BusinessUser | null } | null {
  const data = signalData(signal, 'vrel.user.changed');
  const userID = textOf(data?.userID);
  if (!userID || userID === selfUserID()) return null;
  const { nickname, faceURL, ...rest } = recordOf(data?.user) ?? {};
  const isGone = typeof nickname !== 'string' || typeof faceURL !== 'string';
  return { userID, person: isGone ? null : { ...rest, userID, nickname, faceURL } };
}

/** Whether the members of a group may leave it has changed. */
function noteGroupLeaving(signal: unknown): void {
  const data = signalData(signal, 'vrel.group.leaving');
  const groupID = textOf(data?.groupID);
  if (groupID) storeDisallowLeave(groupID, data?.disallowLeave === true);
}

const DEVICE_REMOVED_REASON = 'device_removed';

const REVOKE_REASONS: [SessionEndReason, string[]][] = [
  ['tenantSuspended', ['tenant_suspended', 'tenantsuspended', 'tenant_disabled', 'tenant', 'suspended']],
  ['accountDisabled', ['account_banned', 'accountbanned', 'banned', 'forbidden', 'user_banned']],
  ['passwordChanged', ['password_changed', 'passwordchanged', 'password_reset', 'password', 'device_reset']],
  ['accountDeleted', ['account_deletion']],
  ['deviceRemoved', [DEVICE_REMOVED_REASON]],
];

/** The server's word for why it revoked a session. */
const revokeReasonOf = (word: string): SessionEndReason =>
  REVOKE_REASONS.find(([, words]) => words.includes(word))?.[0] ?? 'tokenExpired';

/** Only the removal of a device is meant for one device; every other reason ends them all. */
export const isRevokeForThisDevice = ({ reason, deviceID }: SessionRevoked) =>
  reason !== DEVICE_REMOVED_REASON || deviceID === getLocalDeviceId();

const walletListeners = new Set<(signal: WalletSignal) => void>();

/** Gives the function that unsubscribes. */
export function subscribeWalletSignal(listener: (signal: WalletSignal) => void): () => void {
  walletListeners.add(listener);
  return () => walletListeners.delete(listener);
}

function tellWallet(signal: WalletSignal): void {
  for (const listener of [...walletListeners]) {
    try {
      listener(signal);
    } catch (error) {
      console.warn('wallet signal listener failed', error);
    }
  }
}

onSynced(() => tellWallet({ kind: 'missed', refID: '', serverTime: 0 }));

export function handleBusinessSignal(signal: unknown): void {
  const changed = parsePersonChanged(signal);
  if (changed) replacePerson(changed.userID, changed.person);
  noteGroupLeaving(signal);
  const revoked = parseSessionRevoked(signal);
  if (revoked) {
    if (!isRevokeForThisDevice(revoked)) {
      diagLog(`session revoked signal ignored: reason=${revoked.reason} (not this device)`);
      return;
    }
    diagLog(`session revoked signal: reason=${revoked.reason || '(none)'}`, 'warn');
    terminateSession(revokeReasonOf(revoked.reason));
    return;
  }
  const wallet = parseWalletChanged(signal);
  if (wallet) tellWallet(wallet);
}
