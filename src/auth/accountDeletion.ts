/*
 * Translates between the account server and the deletion page. A precheck reply is first reduced
 * to checked fields, then its blockers are laid over a fixed list of requirements to give the rows
 * on screen. The request itself runs inside `runLocalSessionEnd`, and whatever goes wrong comes
 * back as an outcome with a classified failure, so the page handles results and not exceptions.
 */
import { isNetworkError, readErrCode } from '@/api/errorText';
import { transformPassword } from '@/api/transformPassword';
import { fieldsOf, positiveWholeOf } from '@/base/records';
import { diagLog } from '@/diagnostics/diagLog';
import type { FixedPath } from '@/mobile/shell/frame/pagePaths';
import { applyAccountDeletion } from './accountApi';
import { type DeletionTimes, deletionTimesOf } from './accountErrors';
import { setDeviceProtection } from './deviceProtection';
import { tooManyTriesText } from './rateLimits';
import { runLocalSessionEnd } from './session';

const WRONG_PASSWORD = 20001;
const BLOCKED = 21303;
const FRESH_DEVICE = 21503;

export interface DeletionBlocker {
  code: string;
  groupCount?: number;
}

export interface DeletionPrecheck {
  blockers: DeletionBlocker[];
  eligible: boolean;
  coolOffDays?: number;
  deadlineDays?: number;
}

/**
 * Accepts anything: a reply that is not an object, such as a string, gives no blockers, no days
 * and `eligible` false.
 */
export function normalizeDeletionPrecheck(data: unknown): DeletionPrecheck {
  const { blockers, eligible, coolOffDays, deadlineDays } = fieldsOf(data);
  // Unknown codes are kept, since they still count against eligibility below.
  const known = (Array.isArray(blockers) ? blockers : []).flatMap((entry) => {
    const { code, groupCount } = fieldsOf(entry);
    return typeof code === 'string' ? [{ code, groupCount: positiveWholeOf(groupCount) }] : [];
  });
  // The server's yes counts only when it is exactly true and no blocker stands beside it. A reply
  // that contradicts itself is read as a no.
  return {
    blockers: known,
    eligible: eligible === true && known.length === 0,
    coolOffDays: positiveWholeOf(coolOffDays),
    deadlineDays: positiveWholeOf(deadlineDays),
  };
}

interface Action {
  labelKey: string;
  path: FixedPath;
}

interface RequirementRow {
  code: string;
  ok: boolean;
  textKey: string;
  textParams?: { count: number };
  /** where the requirement can be met */
  action?: Action;
}

/**
 * The order here is the order on screen, and the tests rely on it. The codes have to match those
 * in the server's blockers. An entry without an `action` gets no link to a place where it can be
 * met.
 */
const REQUIREMENTS: readonly { code: string; okKey: string; blockedKey: string; action?: Action }[] = [
  {
    code: 'wallet_balance',
    okKey: 'uirAccountDeletionOkWalletBalance',
    blockedKey: 'uirAccountDeletionBlockerWalletBalance',
    action: { labelKey: 'uirAccountDeletionActionWallet', path: '/wallet' },
  },
  {
    code: 'wallet_pending',
    okKey: 'uirAccountDeletionOkWalletPending',
    blockedKey: 'uirAccountDeletionBlockerWalletPending',
    action: { labelKey: 'uirAccountDeletionActionBills', path: '/wallet/bills' },
  },
  {
    code: 'red_packet_active',
    okKey: 'uirAccountDeletionOkRedPacket',
    blockedKey: 'uirAccountDeletionBlockerRedPacket',
  },
  {
    code: 'group_owner',
    okKey: 'uirAccountDeletionOkGroupOwner',
    blockedKey: 'uirAccountDeletionBlockerGroupOwner',
    action: { labelKey: 'uirAccountDeletionActionGroups', path: '/contacts/groups' },
  },
];

/** What has to be true before the account can go, met or not. An operator's account never goes this way. */
export function deletionRequirementRows(blockers: readonly DeletionBlocker[]): RequirementRow[] {
  // With duplicate codes the first blocker wins, including its `groupCount`.
  const blockerOf = (code: string) => blockers.find((blocker) => blocker.code === code);
  // Replaces the whole list, because none of the other requirements would help an operator.
  if (blockerOf('operator_account')) {
    return [{ code: 'operator_account', ok: false, textKey: 'uirAccountDeletionBlockerOperator' }];
  }
  return REQUIREMENTS.map(({ code, okKey, blockedKey, action }) => {
    const blocker = blockerOf(code);
    if (!blocker) return { code, ok: true, textKey: okKey };
    if (code !== 'group_owner') return { code, ok: false, textKey: blockedKey, action };
    // A missing count is taken as 1, which selects the key ending in 'One'. With `groupCount` 2
    // the plain key is used and the text receives 2.
    const count = blocker.groupCount ?? 1;
    return { code, ok: false, textKey: count === 1 ? `${blockedKey}One` : blockedKey, textParams: { count }, action };
  });
}

export type DeletionFailure =
  | { kind: 'wrongPassword' | 'blocked' | 'network' | 'other' }
  | { kind: 'locked'; text: string }
  | { kind: 'fresh'; allowedAt?: number };

export function classifyDeletionError(error: unknown): DeletionFailure {
  // Makes a code given as text comparable. Without a code this is NaN, which equals none of the
  // constants, and the checks further down decide.
  const code = Number(readErrCode(error));
  if (code === WRONG_PASSWORD) return { kind: 'wrongPassword' };
  if (code === BLOCKED) return { kind: 'blocked' };
  if (code === FRESH_DEVICE) {
    // Undefined when the reply holds no usable time; the page then falls back to its own flag.
    return { kind: 'fresh', allowedAt: positiveWholeOf(fieldsOf(fieldsOf(error).data).allowedAt) };
  }
  // Asked after the known codes and before the network check, so a lock is not reported as a
  // general failure.
  const text = tooManyTriesText(error);
  if (text) return { kind: 'locked', text };
  return { kind: isNetworkError(error) ? 'network' : 'other' };
}

export type DeletionOutcome =
  | { kind: 'submitted'; times?: DeletionTimes }
  /** something else had ended the session by then */
  | { kind: 'endedElsewhere' }
  | { kind: 'failed'; failure: DeletionFailure };

/** Asks for the deletion. The server then ends every session, this one too. */
export async function requestAccountDeletion(password: string): Promise<DeletionOutcome> {
  try {
    // Takes the plain password and transforms it here, as `applyAccountDeletion` expects. The
    // second value tells whether this call is the one that ended the session: when it is false,
    // the request did not fail, but there is nothing left for the page to finish.
    const [data, isCommitted] = await runLocalSessionEnd('accountDeleted', () =>
      applyAccountDeletion(transformPassword(password)),
    );
    return isCommitted ? { kind: 'submitted', times: deletionTimesOf(data) } : { kind: 'endedElsewhere' };
  } catch (error) {
    const failure = classifyDeletionError(error);
    diagLog(`accountDeletion: apply failed: ${failure.kind}`, 'warn');
    // Passes the time on to the module that the page's countdown comes from. Without a time there
    // is nothing to count down to, so it is left alone.
    if (failure.kind === 'fresh' && failure.allowedAt) setDeviceProtection(failure.allowedAt);
    return { kind: 'failed', failure };
  }
}
