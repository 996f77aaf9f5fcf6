import type { SessionEndReason } from '@/api/sessionPolicy';
import type { KeptForReturn } from './formerChats';

interface SessionEnd {
  /** of the `mobile` texts; the title is `session.end.<reason>.title` */
  textKey: string;
  /** decides what the next person at this browser could find */
  keeps: KeptForReturn;
  /** false: all that is known is that the session is over, and a better reason may follow */
  isExplained: boolean;
}

/** What the end of a session means: whoever adds a reason says it all here. */
export const SESSION_ENDS: Record<SessionEndReason, SessionEnd> = {
  tokenExpired: { textKey: 'errCodeSessionExpired', keeps: 'chats', isExplained: false },
  tokenInvalid: { textKey: 'errCodeSessionExpired', keeps: 'chats', isExplained: false },
  restoreFailed: { textKey: 'errCodeSessionExpired', keeps: 'chats', isExplained: false },
  kicked: { textKey: 'sessionEndedUnknown', keeps: 'unsent', isExplained: false },
  passwordChanged: { textKey: 'uirChangePasswordReloginHint', keeps: 'unsent', isExplained: true },
  accountDisabled: { textKey: 'errCodeAccountSuspended', keeps: 'unsent', isExplained: true },
  tenantSuspended: { textKey: 'errCodeTenantSuspended', keeps: 'unsent', isExplained: true },
  accountDeleted: { textKey: 'uirAccountDeletionSessionEnded', keeps: 'nothing', isExplained: true },
  // Who removes a device has perhaps lost it.
  deviceRemoved: { textKey: 'session.deviceRemoved', keeps: 'nothing', isExplained: true },
};

export const isSessionEndReason = (word: string): word is SessionEndReason => Object.hasOwn(SESSION_ENDS, word);
