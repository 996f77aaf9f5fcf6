import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';
import { RELATION_ACTION_FALLBACK_KEYS } from '@/store/groupErrors';
import { Avatar } from '@/ui/Avatar';
import { TopBar } from '@/ui/TopBar';
import { useExclusive } from '@/ui/useExclusive';
import { ApplicationProcessCard, applicationStateOf } from './ApplicationRow';
import { showRelationFailure } from './relationFailure';
import { approveFriendApplication, declineFriendApplication } from './relationOps';
import { useFriendApplications } from './relationViews';

const ANSWERS = {
  accept: { send: approveFriendApplication, fallback: RELATION_ACTION_FALLBACK_KEYS.accept },
  refuse: { send: declineFriendApplication, fallback: RELATION_ACTION_FALLBACK_KEYS.reject },
} as const;

/** One received request, to be answered. */
export default function ProcessFriendRequestPage() {
  const { t } = useTranslation(MOBILE_NS);
  const { userID } = useRouteParams();
  const { items, selfID } = useFriendApplications();
  const closePage = useClosePage();
  const { busy, run } = useExclusive();
  const [answer, setAnswer] = useState<keyof typeof ANSWERS>('accept');
  useBarColors({ top: '--vrel-surface-canvas', bottom: '--vrel-surface-canvas' });
  const request = items.find(({ fromUserID, toUserID }) => fromUserID === userID && toUserID === selfID);

  const reply = (chosen: keyof typeof ANSWERS) =>
    run(async () => {
      if (!request) return;
      setAnswer(chosen);
      try {
        await ANSWERS[chosen].send(request);
        closePage();
      } catch (error) {
        showRelationFailure('answering a friend request', error, { fallback: ANSWERS[chosen].fallback });
      }
    });

  return (
    <>
      <TopBar back title={t('newFriend')} />
      <main className="vq-scroll">
        {request && (
          <div className="vq-page__pad">
            <ApplicationProcessCard
              avatar={<Avatar id={userID} name={request.fromNickname} src={request.fromFaceURL} size="lg" />}
              name={request.fromNickname ?? ''}
              message={request.reqMsg?.trim() ? request.reqMsg : undefined}
              state={applicationStateOf(request.handleResult)}
              busy={busy ? answer : undefined}
              onRefuse={() => void reply('refuse')}
              onAccept={() => void reply('accept')}
            />
          </div>
        )}
      </main>
    </>
  );
}
