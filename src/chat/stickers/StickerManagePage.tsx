/*
 * Shows the favourite stickers as a grid of tiles to tick, then moves the ticked ones to the front
 * or deletes them. Ticks are ids in local state while the stickers come from the shared store;
 * each render joins the two into `selected`, which is what a change is sent with. Both buttons go
 * through one exclusive runner to `apply`, which calls the change, shows its text and drops the
 * ticks on success.
 */
import { Check, Heart, ImageOff } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { MOBILE_NS, tMobile } from '@/i18n/i18n';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { useReloadHold } from '@/store/reloadHold';
import { AsyncView } from '@/ui/AsyncView';
import { BottomBar } from '@/ui/BottomBar';
import { Button } from '@/ui/Button';
import { showConfirm, showToast } from '@/ui/feedback';
import { Spinner } from '@/ui/Spinner';
import { TopBar } from '@/ui/TopBar';
import { useExclusive } from '@/ui/useExclusive';
import { deleteFavorites, moveFavoritesToFront, type StickerResult } from './favorites';
import { StickerImage } from './StickerImage';
import type { StickerItem } from './stickerApi';
import './stickerManagePage.css';
import { reloadFavorites, useFavoriteStickers } from './stickerStore';

/**
 * Given as `px`, it makes a tile ask for a thumbnail instead of the original.
 */
const TILE_PX = 96;

/**
 * i18next picks the plural form by `count`; `n` hands the same number to the text.
 */
const confirmDelete = (count: number) =>
  showConfirm({
    title: tMobile('stickerDeleteConfirm', { n: count, count }),
    okText: tMobile('delete'),
    danger: true,
  });

interface StickerTileProps {
  sticker: StickerItem;
  isSelected: boolean;
  onToggle: () => void;
}

/**
 * The picture gets no label and so stays hidden from screen readers; the button's own label and
 * `aria-pressed` speak for the tile.
 */
function StickerTile({ sticker, isSelected, onToggle }: StickerTileProps) {
  const { t } = useTranslation(MOBILE_NS);
  return (
    <button
      type="button"
      className="vq-stm__tile"
      data-testid="chat_sticker_manage.select"
      aria-label={t('sticker')}
      aria-pressed={isSelected}
      onClick={onToggle}
    >
      <StickerImage src={sticker.thumbUrl ?? sticker.url} px={TILE_PX} lazy />
      {isSelected && (
        <span className="vq-stm__tick">
          <Check className="vq-icon" />
        </span>
      )}
    </button>
  );
}

/** Where the favourite stickers are put in order. */
export default function StickerManagePage() {
  const { t } = useTranslation(MOBILE_NS);
  const favorites = useFavoriteStickers();
  // Empty until a first load succeeds. A later failed load keeps the status at 'data' with the old
  // items, so the grid stays.
  const items = favorites.status === 'data' ? favorites.items : [];
  const [ticked, setTicked] = useState<readonly string[]>([]);
  const { busy, run } = useExclusive();
  // Ticks live only in this component, so a reload of the page would lose them.
  useReloadHold(ticked.length > 0);
  useBarColors({
    bottom: items.length > 0 ? '--vrel-surface-composer' : '--vrel-surface-canvas',
  });

  // In the order of the list, without those that another device has deleted.
  const selected = items.map(({ id }) => id).filter((id) => ticked.includes(id));
  // Ticks are kept in the order of tapping, which has no effect on what is sent: with a, b, c
  // listed, tapping c and then a gives [c, a] here but [a, c] in `selected`.
  const toggle = (id: string) =>
    setTicked(ticked.includes(id) ? ticked.filter((other) => other !== id) : [...ticked, id]);
  const apply = async (change: (ids: readonly string[]) => Promise<StickerResult>) => {
    const { ok, text } = await change(selected);
    // After a refusal the ticks stay, so the same choice can be tried again.
    if (ok) setTicked([]);
    showToast(text, ok ? 'success' : 'error');
  };
  // `selected` and `apply` belong to the render in which the button was pressed, so what is
  // deleted is what the question counted, even if the list changes while it is open.
  const remove = async () => {
    if (await confirmDelete(selected.length)) await apply(deleteFavorites);
  };
  // Looks at `selected`, not `ticked`: if the one ticked sticker has gone from the list, there is
  // nothing left to act on.
  const isDisabled = selected.length === 0 || busy;

  // The store knows loading, error and data only, so a loaded list without items is turned into
  // 'empty' here.
  return (
    <>
      <TopBar back title={t('stickerManage')} />
      <AsyncView
        fill
        slot="stickers"
        status={favorites.status === 'data' && items.length === 0 ? 'empty' : favorites.status}
        skeleton={<Spinner />}
        empty={{ icon: <Heart className="vq-icon" />, titleKey: 'stickerMyStickersEmpty' }}
        errorIcon={<ImageOff className="vq-icon" />}
        errorTitleKey="stickerPackLoadFailed"
        errorDescriptionKey=""
        onRetry={() => void reloadFavorites()}
      >
        <main className="vq-scroll">
          <p className="vq-stm__hint vq-num" role="status" data-testid="sticker-manage-hint">
            {selected.length > 0 ? t('stickerManageSelected', { n: selected.length }) : t('stickerManageSelectHint')}
          </p>
          <div className="vq-stm__grid">
            {items.map((sticker) => (
              <StickerTile
                key={sticker.id}
                sticker={sticker}
                isSelected={ticked.includes(sticker.id)}
                onToggle={() => toggle(sticker.id)}
              />
            ))}
          </div>
        </main>
        <BottomBar variant="actions">
          <Button
            size="lg"
            variant="secondary"
            disabled={isDisabled}
            testId="chat_sticker_manage.move_front"
            onClick={() => void run(() => apply(moveFavoritesToFront))}
          >
            {t('stickerMoveToFront')}
          </Button>
          <Button
            size="lg"
            variant="danger"
            disabled={isDisabled}
            testId="chat_sticker_manage.delete"
            onClick={() => void run(remove)}
          >
            {t('delete')}
          </Button>
        </BottomBar>
      </AsyncView>
    </>
  );
}
