import { useTranslation } from 'react-i18next';
import { PersonAvatar } from '@/components/PersonAvatar';
import { ApplicationList, useSeenApplications } from '@/contacts/ApplicationList';
import { ApplicationRow, ApplicationTrail, applicationStateOf } from '@/contacts/ApplicationRow';
import { isBlankName } from '@/format/text';
import { MOBILE_NS } from '@/i18n/i18n';
import type { ImGroupApplication } from '@/im/types';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { groupApplicationKey } from '@/store/applicationReads';
import { markGroupApplicationsRead, reloadGroupApplicationsSilently, useGroupApplications } from '@/store/contactViews';
import { useDisplayName } from '@/store/displayNames';
import { RequestSummary } from './GroupRequestTexts';

/** The view shows the state of the lists; the reload logs its own failure. */
const reload = () => void reloadGroupApplicationsSilently().catch(() => {});

function RequestRow({ request, mine }: { request: ImGroupApplication; mine: boolean }) {
  const { t } = useTranslation(MOBILE_NS);
  const { groupID, userID, nickname, userFaceURL, reqMsg, handleResult } = request;
  const name = useDisplayName(userID, { copy: nickname });
  return (
    <ApplicationRow
      testId="group-request-row"
      avatar={<PersonAvatar id={userID} name={name} copy={userFaceURL} size="md" />}
      title={name}
      summary={
        <span data-testid="group-request-line">
          <RequestSummary request={request} />
        </span>
      }
      lines={isBlankName(reqMsg) ? [] : [t('applyReason', { v1: reqMsg })]}
      trailing={
        <ApplicationTrail
          state={applicationStateOf(handleResult)}
          mine={mine}
          onView={() =>
            pushPage(`/contacts/group-requests/${encodeURIComponent(groupID)}/${encodeURIComponent(userID)}`)
          }
        />
      }
    />
  );
}

/** Who wants to join the user's groups, and which groups the user wants to join. */
export default function GroupRequestsPage() {
  const { t } = useTranslation(MOBILE_NS);
  const { phase, items, selfID } = useGroupApplications();
  useSeenApplications(items, { reload, markRead: markGroupApplicationsRead });

  return (
    <ApplicationList
      title={t('newGroupRequest')}
      phase={phase}
      rows={items.map((request) => (
        <RequestRow key={groupApplicationKey(request)} request={request} mine={request.userID === selfID} />
      ))}
      emptyTitleKey="uirGroupRequestsEmptyTitle"
      emptyDescriptionKey="uirGroupRequestsEmptyDesc"
      errorTitleKey="uirGroupRequestsLoadFailed"
      onRetry={reload}
    />
  );
}
