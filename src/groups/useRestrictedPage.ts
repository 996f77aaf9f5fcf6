import { useEffect } from 'react';
import { usePageContext } from '@/mobile/shell/frame/pageContext';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';
import { useSelfGroupRole } from '@/store/selfGroupRole';

/** True while the page is the user's to see, as far as it is known; it closes itself for whoever it is not meant for. */
export function useRestrictedPage(groupID: string, audience: 'members' | 'managers'): boolean {
  const role = useSelfGroupRole(groupID);
  const { active } = usePageContext();
  const closePage = useClosePage();
  const mayStay = role !== 'left' && (audience === 'members' || role !== 'member');
  useEffect(() => {
    if (active && !mayStay) closePage();
  }, [active, mayStay, closePage]);
  return mayStay;
}
