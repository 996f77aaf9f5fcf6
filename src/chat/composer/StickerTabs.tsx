/*
 * Fills the sticker tabs: one for the user's favorites, one for a pack. Both read a state from the
 * sticker store and go the same way: a skeleton while loading, `PanelFailure` with a reload after
 * an error, otherwise a `StickerGrid`. The result of a reload is not used here, as the view
 * follows the store.
 */
import { ImagePlus, ListChecks } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { openStickerManage, STICKER_EXTENSIONS, uploadFavoriteSticker } from '@/chat/stickers/favorites';
import type { StickerItem } from '@/chat/stickers/stickerApi';
import {
  reloadFavorites,
  reloadPack,
  reloadPacks,
  useFavoriteStickers,
  useStickerPack,
} from '@/chat/stickers/stickerStore';
import { MOBILE_NS } from '@/i18n/i18n';
import { pickMedia } from '@/media/pickMedia';
import { showToast } from '@/ui/feedback';
import { Spinner } from '@/ui/Spinner';
import { PanelFailure } from './PanelFailure';
import { StickerGrid, StickerGridSkeleton } from './StickerGrid';

function useAddSticker() {
  const [isAdding, setIsAdding] = useState(false);
  const add = async () => {
    const [file] = await pickMedia({ kind: 'image', source: 'album', whitelist: STICKER_EXTENSIONS });
    // An empty result, as after a cancelled choice, ends here without a toast.
    if (!file) return;
    // Set only now, so the button does not spin while the album is open.
    setIsAdding(true);
    // The result brings the words for success and failure alike. The list is not touched here: it
    // comes through `useFavoriteStickers`.
    const { ok, text } = await uploadFavoriteSticker(file);
    setIsAdding(false);
    showToast(text, ok ? 'success' : 'error');
  };
  return { isAdding, add };
}

interface StickerTabProps {
  onSend: (sticker: StickerItem) => void;
}

export function FavoritesTab({ onSend }: StickerTabProps) {
  const { t } = useTranslation(MOBILE_NS);
  const favorites = useFavoriteStickers();
  // Called before the early returns, since hooks must run in the same order on every render. The
  // state of an upload thus also outlasts a change to the skeleton and back.
  const { isAdding, add } = useAddSticker();
  if (favorites.status === 'loading') return <StickerGridSkeleton />;
  if (favorites.status === 'error') {
    // The packs beside them have most likely failed in the same moment.
    const retry = () => void Promise.all([reloadFavorites(), reloadPacks()]);
    return <PanelFailure onRetry={retry} />;
  }
  // Only reached once loaded: the checks above have ruled out the states without a list.
  const { items, limit } = favorites;
  return (
    <StickerGrid
      title={t('stickerMyStickersCount', { n: items.length, max: limit })}
      items={items}
      emptyText={t('stickerMyStickersEmpty')}
      onSend={onSend}
      before={
        <button
          type="button"
          className="vq-stk__tool"
          data-vq="chat.emoji_panel.my_stickers_add"
          disabled={isAdding}
          aria-busy={isAdding}
          onClick={() => void add()}
        >
          {isAdding ? <Spinner /> : <ImagePlus className="vq-icon" />}
          <span>{t('stickerAddFromAlbum')}</span>
        </button>
      }
      after={
        items.length > 0 && (
          <button
            type="button"
            className="vq-stk__tool"
            data-vq="chat.emoji_panel.my_stickers_manage"
            onClick={openStickerManage}
          >
            <ListChecks className="vq-icon" />
            <span>{t('stickerManage')}</span>
          </button>
        )
      }
    />
  );
}

export function PackTab({ packID, name, onSend }: StickerTabProps & { packID: string; name: string }) {
  const { t } = useTranslation(MOBILE_NS);
  const pack = useStickerPack(packID);
  if (pack.status === 'loading') return <StickerGridSkeleton />;
  // Reloads this pack alone, unlike the retry of the favorites, which renews the list of packs
  // too.
  if (pack.status === 'error') return <PanelFailure onRetry={() => void reloadPack(packID)} />;
  return <StickerGrid title={name} items={pack.items} emptyText={t('panels.packEmpty')} onSend={onSend} />;
}
