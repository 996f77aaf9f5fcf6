/*
 * Shows an alert with a translated reason and a retry button. The button only calls `onRetry`:
 * whether a load is running, and when this gives way to content, is the caller's to know.
 */
import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { Button } from '@/ui/Button';
import './panelFailure.css';

interface PanelFailureProps {
  onRetry: () => void;
  textKey?: string;
}

/** In place of what a panel could not load. */
export function PanelFailure({ onRetry, textKey = 'stickerPackLoadFailed' }: PanelFailureProps) {
  const { t } = useTranslation(MOBILE_NS);
  return (
    <div className="vq-pfail" role="alert">
      <p>{t(textKey)}</p>
      <Button variant="text" size="sm" onClick={onRetry}>
        {t('retry')}
      </Button>
    </div>
  );
}
