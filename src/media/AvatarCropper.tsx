import { useId } from 'react';
import { useTranslation } from 'react-i18next';
import { MOBILE_NS, tMobile } from '@/i18n/i18n';
import { Button } from '@/ui/Button';
import { showOverlay } from '@/ui/feedback';
import './avatarCropper.css';
import { shownSquare, zoomPercent } from './cropView';
import type { ImageProbe } from './decodePicture';
import type { CropSquare } from './image';
import { useCropStage } from './useCropStage';
import { useObjectUrl } from './useObjectUrl';

interface AvatarCropperProps {
  picture: ImageProbe;
  onCancel: () => void;
  onDone: (square: CropSquare) => void;
}

function AvatarCropper({ picture, onCancel, onDone }: AvatarCropperProps) {
  const { t } = useTranslation(MOBILE_NS);
  const hintID = useId();
  const url = useObjectUrl(picture.displayBlob);
  const finish = () => {
    if (placed) onDone(shownSquare(picture, placed.side, placed.view));
  };
  const { placed, stage } = useCropStage(picture, { onEnter: finish });
  return (
    <div className="vq-crop">
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms */}
      <div
        className="vq-crop__stage"
        role="group"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the picture is moved by keys, too
        tabIndex={0}
        aria-label={t('mediaPick.cropArea')}
        aria-describedby={hintID}
        data-zoom={placed && zoomPercent(picture, placed.side, placed.view)}
        {...stage}
      >
        {placed && url && (
          <img
            src={url}
            alt=""
            draggable={false}
            style={{
              width: picture.width * placed.view.scale,
              height: picture.height * placed.view.scale,
              transform: `translate(${placed.view.x}px, ${placed.view.y}px)`,
            }}
          />
        )}
        <span className="vq-crop__grid" aria-hidden="true" />
      </div>
      <p className="vq-crop__hint" id={hintID}>
        {t('mediaPick.cropHint')}
      </p>
      <div className="vq-crop__actions">
        <Button size="lg" variant="secondary" onClick={onCancel}>
          {t('cancel')}
        </Button>
        <Button size="lg" onClick={finish}>
          {t('done')}
        </Button>
      </div>
    </div>
  );
}

/** Lets the person choose the square part of a picture; nothing when the sheet goes away without a choice. */
export function cropPicture(picture: ImageProbe): Promise<CropSquare | undefined> {
  return new Promise((resolve) => {
    const finish = (square?: CropSquare) => {
      resolve(square);
      sheet.close();
    };
    const sheet = showOverlay({
      title: tMobile('mediaPick.cropTitle'),
      closeLabel: tMobile('cancel'),
      content: <AvatarCropper picture={picture} onCancel={() => finish()} onDone={finish} />,
      initialFocus: ':self',
      onGone: () => resolve(undefined),
    });
  });
}
