import { ChevronRight } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { PersonAvatar } from '@/components/PersonAvatar';
import { isBlankName } from '@/format/text';
import { MOBILE_NS } from '@/i18n/i18n';
import { useDisplayName } from '@/store/displayNames';
import { Button } from '@/ui/Button';
import { TopBar } from '@/ui/TopBar';
import './applicationPage.css';
import { applicationStateOf } from './ApplicationRow';
import { openProfile } from './profilePath';
import { type Answer, useApplicationAnswer } from './useApplicationAnswer';

interface Application {
  /** who asks, with name and picture as they came with the request */
  userID: string;
  nickname: string;
  faceURL: string;
  message: string;
  handleResult: number;
  answer: Record<Answer, () => Promise<void>>;
  subline?: ReactNode;
  /** under the message */
  extra?: ReactNode;
}

function ApplicationCard({ userID, nickname, faceURL, message, handleResult, answer, subline, extra }: Application) {
  const { t } = useTranslation(MOBILE_NS);
  const name = useDisplayName(userID, { copy: nickname });
  const { busy, onRefuse, onAccept } = useApplicationAnswer(answer);
  const state = applicationStateOf(handleResult);
  return (
    <section className="vq-appcard" data-testid="process-card">
      <button type="button" className="vq-appcard__who" onClick={() => openProfile(userID)}>
        <PersonAvatar id={userID} name={name} copy={faceURL} size="lg" />
        <span className="vq-appcard__names">
          <strong className="vq-appcard__name vq-cut" data-testid="process-name">
            {name}
          </strong>
          {subline && <span className="vq-appcard__sub vq-cut">{subline}</span>}
        </span>
        <ChevronRight className="vq-icon vq-icon--sm" />
      </button>
      {!isBlankName(message) && (
        <p className="vq-appcard__message" data-testid="process-message">
          {message}
        </p>
      )}
      {extra}
      {state === 'waiting' ? (
        <div className="vq-appcard__answers">
          <Button
            size="lg"
            variant="secondary"
            loading={busy === 'refuse'}
            disabled={busy === 'accept'}
            final
            onClick={onRefuse}
          >
            {t('reject')}
          </Button>
          <Button size="lg" loading={busy === 'accept'} disabled={busy === 'refuse'} final onClick={onAccept}>
            {t('accept')}
          </Button>
        </div>
      ) : (
        <p className="vq-appcard__done" data-testid="process-done">
          {t(state === 'agreed' ? 'approved' : 'rejected')}
        </p>
      )}
    </section>
  );
}

/** One request with its message and the two answers; empty until the request is known. */
export function ApplicationPage({ title, application }: { title: string; application?: Application }) {
  return (
    <>
      <TopBar back title={title} />
      <main className="vq-scroll">
        {application && (
          <div className="vq-page__pad">
            <ApplicationCard {...application} />
          </div>
        )}
      </main>
    </>
  );
}
