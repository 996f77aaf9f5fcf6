/*
 * Turns signals from the server into changes of the app's state. A signal is unpacked, its key
 * picks one handler, and that handler checks the fields it uses before it ends the session,
 * updates a store or tells listeners. Wallet listeners are also told after each sync, since
 * signals may have been missed before it.
 */
import { getLocalDeviceId } from '@/api/deviceIdentity';
import { revokeReasonOf, terminateSession } from '@/api/sessionPolicy';
import { createListeners } from '@/base/emitter';
import { fieldsOf, finiteOf, recordOf, textOf } from '@/base/records';
import { diagLog } from '@/diagnostics/diagLog';
import type { BusinessSignals } from '@/im/sdkEvents';
import { storeDisallowLeave } from '@/store/groupSettings';
import { onSynced } from '@/store/useConnectionStore';
import { useLightStatusStore } from '@/store/useLightStatusStore';
import { replacePerson } from '@/store/usePeopleStore';
import { selfUserID, useUserStore } from '@/store/useUserStore';

const otherDeviceRemoved = createListeners();
export const onOtherDeviceRemoved = otherDeviceRemoved.listen;

export interface WalletSignal {
  /** `missed`: while the connection was lost any of them may have come */
  kind: BusinessSignals['vrel.wallet.changed']['kind'] | 'missed';
  refID: string;
  serverTime: number;
}

/**
 * Being a set, it holds a function once even if it is subscribed twice, and a single unsubscribe
 * then removes it.
 */
const walletListeners = new Set<(signal: WalletSignal) => void>();

/** Gives the function that unsubscribes. */
export function subscribeWalletSignal(listener: (signal: WalletSignal) => void): () => void {
  walletListeners.add(listener);
  return () => walletListeners.delete(listener);
}

function tellWallet(signal: WalletSignal): void {
  // The loop runs over a copy, so listeners may subscribe or unsubscribe while they are being
  // told.
  for (const listener of [...walletListeners]) {
    try {
      listener(signal);
    } catch (error) {
      console.warn('wallet signal listener failed', error);
    }
  }
}

onSynced(() => tellWallet({ kind: 'missed', refID: '', serverTime: 0 }));

/** The fields as they came: each handler looks at what it takes. */
type Unchecked<Data> = { [Field in keyof Data]?: unknown };

/** What the app does when the server tells it something; nobody else reads these signals. */
const HANDLERS: { [Key in keyof BusinessSignals]: (data: Unchecked<BusinessSignals[Key]>) => void } = {
  'vrel.session.revoked': (data) => {
    const word = textOf(data.reason).trim().toLowerCase();
    // A reason that the app does not know still ends the session, as an expired token.
    const reason = revokeReasonOf(word) ?? 'tokenExpired';
    // A removal that names another device, or none, must not sign this one out. Other reasons skip
    // this check and end the session whatever device they name.
    if (reason === 'deviceRemoved' && textOf(data.deviceID).trim() !== getLocalDeviceId()) {
      diagLog(`session revoked signal ignored: reason=${word} (not this device)`);
      otherDeviceRemoved.tell();
      return;
    }
    diagLog(`session revoked signal: reason=${word || '(none)'}`, 'warn');
    terminateSession(reason);
  },

  'vrel.wallet.changed': ({ kind, refID, serverTime }) => {
    // The type promises these kinds but the data comes unchecked, so anything else is dropped
    // before it reaches a listener.
    if (kind !== 'balance' && kind !== 'deposit' && kind !== 'withdraw') return;
    tellWallet({ kind, refID: textOf(refID), serverTime: finiteOf(serverTime) ?? 0 });
  },

  'vrel.user.changed': (data) => {
    const userID = textOf(data.userID);
    // The own profile is not taken from this signal.
    if (!userID || userID === selfUserID()) return;
    const { nickname, faceURL, ...rest } = fieldsOf(recordOf(data.user));
    // Without a nickname and a picture as text there is no person to show. That includes a null
    // user, which has no fields at all.
    const isGone = typeof nickname !== 'string' || typeof faceURL !== 'string';
    // The ID comes last over the remaining fields, so the one named by the signal wins over one
    // inside the user record.
    replacePerson(userID, isGone ? null : { ...rest, userID, nickname, faceURL });
  },

  'vrel.user.status_changed': (data) => {
    const { status } = data;
    const userID = textOf(data.userID);
    if (typeof status !== 'number') return;
    const statusExpireAt = finiteOf(data.statusExpireAt) ?? 0;
    const { applySignal } = useLightStatusStore.getState();
    // The store decides whether the signal counts. If it refuses, the own status must stay as it
    // is too, or the two stores would disagree.
    if (!applySignal(userID, status, statusExpireAt, finiteOf(data.serverTime) ?? 0)) return;
    if (userID === selfUserID()) useUserStore.getState().updateSelfInfo({ status, statusExpireAt });
  },

  'vrel.group.leaving': (data) => {
    const groupID = textOf(data.groupID);
    if (groupID) storeDisallowLeave(groupID, data.disallowLeave === true);
  },
};

/**
 * Asks for own properties, since a key such as toString would otherwise find an inherited
 * function.
 */
const isKnown = (key: unknown): key is keyof BusinessSignals => typeof key === 'string' && Object.hasOwn(HANDLERS, key);

/** The signal may come as text, or inside `detail`. */
export function handleBusinessSignal(signal: unknown): void {
  const outer = fieldsOf(recordOf(signal));
  // A key at the top level wins over detail. The data is unpacked again in the next step because
  // it may itself be text.
  const { key, data } = 'key' in outer ? outer : fieldsOf(recordOf(outer.detail));
  if (isKnown(key)) HANDLERS[key](fieldsOf(recordOf(data)));
}
