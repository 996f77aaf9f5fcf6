import type { SdkRuntime } from '@/im/runtimeChoice';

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

const OWNER = 100;
const ADMIN = 60;

export type GroupRole = 'owner' | 'admin' | 'member';

export function groupRoleOf(roleLevel: number | undefined): GroupRole {
  if (roleLevel === OWNER) return 'owner';
  return roleLevel === ADMIN ? 'admin' : 'member';
}

export const isGroupAdminLevel = (roleLevel: number | undefined): boolean => roleLevel === ADMIN;

/** Key of the `mobile` texts; members wear no badge. */
export function groupRoleBadgeKey(roleLevel: number | undefined): 'groupOwner' | 'groupAdmin' | null {
  if (roleLevel === OWNER) return 'groupOwner';
  return roleLevel === ADMIN ? 'groupAdmin' : null;
}

export interface GroupRoleFlags {
  /** owner or admin */
  groupManager: boolean;
  groupOwner: boolean;
}

export const groupRoleFlags = (roleLevel: number | undefined): GroupRoleFlags => ({
  groupManager: roleLevel === OWNER || roleLevel === ADMIN,
  groupOwner: roleLevel === OWNER,
});

/** The member-list filter of the IM core for those whom this role may manage. */
export function memberFilterBelowRole(roleLevel: number | undefined): number {
  if (roleLevel === OWNER) return 4;
  return roleLevel === ADMIN ? 3 : 0;
}

export const canViewMemberInfo = (roleLevel: number | undefined, lookMemberInfo: number | undefined): boolean =>
  groupRoleFlags(roleLevel).groupManager || lookMemberInfo !== 1;
