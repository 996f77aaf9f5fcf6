import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { Button } from '@/ui/Button';
import './panelFailure.css';

/** In place of what a panel could not load. */
export function PanelFailure({ onRetry }: { onRetry: () => void }) {
  const { t } = useTranslation(MOBILE_NS);
  return (
    <div className="vq-pfail" role="alert">
      <p>{t('stickerPackLoadFailed')}</p>
      <Button variant="text" size="sm" onClick={onRetry}>
        {t('retry')}
      </Button>
    </div>
  );
}
