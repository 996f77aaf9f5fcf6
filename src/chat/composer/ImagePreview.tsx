/*
 * Draws the full-screen sheet in which chosen photos are looked through, removed, added to and
 * given a caption. The list of photos and the sending state belong to the parent, and removing,
 * adding, sending and closing are only reported to it. Kept here are the photo being looked at,
 * the caption and the choice of originals. The strip of thumbnails selects the photo for the
 * stage, and the same selection decides the title and what the delete button removes.
 */
import { ImageOff, ImagePlus, Trash2 } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { useTranslation } from 'react-i18next';
import { formatFileSize } from '@/format/fileSize';
import { TEXT_MAX } from '@/format/text';
import { MOBILE_NS, t as text } from '@/i18n/i18n';
import { Media } from '@/media/Media';
import { VIEWER_ROOT_ID } from '@/media/mediaViewer';
import { pushBarColors } from '@/mobile/shell/frame/barColors';
import { Button } from '@/ui/Button';
import { showToast } from '@/ui/feedback';
import { IconButton } from '@/ui/IconButton';
import { Spinner } from '@/ui/Spinner';
import { SwitchButton } from '@/ui/SwitchRow';
import { TextField } from '@/ui/TextField';
import { TopBar } from '@/ui/TopBar';
import { useOverlayLayer } from '@/ui/useOverlayLayer';
import './imagePreview.css';

const VIEWER_BARS = {
  top: '--vrel-surface-media-viewer-panel',
  bottom: '--vrel-surface-media-viewer-panel',
} as const;
const CAPTION_ROWS = 4;

/**
 * The id is what selection, React keys and removal go by, so it has to be unique in the list and
 * stay the same when the object is copied. The URL in src must stay valid while the photo is in
 * the list; it is not revoked here.
 */
export interface PreviewImage {
  id: string;
  /** an object URL */
  src: string;
  /** bytes */
  size: number;
  file: File;
  /** can't be read, and holds back all others */
  isDamaged?: boolean;
}

export interface ImageSendChoice {
  caption: string;
  /** as they are, without shrinking */
  original: boolean;
}

interface ImagePreviewProps {
  images: PreviewImage[];
  /**
   * Reaching this number only blocks the add button; the list itself is not cut here.
   */
  max: number;
  sending: boolean;
  onRemove: (id: string) => void;
  onAdd: () => void;
  onSend: (choice: ImageSendChoice) => void;
  onClose: () => void;
}

/** The photo that is looked at; when it goes, the one that takes its place. */
function useCurrent(images: PreviewImage[]) {
  // The position is remembered beside the id, because a removed id alone can't tell which photo
  // comes next.
  const [{ id, position }, setCurrent] = useState({ id: images[0]?.id, position: 0 });
  const found = images.findIndex((image) => image.id === id);
  // With a, b, c and b selected at position 1, removing b finds nothing and takes min(1, 1), which
  // is c. Removing c as well leaves only a, and min(1, 0) gives a. An empty list gives -1, so
  // current is undefined.
  const index = found >= 0 ? found : Math.min(position, images.length - 1);
  const current = images[index];
  // Setting state during render makes React render again at once, before the children see the old
  // selection. The condition is false the second time, which keeps it from looping. It also
  // follows a photo that moved: if one before it goes, the id stays and the position drops by one.
  if (current && (current.id !== id || index !== position)) setCurrent({ id: current.id, position: index });
  return {
    current,
    index,
    // The photo has to be an object from the current list, since indexOf compares by identity.
    select: (next: PreviewImage) => setCurrent({ id: next.id, position: images.indexOf(next) }),
  };
}

interface StripProps extends Pick<ImagePreviewProps, 'images' | 'max' | 'onAdd'> {
  currentID?: string;
  onSelect: (image: PreviewImage) => void;
}

