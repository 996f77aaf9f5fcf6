import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { ApplicationPage } from './ApplicationPage';
import { approveFriendApplication, declineFriendApplication } from './relationOps';
import { useFriendApplications } from './relationViews';

/** One received request, to be answered. */
export default function ProcessFriendRequestPage() {
  const { t } = useTranslation(MOBILE_NS);
  const { userID } = useRouteParams();
  const { items, selfID } = useFriendApplications();
  const request = items.find(({ fromUserID, toUserID }) => fromUserID === userID && toUserID === selfID);
  return (
    <ApplicationPage
      title={t('newFriend')}
      application={
        request && {
          userID,
          nickname: request.fromNickname,
          faceURL: request.fromFaceURL,
          message: request.reqMsg,
          handleResult: request.handleResult,
          answer: {
            accept: () => approveFriendApplication(request),
            refuse: () => declineFriendApplication(request),
          },
        }
      }
    />
  );
}
