import { useTranslation } from 'react-i18next';
import { SingleFieldEditPage } from '@/contacts/SingleFieldEditPage';
import { MOBILE_NS } from '@/i18n/i18n';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { useSelfInfo } from '@/store/entityViews';
import { setMyGroupNickname } from '@/store/groupOperations';
import { useMyGroupNickname } from '@/store/groupViews';
import { GROUP_NICKNAME_MAX } from './groupLimits';
import { useRestrictedPage } from './useRestrictedPage';

/** The name under which the user is known in one group. */
export default function MyGroupNicknamePage() {
  const { t } = useTranslation(MOBILE_NS);
  const { groupID } = useRouteParams();
  const { ready, nickname } = useMyGroupNickname(groupID);
  const { nickname: accountName = '' } = useSelfInfo();
  const mayStay = useRestrictedPage(groupID, 'members');

  if (!ready || !mayStay) return null;
  return (
    <SingleFieldEditPage
      title={t('myGroupMemberNickname')}
      saved={nickname}
      maxLength={GROUP_NICKNAME_MAX}
      // The name of the account is none of the group: it goes on following the account.
      onSave={(text) => setMyGroupNickname(groupID, text === accountName.trim() ? '' : text)}
    />
  );
}
