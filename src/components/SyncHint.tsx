import { useTranslation } from 'react-i18next';
import { useHasLasted } from '@/base/useHasLasted';
import { MOBILE_NS } from '@/i18n/i18n';
import { useConnectionStore } from '@/store/useConnectionStore';
import './connectionBar.css';

/** A sync follows every return to the app. A short one is not worth a word. */
const SHOW_AFTER_MS = 1000;

/** Shows while messages are being fetched. */
export function SyncHint() {
  const { t } = useTranslation(MOBILE_NS);
  const isSyncing = useConnectionStore(({ state }) => state === 'syncing');
  const isLong = useHasLasted(isSyncing, SHOW_AFTER_MS);
  const progress = useConnectionStore(({ reinstall, syncProgress }) => (reinstall ? syncProgress : undefined));
  if (!isLong) return null;
  return (
    <div className="vq-synchint" role="status" data-vq-role="sync-hint">
      <span className="vq-cut">
        {progress === undefined ? t('uirSyncReceiving') : t('uirSyncReceivingProgress', { v1: Math.round(progress) })}
      </span>
    </div>
  );
}
