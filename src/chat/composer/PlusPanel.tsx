import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { useCapabilities } from '@/store/useCapabilities';
import { ensureWalletCurrency } from '@/wallet/walletCurrency';
import './plusPanel.css';
import { type PlusChat, plusPanelEntries } from './plusActions';

interface PlusPanelProps {
  chat: PlusChat;
  /** the panel makes room for what was chosen */
  onClose: () => void;
}

/** What can be sent besides text, as a grid below the composer. */
export function PlusPanel({ chat, onClose }: PlusPanelProps) {
  const { t } = useTranslation(MOBILE_NS);
  const { privileged } = useCapabilities();
  // amounts are typed in it: nobody waits for it after a tap
  useEffect(() => void ensureWalletCurrency(), []);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms
    <div className="vq-plus vq-scroll" role="group" aria-label={t('panels.plusPanel')}>
      {plusPanelEntries(chat.subject.kind, privileged).map(({ id, Icon, labelKey, run }) => (
        <button
          key={id}
          type="button"
          className="vq-plus__item"
          data-vq-role="plus-item"
          data-plus={id}
          onClick={() => {
            onClose();
            void run(chat);
          }}
        >
          <span className="vq-plus__face">
            <Icon className="vq-icon" />
          </span>
          <span className="vq-cut2">{t(labelKey)}</span>
        </button>
      ))}
    </div>
  );
}
