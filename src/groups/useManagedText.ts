import { useEffect } from 'react';
import { tMobile } from '@/i18n/i18n';
import { useGroupRoleFlags } from '@/store/useCapabilities';
import { showToast } from '@/ui/feedback';
import { useTextEdit } from '@/ui/useTextEdit';

/** The field of a text that only managers change. Who loses the office while writing reads why the text is gone. */
export function useManagedText(groupID: string, saved: string) {
  const edit = useTextEdit(saved);
  const { groupManager } = useGroupRoleFlags(groupID);
  const isLost = edit.isChanged && !groupManager;
  useEffect(() => {
    if (isLost) showToast(tMobile('uirGroupManagerNoMore'), 'error');
  }, [isLost]);
  return edit;
}