function Strip({ images, max, currentID, onSelect, onAdd }: StripProps) {
  const { t } = useTranslation(MOBILE_NS);
  const strip = useRef<HTMLDivElement>(null);
  // Brings the thumbnail of the selected photo into view, also when the selection moved because of
  // a removal. With "nearest", a thumbnail that is fully visible doesn't move the strip.
  useEffect(() => {
    if (!currentID) return;
    strip.current?.querySelector('[aria-current]')?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }, [currentID]);
  // A full strip sets aria-disabled, not disabled, so the button still takes the tap and can tell
  // the limit in a toast.
  const isFull = images.length >= max;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms
    <div ref={strip} className="vq-isp__strip" role="group" aria-label={t('imageSend.strip')} data-vq-role="isp-strip">
      {images.map((image, index) => (
        <span
          key={image.id}
          className="vq-isp__thumb"
          data-vq-role="isp-thumb"
          data-damaged={image.isDamaged}
          aria-current={image.id === currentID ? 'true' : undefined}
          // also one whose own tap tries to load it again
          onClickCapture={() => onSelect(image)}
        >
          <Media
            fill
            compact
            thumbSrc={image.src}
            label={t('imageGroup.cell', { index: index + 1, total: images.length })}
          />
          {image.isDamaged && <ImageOff className="vq-icon" role="img" aria-label={t('media.failed')} />}
        </span>
      ))}
      <button
        type="button"
        className="vq-isp__add"
        aria-label={t('uirComposeAddPhoto')}
        aria-disabled={isFull || undefined}
        onClick={() => (isFull ? showToast(t('imageSend.limit', { count: max }), 'info') : onAdd())}
      >
        <ImagePlus className="vq-icon" />
      </button>
    </div>
  );
}

/** Shows photos before they are sent, over the whole screen. */
export function ImagePreview({ images, max, sending, onRemove, onAdd, onSend, onClose }: ImagePreviewProps) {
  const { t } = useTranslation(MOBILE_NS);
  const layer = useRef<HTMLDivElement>(null);
  // Held in a ref because nothing drawn here depends on it: typing doesn't render the sheet and
  // its photos again. It is read when the send button is pressed.
  const caption = useRef('');
  const [original, setOriginal] = useState(false);
  const { current, index, select } = useCurrent(images);
  useOverlayLayer(layer, { open: true, onDismiss: onClose, autoFocus: ':self' });
  // The return value of pushBarColors becomes the cleanup of the effect, so it is called when the
  // sheet goes.
  useEffect(() => pushBarColors(VIEWER_BARS), []);

  const total = images.length;
  // Adds up the bytes of all photos, not just the one on the stage. The label shows the sum only
  // while originals are chosen.
  const size = formatFileSize(images.reduce((sum, image) => sum + image.size, 0));
  const originalLabel = original ? t('imageSend.originalWithSize', { size }) : t('imageSend.original');
  // Positions are counted from 1 for people: the second of three photos has index 1 and gives 2
  // and 3. A single photo gets a plain title.
  const title = total > 1 ? t('imageSend.position', { index: index + 1, total }) : t('imageSend.title');
  const sheet = (
    <div
      ref={layer}
      className="vq-isp dark"
      role="dialog"
      aria-modal="true"
      aria-label={title}
      tabIndex={-1}
      data-vq-role="image-send-flow"
    >
      <TopBar
        back
        onBack={onClose}
        title={title}
        right={
          <IconButton label={t('delete')} disabled={sending} onClick={() => current && onRemove(current.id)}>
            <Trash2 className="vq-icon" />
          </IconButton>
        }
      />
      <div className="vq-isp__stage">
        {current && (
          <Media
            key={current.id}
            fill
            fit="contain"
            thumbSrc={current.src}
            label={t('imageGroup.cell', { index: index + 1, total })}
          />
        )}
        <Spinner />
      </div>
      <footer className="vq-isp__panel" data-vq-role="isp-panel">
        <Strip images={images} max={max} currentID={current?.id} onSelect={select} onAdd={onAdd} />
        <div data-vq-role="isp-caption">
          <TextField
            multiline
            maxRows={CAPTION_ROWS}
            maxLength={TEXT_MAX}
            counter={false}
            ariaLabel={text('attach.captionPlaceholder')}
            placeholder={text('attach.captionPlaceholder')}
            onChange={(value) => {
              // Kept as typed; spaces at both ends are trimmed only on sending.
              caption.current = value;
            }}
          />
        </div>
        <div className="vq-isp__send" data-vq-role="isp-send">
          <SwitchButton label={originalLabel} value={original} onChange={setOriginal} disabled={sending} />
          <span className="vq-isp__original" aria-hidden="true">
            {originalLabel}
          </span>
          <Button loading={sending} onClick={() => onSend({ caption: caption.current.trim(), original })}>
            {total > 1 ? t('imageSend.sendCount', { count: total }) : t('send')}
          </Button>
        </div>
      </footer>
    </div>
  );
  // The portal takes the sheet out of the DOM of the chat, and the body serves when there is no
  // viewer root. React events still bubble to the component that renders it.
  return createPortal(sheet, document.getElementById(VIEWER_ROOT_ID) ?? document.body);
}
