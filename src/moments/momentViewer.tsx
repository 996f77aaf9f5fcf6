import { Download } from 'lucide-react';
import type { Moment } from '@/api/momentsApi';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { resolveImageUrl } from '@/format/mediaUrl';
import { t, tMobile } from '@/i18n/i18n';
import { type MediaViewerEntry, type MediaViewerOptions, openMediaViewer } from '@/media/mediaViewer';
import { maySaveMedia, saveChatMedia } from '@/media/saveMedia';
import { showToast } from '@/ui/feedback';

/** Posts don't tell the sizes of their pictures: the viewer corrects them as they come. */
export const UNKNOWN_SIDE = 1080;

const entryOf = (src: string, thumb: string): MediaViewerEntry => ({
  src: resolveImageUrl(src, { use: 'original' }),
  msrc: resolveImageUrl(thumb, { use: 'thumb' }),
  width: UNKNOWN_SIDE,
  height: UNKNOWN_SIDE,
});

export function showMomentViewer(
  entries: readonly MediaViewerEntry[],
  index: number,
  menu: MediaViewerOptions['menu'],
): void {
  const texts = {
    saveToGallery: tMobile('viewer.saveToGallery'),
    saved: tMobile('uirChatSavedToAlbum'),
    saveFailed: tMobile('uirChatSaveFailed'),
    cancel: t('cancel'),
    loadFailed: tMobile('viewer.loadFailed'),
    close: tMobile('uirClose'),
  };
  openMediaViewer(entries, index, texts, { menu });
}

async function save({ type = 'image', src }: MediaViewerEntry): Promise<void> {
  try {
    if (!maySaveMedia(src)) throw new Error('not one of our media');
    await saveChatMedia(src, { kind: type, name: '' });
    showToast(tMobile('uirChatSavedToAlbum'), 'success');
  } catch (error) {
    diagLog(`moments: ${type} not saved ${describeError(error)}`, 'warn');
    showToast(tMobile('uirChatSaveFailed'), 'error');
  }
}

/** Shows the video of a post, or all its pictures. */
export function openMomentMedia({ images, video }: Moment, index = 0): void {
  const entries = video
    ? [{ ...entryOf(video.url, video.coverURL), type: 'video' as const }]
    : images.map(({ url }) => entryOf(url, url));
  showMomentViewer(entries, index, {
    save: {
      label: tMobile('viewer.saveToGallery'),
      icon: <Download className="vq-icon" />,
      onSelect: (shown) => {
        const entry = entries[shown];
        if (entry) void save(entry);
      },
    },
  });
}
