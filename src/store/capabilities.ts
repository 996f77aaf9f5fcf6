/*
 * Turns the user's account role, and separately the level inside one group, into plain flags and
 * keys that callers can test. The functions are pure and keep no state, and the two kinds of role
 * never mix: an app admin gets no group rights here.
 */
import type { SdkRuntime } from '@/im/runtimeChoice';
import { ROLE_LEVEL } from '@/im/types';

/** What the signed-in user may do in the whole app. */
export interface Capabilities {
  canOpsConsole: boolean;
  canAiOps: boolean;
  canSeePresence: boolean;
  canDeleteForBoth: boolean;
  privileged: boolean;
  canWallet: boolean;
  canUploadDiagLog: boolean;
  canSelfBindPhone: boolean;
  canMomentAiComment: boolean;
}

/**
 * Without a userID every flag is false, even if the role says admin. An admin has all the others
 * but cannot bind a phone; the AI console also needs aiOperator to be exactly true.
 */
export function capabilitiesOf(
  { userID, role }: { userID?: string; role?: string },
  { aiOperator }: { aiOperator?: boolean } = {},
  { sdkRuntime }: { sdkRuntime?: SdkRuntime } = {},
): Capabilities {
  const isSignedIn = Boolean(userID);
  const isAdmin = isSignedIn && role === 'admin';
  return {
    canOpsConsole: isAdmin,
    canAiOps: isAdmin && aiOperator === true,
    canSeePresence: isAdmin,
    canDeleteForBoth: isAdmin,
    privileged: isAdmin,
    canWallet: isSignedIn,
    canUploadDiagLog: isSignedIn && sdkRuntime === 'native',
    canSelfBindPhone: isSignedIn && !isAdmin,
    canMomentAiComment: isAdmin,
  };
}

export type GroupRole = 'owner' | 'admin' | 'member';

/**
 * An undefined or unknown level counts as member, the role with the fewest rights.
 */
export function groupRoleOf(roleLevel: number | undefined): GroupRole {
  if (roleLevel === ROLE_LEVEL.owner) return 'owner';
  return roleLevel === ROLE_LEVEL.admin ? 'admin' : 'member';
}

/**
 * False for the owner; groupManager covers both.
 */
export const isGroupAdminLevel = (roleLevel: number | undefined): boolean => roleLevel === ROLE_LEVEL.admin;

/** Key of the `mobile` texts; members wear no badge. */
export function groupRoleBadgeKey(roleLevel: number | undefined): 'groupOwner' | 'groupAdmin' | null {
  if (roleLevel === ROLE_LEVEL.owner) return 'groupOwner';
  return roleLevel === ROLE_LEVEL.admin ? 'groupAdmin' : null;
}

export interface GroupRoleFlags {
  /** owner or admin */
  groupManager: boolean;
  groupOwner: boolean;
}

export const groupRoleFlags = (roleLevel: number | undefined): GroupRoleFlags => ({
  groupManager: roleLevel === ROLE_LEVEL.owner || roleLevel === ROLE_LEVEL.admin,
  groupOwner: roleLevel === ROLE_LEVEL.owner,
});

/** The member-list filter of the IM core for those whom this role may manage. */
export function memberFilterBelowRole(roleLevel: number | undefined): number {
  if (roleLevel === ROLE_LEVEL.owner) return 4;
  return roleLevel === ROLE_LEVEL.admin ? 3 : 0;
}

/**
 * Only the value 1 closes the profiles, and never to owner or admin; an undefined setting leaves
 * them open.
 */
export const canViewMemberInfo = (roleLevel: number | undefined, lookMemberInfo: number | undefined): boolean =>
  groupRoleFlags(roleLevel).groupManager || lookMemberInfo !== 1;
