import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { useDisplayName } from '@/store/displayNames';
import { useUserView } from '@/store/entityViews';
import { Avatar } from '@/ui/Avatar';
import { TopBar } from '@/ui/TopBar';
import { ApplicationProcessCard, applicationStateOf } from './ApplicationRow';
import { approveFriendApplication, declineFriendApplication } from './relationOps';
import { useFriendApplications } from './relationViews';
import { useApplicationAnswer } from './useApplicationAnswer';

/** One received request, to be answered. */
export default function ProcessFriendRequestPage() {
  const { t } = useTranslation(MOBILE_NS);
  const { userID } = useRouteParams();
  const { items, selfID } = useFriendApplications();
  const request = items.find(({ fromUserID, toUserID }) => fromUserID === userID && toUserID === selfID);
  const answers = useApplicationAnswer({
    accept: async () => request && approveFriendApplication(request),
    refuse: async () => request && declineFriendApplication(request),
  });

  const view = useUserView(userID);
  const name = useDisplayName(userID, { copy: request?.fromNickname });

  return (
    <>
      <TopBar back title={t('newFriend')} />
      <main className="vq-scroll">
        {request && (
          <div className="vq-page__pad">
            <ApplicationProcessCard
              userID={userID}
              avatar={
                <Avatar
                  id={userID}
                  name={name}
                  src={view?.faceURL || request.fromFaceURL}
                  deleted={view?.deleted}
                  size="lg"
                />
              }
              name={name}
              message={request.reqMsg?.trim() ? request.reqMsg : undefined}
              state={applicationStateOf(request.handleResult)}
              {...answers}
            />
          </div>
        )}
      </main>
    </>
  );
}
