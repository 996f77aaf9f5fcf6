/*
 * Turns the state of the deletion precheck into a skeleton while it loads, a failed row with a
 * retry after an error, or one row for each requirement. deletionRequirementRows makes the rows
 * out of the blockers and picks their text keys and actions; here the keys are translated and an
 * action's path becomes a page push.
 */
import { CircleCheck, CircleX } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { Button } from '@/ui/Button';
import { ListSection } from '@/ui/ListSection';
import { SkeletonList } from '@/ui/Skeleton';
import { deletionRequirementRows } from './accountDeletion';
import type { PrecheckState } from './useDeletionPrecheck';

interface RequirementProps {
  ok: boolean;
  /**
   * Set on the error row alone, so that a screen reader announces the failed check when it
   * appears.
   */
  alert?: boolean;
  children: ReactNode;
  /**
   * Without an action the row has no button.
   */
  action?: { label: string; onClick: () => void };
}

function Requirement({ ok, alert, children, action }: RequirementProps) {
  // The icon is hidden from screen readers, so the row's text has to carry the meaning by itself.
  const Mark = ok ? CircleCheck : CircleX;
  return (
    <div className="vq-req" data-ok={ok} role={alert ? 'alert' : undefined}>
      <Mark className="vq-icon" aria-hidden="true" />
      <div className="vq-req__main">
        <span>{children}</span>
        {action && (
          <Button variant="text" size="sm" onClick={action.onClick}>
            {action.label}
          </Button>
        )}
      </div>
    </div>
  );
}

/** What has to be settled first, each with the way there. */
export function DeletionRequirements({ state, onRetry }: { state: PrecheckState; onRetry: () => void }) {
  const { t } = useTranslation(MOBILE_NS);
  // Returning early leaves two cases below: an error, or a state that carries a result.
  if (state.phase === 'loading') return <SkeletonList variant="setting" count={4} card />;
  return (
    <ListSection inset="icon">
      {state.phase === 'error' ? (
        <Requirement ok={false} alert action={{ label: t('retry'), onClick: onRetry }}>
          {t('uirAccountDeletionPrecheckError')}
        </Requirement>
      ) : (
        deletionRequirementRows(state.result.blockers).map(({ code, ok, textKey, textParams, action }) => (
          <Requirement
            key={code}
            ok={ok}
            action={action && { label: t(action.labelKey), onClick: () => pushPage(action.path) }}
          >
            {t(textKey, textParams)}
          </Requirement>
        ))
      )}
    </ListSection>
  );
}
