import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { SingleFieldEditPage } from '@/contacts/SingleFieldEditPage';
import { MOBILE_NS } from '@/i18n/i18n';
import { usePageContext, useRouteParams } from '@/mobile/shell/frame/pageContext';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';
import { useSelfInfo } from '@/store/entityViews';
import { setMyGroupNickname } from '@/store/groupOperations';
import { useMyGroupNickname } from '@/store/groupViews';
import { useSelfGroupRole } from '@/store/selfGroupRole';
import { GROUP_NICKNAME_MAX } from './groupLimits';

/** The name under which the user is known in one group. */
export default function MyGroupNicknamePage() {
  const { t } = useTranslation(MOBILE_NS);
  const { groupID } = useRouteParams();
  const { ready, nickname } = useMyGroupNickname(groupID);
  const { nickname: accountName = '' } = useSelfInfo();
  const { active } = usePageContext();
  const closePage = useClosePage();
  const hasLeft = useSelfGroupRole(groupID) === 'left';
  useEffect(() => {
    if (active && hasLeft) closePage();
  }, [active, hasLeft, closePage]);

  if (!ready || hasLeft) return null;
  return (
    <SingleFieldEditPage
      title={t('myGroupMemberNickname')}
      initial={nickname}
      maxLength={GROUP_NICKNAME_MAX}
      // The name of the account is none of the group: it goes on following the account.
      onSave={(text) => setMyGroupNickname(groupID, text === accountName.trim() ? '' : text)}
    />
  );
}
