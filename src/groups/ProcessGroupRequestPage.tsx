import { useTranslation } from 'react-i18next';
import { ApplicationPage } from '@/contacts/ApplicationPage';
import { MOBILE_NS } from '@/i18n/i18n';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { useGroupApplications } from '@/store/contactViews';
import { approveGroupApplication, declineGroupApplication } from '@/store/groupOperations';
import { RequestSource } from './GroupRequestTexts';

/** One request to join a group, to be answered. */
export default function ProcessGroupRequestPage() {
  const { t } = useTranslation(MOBILE_NS);
  const { groupID, userID } = useRouteParams();
  const { items } = useGroupApplications();
  const request = items.find((item) => item.groupID === groupID && item.userID === userID);
  return (
    <ApplicationPage
      title={t('newGroupRequest')}
      application={
        request && {
          userID,
          nickname: request.nickname,
          faceURL: request.userFaceURL,
          message: request.reqMsg,
          handleResult: request.handleResult,
          answer: {
            accept: () => approveGroupApplication(request),
            refuse: () => declineGroupApplication(request),
          },
          subline: (
            <>
              {t('applyJoin')} <b className="vq-greq__name">{request.groupName}</b>
            </>
          ),
          extra: <RequestSource request={request} />,
        }
      }
    />
  );
}
