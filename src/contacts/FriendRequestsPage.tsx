import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import type { ImFriendApplication } from '@/im/types';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { friendApplicationKey } from '@/store/applicationReads';
import { AsyncView } from '@/ui/AsyncView';
import { Avatar } from '@/ui/Avatar';
import { ListSection } from '@/ui/ListSection';
import { SkeletonList } from '@/ui/Skeleton';
import { TopBar } from '@/ui/TopBar';
import { ApplicationRow, ApplicationTrail, applicationStateOf, listStatusOf } from './ApplicationRow';
import { reloadFriendApplicationsSilently } from './relationOps';
import { markFriendApplicationsRead, useFriendApplications } from './relationViews';

/** The view shows the state of the lists; the reload logs its own failure. */
const reload = () => void reloadFriendApplicationsSilently().catch(() => {});

function RequestRow({ request, mine }: { request: ImFriendApplication; mine: boolean }) {
  const { fromUserID, reqMsg, handleResult } = request;
  const [userID, name, faceURL] = mine
    ? [request.toUserID, request.toNickname, request.toFaceURL]
    : [fromUserID, request.fromNickname, request.fromFaceURL];
  return (
    <ApplicationRow
      testId="friend-request-row"
      avatar={<Avatar id={userID} name={name} src={faceURL} size="md" />}
      title={name ?? ''}
      lines={reqMsg?.trim() ? [reqMsg] : []}
      trailing={
        <ApplicationTrail
          state={applicationStateOf(handleResult)}
          mine={mine}
          onView={() => pushPage(`/contacts/friend-requests/${encodeURIComponent(fromUserID)}`)}
        />
      }
    />
  );
}

/** Every friend request, received and sent. */
export default function FriendRequestsPage() {
  const { t } = useTranslation(MOBILE_NS);
  const { phase, items, selfID } = useFriendApplications();
  useBarColors({ top: '--vrel-surface-canvas', bottom: '--vrel-surface-canvas' });
  useEffect(() => {
    markFriendApplicationsRead();
    reload();
  }, []);

  return (
    <>
      <TopBar back title={t('newFriend')} />
      <AsyncView
        fill
        slot="friend-requests"
        status={listStatusOf(phase, items.length)}
        skeleton={<SkeletonList variant="contactSub" card />}
        empty={{
          art: 'contacts',
          titleKey: 'uirFriendRequestsEmptyTitle',
          descriptionKey: 'uirFriendRequestsEmptyDesc',
        }}
        errorTitleKey="uirFriendRequestsLoadFailed"
        onRetry={reload}
      >
        <main className="vq-scroll">
          <div className="vq-page__pad">
            <ListSection inset="avatar">
              {items.map((request) => (
                <RequestRow
                  key={friendApplicationKey(request)}
                  request={request}
                  mine={request.fromUserID === selfID}
                />
              ))}
            </ListSection>
          </div>
        </main>
      </AsyncView>
    </>
  );
}
