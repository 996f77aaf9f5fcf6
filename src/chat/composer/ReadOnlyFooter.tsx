/*
 * Puts the reason why a chat takes no text into one line, with a button to unblock where a block
 * is the reason. Modes with a fixed reason take their key from `TEXT_KEYS`; a mute is worded by
 * whether it holds for all and by when it ends.
 */
import { useTranslation } from 'react-i18next';
import { serverNow } from '@/base/serverClock';
import { unblock } from '@/contacts/unblock';
import type { ComposeMode } from '@/conversations/composeMode';
import { formatListTime } from '@/format/time';
import { MOBILE_NS } from '@/i18n/i18n';
import { Button } from '@/ui/Button';
import { useExclusive } from '@/ui/useExclusive';
import './readOnlyFooter.css';

/**
 * Looked up for every mode but 'normal' and 'muted', so a further mode needs an entry here.
 */
const TEXT_KEYS = {
  official: 'uirOfficialReadOnlyHint',
  removed: 'uirChatRemoved',
  disbanded: 'uirChatGroupDisbanded',
  deletedPeer: 'uirChatDeletedAccountHint',
  blocked: 'uirChatBlockedHint',
} as const;

interface ReadOnlyFooterProps {
  mode: ComposeMode;
  /** the other person of a one-to-one chat */
  peerID?: string;
}

/** Says why nothing can be written here. */
export function ReadOnlyFooter({ mode, peerID }: ReadOnlyFooterProps) {
  const { t } = useTranslation(MOBILE_NS);
  const { busy, run } = useExclusive();
  const textOf = (): string => {
    if (mode.mode === 'normal') return '';
    if (mode.mode !== 'muted') return t(TEXT_KEYS[mode.mode]);
    if (mode.allMuted) return t('errCodeGroupMutedAll');
    // A mute whose end is not ahead of `serverNow()`, 0 for instance, is told without a time.
    return mode.mutedUntil > serverNow()
      ? t('mutedBar.until', { time: formatListTime(mode.mutedUntil) })
      : t('errCodeMutedInGroup');
  };
  return (
    <footer className="vq-rofoot" role="note" data-vq-role="readonly-footer">
      <span>{textOf()}</span>
      {mode.mode === 'blocked' && peerID && (
        <Button size="sm" variant="secondary" loading={busy} onClick={() => void run(() => unblock(peerID))}>
          {t('uirProfileUnblock')}
        </Button>
      )}
    </footer>
  );
}
