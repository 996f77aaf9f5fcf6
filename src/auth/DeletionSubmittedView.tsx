/*
 * Shows the confirmation after a deletion request. The button, a back press and the page losing
 * its active state all lead to the same finish, so none of these ways out skips it.
 */
import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { formatUnbrokenDate } from '@/format/time';
import { MOBILE_NS } from '@/i18n/i18n';
import { BACK_PRIORITY, useBackHandler } from '@/mobile/shell/frame/backHandlers';
import { usePageContext } from '@/mobile/shell/frame/pageContext';
import { ResultPage } from '@/ui/ResultPage';
import { TopBar } from '@/ui/TopBar';
import type { DeletionTimes } from './accountErrors';

export interface SubmittedProps {
  /**
   * Without times the page shows its title and button, but neither of the two dates.
   */
  times?: DeletionTimes;
  finish: () => void;
}

/** The session is over; the person reads when the account goes before the app begins anew. */
export function DeletionSubmittedView({ times, finish }: SubmittedProps) {
  const { t } = useTranslation(MOBILE_NS);
  const { active } = usePageContext();
  // One above the route level, so that back runs finish instead of the handler registered there.
  useBackHandler(BACK_PRIORITY.route + 1, finish);
  useEffect(() => {
    // The effect also depends on finish: a new function passed while the page is inactive is
    // called as well.
    if (!active) finish();
  }, [active, finish]);
  const title = t('uirAccountDeletionSubmittedTitle');
  return (
    <>
      <TopBar title={title} />
      <ResultPage
        tone="success"
        title={title}
        notice={
          times && (
            <>
              <p>{t('uirAccountDeletionSubmittedCoolOff', { date: formatUnbrokenDate(times.coolOffEndsAt) })}</p>
              <p>{t('uirAccountDeletionSubmittedDeadline', { date: formatUnbrokenDate(times.deadlineAt) })}</p>
            </>
          )
        }
        primary={{ label: t('uirAccountDeletionSubmittedDone'), onClick: finish }}
      />
    </>
  );
}
