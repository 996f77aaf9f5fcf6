import { useCallback } from 'react';
import { tMobile } from '@/i18n/i18n';
import { useCanViewMemberInfo } from '@/store/useCapabilities';
import { showToast } from '@/ui/feedback';
import { openProfile } from './profilePath';

/** Opens a member's profile, or says that the group keeps its members to itself. */
export function useOpenMember(groupID: string | undefined): (...profile: Parameters<typeof openProfile>) => void {
  const canView = useCanViewMemberInfo(groupID);
  return useCallback(
    (...profile) => {
      if (canView) openProfile(...profile);
      else showToast(tMobile('noLookMemberInfoHint'), 'error');
    },
    [canView],
  );
}
