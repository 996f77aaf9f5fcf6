/*
 * Connects the rules for ending a session to the app's stores, its messages and the HTTP layer.
 * Signals enter through the coordinator, which decides what happens and acts through the ports
 * given here. The generation counter runs beside it, so that asynchronous work can tell whether
 * its session is still the current one.
 */
import {
  hasSessionExpiredHandler,
  rateLimitSessionExpiry,
  reportSessionExpired,
  setSessionExpiryDeferral,
} from '@/api/sessionPolicy';
import { toast } from '@/api/toast';
import { t } from '@/i18n/i18n';
import { useConnectionStore } from '@/store/useConnectionStore';
import { useDeviceProtectionStore } from '@/store/useDeviceProtectionStore';
import { useUserStore } from '@/store/useUserStore';
import { createSessionInvalidCoordinator } from './sessionEndSignals';

export { ACCOUNT_DELETION_REASON, PASSWORD_CHANGED_REASON } from './sessionEndSignals';

let generation = 0;

/** Grows with every start and every end of a session: what began under an older one is stale. */
export const sessionGeneration = () => generation;
export function nextSessionGeneration(): void {
  generation += 1;
}

export const sessionCoordinator = createSessionInvalidCoordinator({
  isInvalid: () => useConnectionStore.getState().state === 'sessionInvalid',
  markInvalid: () => {
    // Raised before the store changes, so whoever reacts to the new state already finds older work
    // stale.
    nextSessionGeneration();
    useConnectionStore.getState().onSessionInvalid();
  },
  markExplained: () => useConnectionStore.getState().onSessionInvalidExplained(),
  logout: () => void useUserStore.getState().userLogout(true),
  showMessage: (messageKey) => {
    // A registered handler takes every message; without one, a device removal becomes a login
    // notice and the rest a rate-limited toast.
    if (hasSessionExpiredHandler()) {
      reportSessionExpired({ messageKey, source: 'sdk' }, () => {});
    } else if (messageKey === 'session.deviceRemoved') {
      useDeviceProtectionStore.getState().setLoginNotice(messageKey);
    } else {
      rateLimitSessionExpiry(() => toast.error(t(messageKey)));
    }
  },
});

setSessionExpiryDeferral(sessionCoordinator.onHttpInvalid);

export const runLocalSessionEnd = sessionCoordinator.runLocalEnd;
export const endSessionGeneric = () => sessionCoordinator.onGeneric('toast.loginExpiration');
