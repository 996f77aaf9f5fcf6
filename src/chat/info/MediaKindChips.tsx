import { File, Image, Link } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { CHAT_MEDIA_KINDS, type ChatMediaKey } from './chatMediaKinds';
import './mediaKindChips.css';

const ICONS = { photosVideos: Image, files: File, links: Link };

/** The ways into what was sent in a chat beside words. */
export function MediaKindChips({ onOpen }: { onOpen: (kind: ChatMediaKey) => void }) {
  const { t } = useTranslation(MOBILE_NS);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be laid out as a grid everywhere
    <div className="vq-mediachips" role="group" aria-label={t('mediaBrowser.kinds')}>
      {CHAT_MEDIA_KINDS.map(({ key, labelKey }) => {
        const Icon = ICONS[key];
        return (
          <button key={key} type="button" onClick={() => onOpen(key)}>
            <Icon className="vq-icon" />
            <span className="vq-cut2">{t(labelKey)}</span>
          </button>
        );
      })}
    </div>
  );
}
