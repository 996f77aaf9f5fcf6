import { Check, ImagePlus, Trash2, X } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { formatMediaDuration } from '@/format/duration';
import { MOBILE_NS, tMobile, t as translate } from '@/i18n/i18n';
import { Media } from '@/media/Media';
import { openMediaViewer } from '@/media/mediaViewer';
import { Spinner } from '@/ui/Spinner';
import { UNKNOWN_SIDE } from './momentViewer';
import { DRAFT_IMAGES_MAX, type DraftMediaState, type DraftPicture } from './useDraftMedia';

type UploadState = 'uploading' | 'done' | 'failed';

interface CellProps {
  picture: DraftPicture;
  durationSec?: number;
  state?: UploadState;
  isLocked: boolean;
  removeLabel: string;
  onOpen: () => void;
  onRemove: () => void;
}

function UploadMark({ state }: { state: UploadState }) {
  return (
    <span className="vq-compose__mark" data-state={state}>
      {state === 'uploading' && <Spinner tone="current" />}
      {state === 'done' && <Check className="vq-icon" />}
      {state === 'failed' && <span>!</span>}
    </span>
  );
}

function UploadCell({ picture, durationSec, state, isLocked, removeLabel, onOpen, onRemove }: CellProps) {
  const { t } = useTranslation(MOBILE_NS);
  const isVideo = durationSec !== undefined;
  return (
    <div className="vq-compose__cell" data-vq-role="upload-cell">
      <Media
        fill
        compact
        kind={isVideo ? 'video' : 'image'}
        thumbSrc={picture.preview}
        durationText={durationSec ? formatMediaDuration(durationSec) : undefined}
        label={t(isVideo ? 'video' : 'picture')}
        onOpen={isLocked ? undefined : onOpen}
      />
      {state && <UploadMark state={state} />}
      {!isLocked && (
        <button
          type="button"
          className="vq-compose__x"
          data-vq-role="upload-remove"
          aria-label={removeLabel}
          onClick={onRemove}
        >
          <X className="vq-icon vq-icon--xs" />
        </button>
      )}
    </div>
  );
}

const sizeOf = ({ width, height }: DraftPicture) => ({ width: width || UNKNOWN_SIDE, height: height || UNKNOWN_SIDE });

const removeItem = (onSelect: (index: number) => void) => ({
  remove: { label: tMobile('delete'), icon: <Trash2 className="vq-icon" />, onSelect },
});

interface UploadGridProps {
  draft: DraftMediaState;
  isPosting: boolean;
  hasFailed: boolean;
  onAdd: () => void;
}

/** What is picked for a post, how far it is uploaded, and the place to add more. */
export function UploadGrid({ draft, isPosting, hasFailed, onAdd }: UploadGridProps) {
  const { t } = useTranslation(MOBILE_NS);
  const { pictures, video, pendingPictures, isVideoPending, removePicture, removeVideo } = draft;
  const hasVideo = video !== undefined || isVideoPending;
  const canAdd = !isPosting && !hasVideo && pictures.length + pendingPictures < DRAFT_IMAGES_MAX;
  if (!canAdd && !hasVideo && pictures.length + pendingPictures === 0) return null;

  const current = isPosting ? pictures.find(({ media }) => !media.url) : undefined;
  const stateOf = (isUploaded: boolean, isCurrent: boolean): UploadState | undefined => {
    if (isUploaded) return 'done';
    if (isCurrent) return 'uploading';
    return hasFailed && !isPosting ? 'failed' : undefined;
  };
  const openPicture = (index: number) => {
    const entries = pictures.map((picture) => ({ src: picture.preview, msrc: picture.preview, ...sizeOf(picture) }));
    const remove = (shown: number) => {
      const picture = pictures[shown];
      if (picture) removePicture(picture);
    };
    openMediaViewer(entries, index, removeItem(remove));
  };

  return (
    <div className="vq-compose__grid" data-vq-role="upload-grid">
      {video && (
        <UploadCell
          picture={video}
          durationSec={video.durationSec}
          state={stateOf(Boolean(video.media.url && video.cover.url), isPosting)}
          isLocked={isPosting}
          removeLabel={t('uirComposeRemoveVideo')}
          onOpen={() =>
            openMediaViewer(
              [{ type: 'video', src: video.src, msrc: video.preview, ...sizeOf(video) }],
              0,
              removeItem(removeVideo),
            )
          }
          onRemove={removeVideo}
        />
      )}
      {isVideoPending && (
        <div className="vq-compose__cell" data-vq-role="upload-cell" role="status">
          <Spinner />
          {translate('moments.compose.video.processing')}
        </div>
      )}
      {pictures.map((picture, index) => (
        <UploadCell
          key={picture.media.localID}
          picture={picture}
          state={stateOf(Boolean(picture.media.url), picture === current)}
          isLocked={isPosting}
          removeLabel={t('uirComposeRemovePhoto')}
          onOpen={() => openPicture(index)}
          onRemove={() => removePicture(picture)}
        />
      ))}
      {Array.from({ length: pendingPictures }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a placeholder is its position
        <div key={index} className="vq-compose__cell">
          <Spinner />
        </div>
      ))}
      {canAdd && (
        <button type="button" className="vq-compose__cell" data-vq-role="upload-add" onClick={onAdd}>
          <ImagePlus className="vq-icon" />
          {t('uirComposeAddPhoto')}
        </button>
      )}
    </div>
  );
}
