import { useTranslation } from 'react-i18next';
import { PersonAvatar } from '@/components/PersonAvatar';
import { MOBILE_NS } from '@/i18n/i18n';
import type { ImFriendApplication } from '@/im/types';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { friendApplicationKey } from '@/store/applicationReads';
import { useDisplayName } from '@/store/displayNames';
import { ApplicationList, useSeenApplications } from './ApplicationList';
import { ApplicationRow, ApplicationTrail, applicationStateOf } from './ApplicationRow';
import { reloadFriendApplicationsSilently } from './relationOps';
import { markFriendApplicationsRead, useFriendApplications } from './relationViews';

/** The view shows the state of the lists; the reload logs its own failure. */
const reload = () => void reloadFriendApplicationsSilently().catch(() => {});

function RequestRow({ request, mine }: { request: ImFriendApplication; mine: boolean }) {
  const { fromUserID, reqMsg, handleResult } = request;
  const [userID, copy, faceURL] = mine
    ? [request.toUserID, request.toNickname, request.toFaceURL]
    : [fromUserID, request.fromNickname, request.fromFaceURL];
  const name = useDisplayName(userID, { copy });
  return (
    <ApplicationRow
      testId="friend-request-row"
      avatar={<PersonAvatar id={userID} name={name} copy={faceURL} size="md" />}
      title={name}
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
  useSeenApplications(items, { reload, markRead: markFriendApplicationsRead });

  return (
    <ApplicationList
      title={t('newFriend')}
      phase={phase}
      rows={items.map((request) => (
        <RequestRow key={friendApplicationKey(request)} request={request} mine={request.fromUserID === selfID} />
      ))}
      emptyTitleKey="uirFriendRequestsEmptyTitle"
      emptyDescriptionKey="uirFriendRequestsEmptyDesc"
      errorTitleKey="uirFriendRequestsLoadFailed"
      onRetry={reload}
    />
  );
}
