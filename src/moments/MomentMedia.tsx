import { useTranslation } from 'react-i18next';
import type { Moment } from '@/api/momentsApi';
import { formatMediaDuration } from '@/format/duration';
import { MOBILE_NS } from '@/i18n/i18n';
import { Media } from '@/media/Media';
import { openMomentMedia } from './momentViewer';

/** The pictures of a post, or its video. */
export function MomentMedia({ moment }: { moment: Moment }) {
  const { t } = useTranslation(MOBILE_NS);
  const { images, video } = moment;
  if (video?.url) {
    const { coverURL, durationSec } = video;
    return (
      <div className="vq-moment__media" data-count={1} data-vq-role="moment-video">
        <Media
          fill
          kind="video"
          thumbSrc={coverURL}
          durationText={durationSec > 0 ? formatMediaDuration(durationSec) : undefined}
          label={t('video')}
          onOpen={() => openMomentMedia(moment)}
        />
      </div>
    );
  }
  if (images.length === 0) return null;
  return (
    <div className="vq-moment__media" data-count={images.length} data-vq-role="moment-media">
      {images.map(({ url }, index) => (
        <Media
          // biome-ignore lint/suspicious/noArrayIndexKey: a post may hold a picture twice, and never changes
          key={index}
          fill
          compact
          thumbSrc={url}
          label={t('picture')}
          onOpen={() => openMomentMedia(moment, index)}
        />
      ))}
    </div>
  );
}
