import { Camera, File, Film, IdCard, Image, type LucideIcon } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { DiceIcon, RpsIcon } from '@/ui/Icons';
import './plusPanel.css';
import type { PlusEntryID } from './plusActions';

const ENTRIES: Record<PlusEntryID, { icon: LucideIcon; labelKey: string }> = {
  photo: { icon: Image, labelKey: 'uirChatPlusPhoto' },
  camera: { icon: Camera, labelKey: 'uirChatPlusCamera' },
  video: { icon: Film, labelKey: 'uirChatPlusVideo' },
  file: { icon: File, labelKey: 'file' },
  card: { icon: IdCard, labelKey: 'uirChatPlusCard' },
  dice: { icon: DiceIcon, labelKey: 'dice' },
  rps: { icon: RpsIcon, labelKey: 'uirChatPlusRps' },
};

interface PlusPanelProps {
  entries: PlusEntryID[];
  onSelect: (entry: PlusEntryID) => void;
}

/** What can be sent besides text, as a grid below the composer. */
export function PlusPanel({ entries, onSelect }: PlusPanelProps) {
  const { t } = useTranslation(MOBILE_NS);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms
    <div className="vq-plus vq-scroll" role="group" aria-label={t('panels.plusPanel')}>
      {entries.map((entry) => {
        const { icon: Icon, labelKey } = ENTRIES[entry];
        return (
          <button
            key={entry}
            type="button"
            className="vq-plus__item"
            data-vq-role="plus-item"
            data-plus={entry}
            onClick={() => onSelect(entry)}
          >
            <span className="vq-plus__face">
              <Icon className="vq-icon" />
            </span>
            <span className="vq-cut2">{t(labelKey)}</span>
          </button>
        );
      })}
    </div>
  );
}
