import { useTranslation } from 'react-i18next';
import type { ComposeMode } from '@/conversations/composeMode';
import { formatListTime } from '@/format/time';
import { MOBILE_NS } from '@/i18n/i18n';
import './readOnlyFooter.css';

const TEXT_KEYS = {
  official: 'uirOfficialReadOnlyHint',
  removed: 'uirChatRemoved',
  disbanded: 'uirChatGroupDisbanded',
  deletedPeer: 'uirChatDeletedAccountHint',
} as const;

/** Says why nothing can be written here. */
export function ReadOnlyFooter({ mode }: { mode: ComposeMode }) {
  const { t } = useTranslation(MOBILE_NS);
  const textOf = (): string => {
    if (mode.mode === 'normal') return '';
    if (mode.mode !== 'muted') return t(TEXT_KEYS[mode.mode]);
    if (mode.allMuted) return t('errCodeGroupMutedAll');
    return mode.mutedUntil > Date.now()
      ? t('mutedBar.until', { time: formatListTime(mode.mutedUntil) })
      : t('errCodeMutedInGroup');
  };
  return (
    <footer className="vq-rofoot" role="note" data-vq-role="readonly-footer">
      {textOf()}
    </footer>
  );
}
