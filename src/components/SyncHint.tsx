import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { useConnectionStore } from '@/store/useConnectionStore';
import { Spinner } from '@/ui/Spinner';
import './connectionBar.css';

/** Shows while messages are being fetched. */
export function SyncHint() {
  const { t } = useTranslation(MOBILE_NS);
  const isSyncing = useConnectionStore(({ state }) => state === 'syncing');
  const progress = useConnectionStore(({ reinstall, syncProgress }) => (reinstall ? syncProgress : undefined));
  if (!isSyncing) return null;
  return (
    <div className="vq-synchint" role="status" data-vq-role="sync-hint">
      <Spinner size="sm" />
      <span className="vq-cut">
        {progress === undefined ? t('uirSyncReceiving') : t('uirSyncReceivingProgress', { v1: Math.round(progress) })}
      </span>
    </div>
  );
}
