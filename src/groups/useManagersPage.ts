import { useEffect } from 'react';
import { usePageContext } from '@/mobile/shell/frame/pageContext';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';
import { useSelfGroupRole } from '@/store/selfGroupRole';

/** True while the user manages the group, as far as it is known; the page of somebody who does not closes itself. */
export function useManagersPage(groupID: string): boolean {
  const role = useSelfGroupRole(groupID);
  const { active } = usePageContext();
  const closePage = useClosePage();
  const mayStay = role !== 'member' && role !== 'left';
  useEffect(() => {
    if (active && !mayStay) closePage();
  }, [active, mayStay, closePage]);
  return mayStay;
}
