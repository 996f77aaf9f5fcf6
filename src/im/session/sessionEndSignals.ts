/** Decides which one explanation a person gets when a session ends and several signals say so. */

export const ACCOUNT_DELETION_REASON = 'account_deletion';
export const DEVICE_REMOVED_REASON = 'device_removed';
export const PASSWORD_CHANGED_REASON = 'password_changed';
const GRACE_MS = 1500;

const REASON_KEYS: [key: string, reasons: string[]][] = [
  ['errCode.tenantSuspended', ['tenant_suspended', 'tenantsuspended', 'tenant_disabled', 'tenant', 'suspended']],
  ['errCode.accountSuspended', ['account_banned', 'accountbanned', 'banned', 'forbidden', 'user_banned']],
  [
    'changePwd.successReloginHint',
    [PASSWORD_CHANGED_REASON, 'passwordchanged', 'password_reset', 'password', 'device_reset'],
  ],
  ['accountDeletion.sessionEnded', [ACCOUNT_DELETION_REASON]],
  ['session.deviceRemoved', [DEVICE_REMOVED_REASON]],
];

const normalized = (reason: string) => reason.trim().toLowerCase();

export const revokeReasonKey = (reason: string) =>
  REASON_KEYS.find(([, reasons]) => reasons.includes(normalized(reason)))?.[0] ?? 'toast.loginExpiration';

interface SessionEndPorts {
  isInvalid(): boolean;
  markInvalid(): void;
  /** the person learns the true reason */
  markExplained(): void;
  logout(): void;
  showMessage(textKey: string): void;
}

type HttpAction = () => void;

/** What arrived while this device was ending the session itself; the first of each kind. */
interface LocalEnd {
  reason: string;
  revoke?: string;
  textKey?: string;
  httpAction?: HttpAction;
}

export function createSessionInvalidCoordinator(ports: SessionEndPorts) {
  let messageTimer: ReturnType<typeof setTimeout> | null = null;
  let localEnd: LocalEnd | null = null;
  let hasEndedLocally = false;
  /** the kick that waits for its grace time or its recovery */
  let kick: { timer: ReturnType<typeof setTimeout> } | null = null;

  function cancelMessage(): void {
    if (messageTimer) clearTimeout(messageTimer);
    messageTimer = null;
  }

  function cancelKick(): void {
    clearTimeout(kick?.timer);
    kick = null;
  }

  /** True when the signal needs no handling now. */
  function isAbsorbed(textKey: string): boolean {
    if (hasEndedLocally || ports.isInvalid()) return true;
    if (!localEnd) return false;
    localEnd.textKey ??= textKey;
    return true;
  }

  /** The session is over and nobody has said why: a revoke within the grace time still may. */
  function onGeneric(textKey: string): void {
    if (isAbsorbed(textKey)) return;
    cancelKick();
    ports.markInvalid();
    ports.logout();
    messageTimer = setTimeout(() => {
      messageTimer = null;
      ports.showMessage(textKey);
    }, GRACE_MS);
  }

  /** `recover` resolves to true when the session goes on. */
  function onKicked(textKey: string, recover: () => Promise<boolean>): void {
    if (isAbsorbed(textKey) || kick) return;
    const current = {
      timer: setTimeout(async () => {
        const isRestored = await recover().catch(() => false);
        if (kick !== current) return;
        kick = null;
        if (!isRestored) onGeneric(textKey);
      }, GRACE_MS),
    };
    kick = current;
  }

  function onRevoked(reason: string): void {
    if (hasEndedLocally) return;
    cancelKick();
    if (localEnd?.reason === normalized(reason)) {
      // The server's echo of what this device is doing.
      localEnd.revoke = reason;
      return;
    }
    localEnd = null;
    const textKey = revokeReasonKey(reason);
    ports.markExplained();
    if (!ports.isInvalid()) {
      ports.markInvalid();
      ports.logout();
      ports.showMessage(textKey);
    } else if (messageTimer) {
      cancelMessage();
      ports.showMessage(textKey);
    }
  }

  function onHttpInvalid(action: HttpAction): void {
    // What ends the session already speaks for itself, at the latest after its grace time.
    if (hasEndedLocally || ports.isInvalid()) return;
    if (localEnd) localEnd.httpAction ??= action;
    else action();
  }

  function beginLocalEnd(reason: string): void {
    if (!hasEndedLocally && !ports.isInvalid()) localEnd = { reason: normalized(reason) };
  }

  /** False when the session has ended in another way meanwhile. */
  function commitLocalEnd(): boolean {
    if (!localEnd) return false;
    localEnd = null;
    cancelMessage();
    hasEndedLocally = true;
    ports.markExplained();
    ports.markInvalid();
    return true;
  }

  function abortLocalEnd(): void {
    const held = localEnd;
    localEnd = null;
    if (held?.revoke !== undefined) onRevoked(held.revoke);
    else if (held?.textKey) onGeneric(held.textKey);
    else held?.httpAction?.();
  }

  return {
    onGeneric,
    onKicked,
    onRevoked,
    onHttpInvalid,
    /** Runs work that ends the session from here; gives its result and whether it was this that ended it. */
    async runLocalEnd<T>(reason: string, work: () => Promise<T>): Promise<[result: T, committed: boolean]> {
      beginLocalEnd(reason);
      try {
        const result = await work();
        return [result, commitLocalEnd()];
      } catch (error) {
        abortLocalEnd();
        throw error;
      }
    },
    reset(): void {
      cancelMessage();
      cancelKick();
      localEnd = null;
      hasEndedLocally = false;
    },
  };
}
