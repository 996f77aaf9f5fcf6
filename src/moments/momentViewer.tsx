import { Download } from 'lucide-react';
import type { Moment } from '@/api/momentsApi';
import { resolveImageUrl } from '@/format/mediaUrl';
import { tMobile } from '@/i18n/i18n';
import { type MediaViewerEntry, openMediaViewer } from '@/media/mediaViewer';
import { saveWithToast } from '@/media/saveWithToast';

/** Posts don't tell the sizes of their pictures: the viewer corrects them as they come. */
export const UNKNOWN_SIDE = 1080;

const entryOf = (src: string, thumb: string): MediaViewerEntry => ({
  src: resolveImageUrl(src, { use: 'original' }),
  msrc: resolveImageUrl(thumb, { use: 'thumb' }),
  width: UNKNOWN_SIDE,
  height: UNKNOWN_SIDE,
});

/** Shows the video of a post, or all its pictures. */
export function openMomentMedia({ images, video }: Moment, index = 0): void {
  const entries = video
    ? [{ ...entryOf(video.url, video.coverURL), type: 'video' as const }]
    : images.map(({ url }) => entryOf(url, url));
  const save = {
    label: tMobile('viewer.saveToGallery'),
    icon: <Download className="vq-icon" />,
    onSelect: (shown: number) => {
      const entry = entries[shown];
      if (entry) void saveWithToast(entry.src, video ? 'video' : 'image');
    },
  };
  openMediaViewer(entries, index, { save });
}
