import { useTranslation } from 'react-i18next';
import { ApplicationProcessCard, applicationStateOf } from '@/contacts/ApplicationRow';
import { useApplicationAnswer } from '@/contacts/useApplicationAnswer';
import { isBlankName } from '@/format/text';
import { MOBILE_NS } from '@/i18n/i18n';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { useGroupApplications } from '@/store/contactViews';
import { useDisplayName } from '@/store/displayNames';
import { useUserView } from '@/store/entityViews';
import { approveGroupApplication, declineGroupApplication } from '@/store/groupOperations';
import { Avatar } from '@/ui/Avatar';
import { TopBar } from '@/ui/TopBar';
import { RequestSource } from './GroupRequestTexts';

/** One request to join a group, to be answered. */
export default function ProcessGroupRequestPage() {
  const { t } = useTranslation(MOBILE_NS);
  const { groupID, userID } = useRouteParams();
  const { items } = useGroupApplications();
  const request = items.find((item) => item.groupID === groupID && item.userID === userID);
  const answers = useApplicationAnswer({
    accept: async () => request && approveGroupApplication(request),
    refuse: async () => request && declineGroupApplication(request),
  });

  const view = useUserView(userID);
  const name = useDisplayName(userID, { copy: request?.nickname });

  return (
    <>
      <TopBar back title={t('newGroupRequest')} />
      <main className="vq-scroll">
        {request && (
          <div className="vq-page__pad">
            <ApplicationProcessCard
              userID={userID}
              avatar={
                <Avatar
                  id={userID}
                  name={name}
                  src={view?.faceURL || request.userFaceURL}
                  deleted={view?.deleted}
                  size="lg"
                />
              }
              name={name}
              subline={
                <>
                  {t('applyJoin')} <b className="vq-greq__name">{request.groupName}</b>
                </>
              }
              message={isBlankName(request.reqMsg) ? undefined : request.reqMsg}
              extra={<RequestSource request={request} />}
              state={applicationStateOf(request.handleResult)}
              {...answers}
            />
          </div>
        )}
      </main>
    </>
  );
}
