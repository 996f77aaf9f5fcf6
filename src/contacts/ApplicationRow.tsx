import { ArrowUpRight } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { type ImGroupApplication, JOIN_SOURCE } from '@/im/types';
import type { LoadState } from '@/store/useContactStore';
import type { AsyncStatus } from '@/ui/AsyncView';
import { Button } from '@/ui/Button';
import './applicationRow.css';

type ApplicationState = 'waiting' | 'agreed' | 'refused';

export function applicationStateOf(handleResult: number): ApplicationState {
  if (handleResult === 1) return 'agreed';
  return handleResult === -1 ? 'refused' : 'waiting';
}

/** What the view of a list shows; a failed reload leaves the rows that are there. */
export function listStatusOf(phase: LoadState, count: number): AsyncStatus {
  if (phase !== 'ready') return phase;
  return count > 0 ? 'data' : 'empty';
}

export const inviterOf = ({ inviterUserID }: Pick<ImGroupApplication, 'inviterUserID'>): string => inviterUserID || '';

/** A member asked for this person to be let in. */
export const isMemberInvite = (request: Pick<ImGroupApplication, 'joinSource' | 'inviterUserID'>): boolean =>
  request.joinSource === JOIN_SOURCE.invitation && inviterOf(request) !== '';

interface ApplicationRowProps {
  avatar: ReactNode;
  title: string;
  /** under the title, over as many lines as it takes */
  summary?: ReactNode;
  /** under all this, each cut to one line */
  lines?: readonly string[];
  trailing: ReactNode;
  testId?: string;
}

/** One request in a list. */
export function ApplicationRow({ avatar, title, summary, lines = [], trailing, testId }: ApplicationRowProps) {
  return (
    <div className="vq-lrow" data-vq-role="list-row" data-align={summary ? 'start' : undefined} data-testid={testId}>
      {avatar}
      <span className="vq-lrow__main">
        <span className="vq-lrow__title">
          <span className="vq-lrow__name">{title}</span>
        </span>
        {summary && (
          <span className="vq-lrow__sub" data-lines="all">
            {summary}
          </span>
        )}
        {lines.map((line) => (
          <span key={line} className="vq-lrow__sub">
            {line}
          </span>
        ))}
      </span>
      <span className="vq-lrow__end vq-apptrail">{trailing}</span>
    </div>
  );
}

interface ApplicationTrailProps {
  state: ApplicationState;
  /** the user sent the request */
  mine: boolean;
  onView: () => void;
}

/** Where a request stands, or the way to answer it. */
export function ApplicationTrail({ state, mine, onView }: ApplicationTrailProps) {
  const { t } = useTranslation(MOBILE_NS);
  if (state === 'waiting' && !mine) {
    return (
      <Button size="sm" variant="secondary" onClick={onView}>
        {t('lookOver')}
      </Button>
    );
  }
  const textKeys = { waiting: 'waitingForVerification', refused: 'rejected', agreed: 'approved' } as const;
  return (
    <>
      {mine && <ArrowUpRight className="vq-icon vq-icon--xs" data-vq-role="sent-request" />}
      <span>{t(textKeys[state])}</span>
    </>
  );
}
