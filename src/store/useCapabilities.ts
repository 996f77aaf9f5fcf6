/*
 * Hooks that turn the signed-in user's role, an operator check made for admins, and the role level
 * in a group into what components may offer.
 */
import { useEffect, useMemo, useState } from 'react';
import { sdkRuntime } from '@/im/imsdk';
import { checkIsOperator } from './aiOverview';
import {
  type Capabilities,
  canViewMemberInfo,
  capabilitiesOf,
  type GroupRoleFlags,
  groupRoleFlags,
} from './capabilities';
import { useGroupView } from './entityViews';
import { useSelfRoleLevel } from './selfGroupRole';
import { useSelfUserID, useUserStore } from './useUserStore';

/** What the signed-in user may do in the app. */
export function useCapabilities(): Capabilities {
  const userID = useSelfUserID();
  const role = useUserStore((state) => state.selfInfo.role);
  const isAdmin = role === 'admin';
  const [operatorID, setOperatorID] = useState('');
  useEffect(() => {
    if (!isAdmin || !userID) return;
    // An answer that arrives after the user or role has changed, or after unmounting, is dropped.
    let isCurrent = true;
    void checkIsOperator().then((isOperator) => {
      if (isCurrent) setOperatorID(isOperator ? userID : '');
    });
    return () => {
      isCurrent = false;
    };
  }, [isAdmin, userID]);
  // The state is not cleared when the account changes. Comparing the IDs makes an earlier user's
  // answer void in the very render that brings the new user.
  const aiOperator = isAdmin && operatorID !== '' && operatorID === userID;
  // The same object is returned until one of the three values changes.
  return useMemo(() => capabilitiesOf({ userID, role }, { aiOperator }, { sdkRuntime }), [userID, role, aiOperator]);
}

export const useGroupRoleFlags = (groupID: string | undefined): GroupRoleFlags =>
  groupRoleFlags(useSelfRoleLevel(groupID));

export function useCanViewMemberInfo(groupID: string | undefined): boolean {
  const roleLevel = useSelfRoleLevel(groupID);
  const group = useGroupView(groupID);
  return canViewMemberInfo(roleLevel, group?.lookMemberInfo);
}
