import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { ApplicationProcessCard, applicationStateOf } from '@/contacts/ApplicationRow';
import { isBlankName } from '@/format/text';
import { MOBILE_NS } from '@/i18n/i18n';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';
import { useGroupApplications } from '@/store/contactViews';
import { RELATION_ACTION_FALLBACK_KEYS } from '@/store/groupErrors';
import { approveGroupApplication, declineGroupApplication } from '@/store/groupOperations';
import { Avatar } from '@/ui/Avatar';
import { TopBar } from '@/ui/TopBar';
import { useExclusive } from '@/ui/useExclusive';
import { RequestSource } from './GroupRequestTexts';
import { showGroupFailure } from './groupFailure';

const ANSWERS = {
  accept: { send: approveGroupApplication, fallback: RELATION_ACTION_FALLBACK_KEYS.accept },
  refuse: { send: declineGroupApplication, fallback: RELATION_ACTION_FALLBACK_KEYS.reject },
} as const;

/** One request to join a group, to be answered. */
export default function ProcessGroupRequestPage() {
  const { t } = useTranslation(MOBILE_NS);
  const { groupID, userID } = useRouteParams();
  const { items } = useGroupApplications();
  const closePage = useClosePage();
  const { busy, run } = useExclusive();
  const [answer, setAnswer] = useState<keyof typeof ANSWERS>('accept');
  useBarColors({ top: '--vrel-surface-canvas', bottom: '--vrel-surface-canvas' });
  const request = items.find((item) => item.groupID === groupID && item.userID === userID);

  const reply = (chosen: keyof typeof ANSWERS) =>
    void run(async () => {
      if (!request) return;
      setAnswer(chosen);
      try {
        await ANSWERS[chosen].send(request);
        closePage();
      } catch (error) {
        showGroupFailure('answering a request', error, ANSWERS[chosen].fallback);
      }
    });

  return (
    <>
      <TopBar back title={t('newGroupRequest')} />
      <main className="vq-scroll">
        {request && (
          <div className="vq-page__pad">
            <ApplicationProcessCard
              avatar={<Avatar id={userID} name={request.nickname} src={request.userFaceURL} size="lg" />}
              name={request.nickname}
              subline={
                <>
                  {t('applyJoin')} <b className="vq-greq__name">{request.groupName}</b>
                </>
              }
              message={isBlankName(request.reqMsg) ? undefined : request.reqMsg}
              extra={<RequestSource request={request} />}
              state={applicationStateOf(request.handleResult)}
              busy={busy ? answer : undefined}
              onRefuse={() => reply('refuse')}
              onAccept={() => reply('accept')}
            />
          </div>
        )}
      </main>
    </>
  );
}
