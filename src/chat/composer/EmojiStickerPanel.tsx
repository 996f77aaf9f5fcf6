/*
 * Switches between emoji, the user's own stickers and one tab for each sticker pack, with the tab
 * buttons below the content. The chosen tab belongs to the parent: a tap only calls onTabChange,
 * and the new tab comes back as a prop. What is drawn follows from that prop and the pack list
 * together, since a pack can be missing from the list. Emoji, backspace and stickers are passed up
 * through callbacks, and nothing is kept here.
 */
import { Delete, Heart, Smile } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { readCssPx } from '@/base/cssValues';
import { StickerImage } from '@/chat/stickers/StickerImage';
import type { StickerItem } from '@/chat/stickers/stickerApi';
import { useStickerPacks } from '@/chat/stickers/stickerStore';
import { MOBILE_NS } from '@/i18n/i18n';
import { EmojiPanel } from './EmojiPanel';
import './emojiStickerPanel.css';
import { FavoritesTab, PackTab } from './StickerTabs';

/** Packs go by their ID. */
export type EmojiPanelTab = 'emoji' | 'my' | `pack:${string}`;

interface EmojiStickerPanelProps {
  tab: EmojiPanelTab;
  onTabChange: (tab: EmojiPanelTab) => void;
  onEmoji: (emoji: string) => void;
  /**
   * Can only be called from the emoji tab, as the button is left out on the others.
   */
  onBackspace: () => void;
  onSticker: (sticker: StickerItem) => void;
}

/** Emoji for the text, stickers to send at once. Nothing in it takes the focus. */
export function EmojiStickerPanel({ tab, onTabChange, onEmoji, onBackspace, onSticker }: EmojiStickerPanelProps) {
  const { t } = useTranslation(MOBILE_NS);
  const packs = useStickerPacks();
  const shownPack = packs?.find(({ id }) => tab === `pack:${id}`);
  // A pack tab is kept while there is no list yet and falls back to emoji once the list lacks it.
  // So "pack:7" stays "pack:7" while packs is undefined, and becomes "emoji" when a list without 7
  // arrives. The parent isn't told, and its tab stays as it was.
  const shown = tab === 'my' || shownPack || (!packs && tab !== 'emoji') ? tab : 'emoji';

  // The pressed state compares with shown, not with tab, so after a fallback the emoji button is
  // marked.
  const tabButton = (id: EmojiPanelTab, label: string, vq: string, icon: ReactNode) => (
    <button
      key={id}
      type="button"
      className="vq-emoji__tab"
      data-vq={`chat.emoji_panel.${vq}`}
      aria-label={label}
      aria-pressed={shown === id}
      data-active={shown === id || undefined}
      onClick={() => onTabChange(id)}
    >
      {icon}
    </button>
  );
  const body = () => {
    if (shown === 'emoji') return <EmojiPanel onEmoji={onEmoji} />;
    if (shown === 'my') return <FavoritesTab onSend={onSticker} />;
    // The key gives each pack its own component state, so nothing carries over from one pack to
    // the next. The prefix is cut off again: "pack:7" gives the ID "7". The name is empty until
    // the list is there.
    return <PackTab key={shown} packID={shown.slice('pack:'.length)} name={shownPack?.name ?? ''} onSend={onSticker} />;
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a press anywhere in it leaves the focus where it is
    <div className="vq-emoji" onMouseDown={(event) => event.preventDefault()}>
      {body()}
      <div className="vq-emoji__tabs" role="toolbar" aria-label={t('panels.emojiTabs')}>
        {tabButton('emoji', t('stickerEmojiTab'), 'tab_emoji', <Smile className="vq-icon" />)}
        {tabButton('my', t('stickerMyStickers'), 'tab_my_stickers', <Heart className="vq-icon" />)}
        <div className="vq-emoji__packs">
          {packs?.map(({ id, name, cover }) =>
            tabButton(
              `pack:${id}`,
              name,
              'tab_pack',
              cover ? (
                <StickerImage src={cover.thumbUrl ?? cover.url} px={readCssPx('--vrel-size-icon-lg')} />
              ) : (
                <Smile className="vq-icon" />
              ),
            ),
          )}
        </div>
        {shown === 'emoji' && (
          <button
            type="button"
            className="vq-emoji__tab"
            data-vq-role="emoji-bksp"
            data-vq="chat.emoji_panel.backspace"
            aria-label={t('delete')}
            onClick={onBackspace}
          >
            <Delete className="vq-icon" />
          </button>
        )}
      </div>
    </div>
  );
}
