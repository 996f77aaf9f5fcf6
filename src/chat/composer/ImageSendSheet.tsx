/*
 * Holds the photos chosen for a chat from the moment they are picked until they are sent or
 * dropped, and renders the preview while there are any. Each photo owns an object URL, which has
 * to be released on every way out: removal, closing, replacement, sending, overflow and unmount.
 * Changes go through show, which keeps the ref and the state in step and has the files prepared in
 * the background. Asynchronous steps read the ref, because the list may have changed while they
 * waited.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react';
import type { SendTarget } from '@/conversations/buildMessages';
import { prepareChatPictures } from '@/conversations/mediaMessages';
import { sendChatMessage } from '@/conversations/sendChatMessage';
import { tMobile } from '@/i18n/i18n';
import { pickMedia } from '@/media/pickMedia';
import { IMAGE_SEND_MAX } from '@/messages/messageMedia';
import { showToast } from '@/ui/feedback';
import { ImagePreview, type ImageSendChoice, type PreviewImage } from './ImagePreview';

/** What the album offers for a chat. */
export const IMAGE_PICK_EXTENSIONS = ['jpg', 'jpeg', 'png', 'webp', 'gif', 'heic', 'heif', 'bmp'];

/**
 * Tells apart photos made in the same millisecond, for which Date.now gives the same value.
 */
let lastNumber = 0;

/**
 * Creates an object URL that keeps the file's data reachable until release is called for the
 * photo.
 */
function previewOf(file: File): PreviewImage {
  lastNumber += 1;
  return { id: `isf-${Date.now()}-${lastNumber}`, src: URL.createObjectURL(file), size: file.size, file };
}

function release(images: readonly PreviewImage[]): void {
  for (const { src } of images) URL.revokeObjectURL(src);
}

/** Lets go of what is too much, and says so. */
function keepMax(images: PreviewImage[]): PreviewImage[] {
  // The cut is made at the end. As added photos are appended, those already in the sheet stay and
  // the newest go.
  if (images.length <= IMAGE_SEND_MAX) return images;
  showToast(tMobile('imageSend.limit', { count: IMAGE_SEND_MAX }), 'info');
  release(images.slice(IMAGE_SEND_MAX));
  return images.slice(0, IMAGE_SEND_MAX);
}

interface ImageSendFlow {
  /** shows the photos before they are sent */
  open: (files: File[]) => void;
  isOpen: boolean;
  /** the sheet, while it is open */
  element: ReactNode;
}

/** Photos on their way into a chat: looked at, given a caption, sent together. */
export function useImageSendFlow(target: SendTarget, { onSent }: { onSent: () => void }): ImageSendFlow {
  const [images, setImages] = useState<PreviewImage[]>([]);
  const [sending, setSending] = useState(false);
  // Always the latest list, for callbacks that outlive the render they were made in. Set it
  // together with the state.
  const held = useRef(images);
  const show = (next: PreviewImage[]) => {
    held.current = next;
    setImages(next);
    void prepareChatPictures(next.map(({ file }) => file)).then((damaged) => {
      // The list is compared by identity, so a result for an older list is dropped. This needs a
      // new array for every change; one changed in place would pass as the same.
      if (damaged.length === 0 || held.current !== next) return;
      held.current = next.map((image) => ({ ...image, isDamaged: damaged.includes(image.file) }));
      setImages(held.current);
    });
  };
  // Reads the ref at cleanup, not at mount, so the photos held last are released and not the empty
  // first list.
  useEffect(() => () => release(held.current), []);

  const open = (files: File[]) => {
    // a photo that the phone has not fetched from its cloud is empty
    const readable = files.filter(({ size }) => size > 0);
    if (readable.length < files.length) showToast(tMobile('mediaPick.error.decodeFailed'), 'error');
    if (readable.length === 0) return;
    release(held.current);
    show(keepMax(readable.map(previewOf)));
  };
  const add = async () => {
    const picked = await pickMedia({
      kind: 'image',
      source: 'album',
      whitelist: IMAGE_PICK_EXTENSIONS,
      multiple: true,
    });
    // closed in the meantime: nothing to add to
    if (picked.length > 0 && held.current.length > 0) show(keepMax([...held.current, ...picked.map(previewOf)]));
  };
  const remove = (id: string) => {
    release(held.current.filter((image) => image.id === id));
    show(held.current.filter((image) => image.id !== id));
  };
  // A send that is under way isn't stopped. It has its own list of files and doesn't need the
  // object URLs.
  const close = () => {
    release(held.current);
    show([]);
    setSending(false);
  };
  const send = async ({ caption, original }: ImageSendChoice) => {
    const chosen = held.current;
    const files = chosen.map(({ file }) => file);
    if (sending || files.length === 0) return;
    setSending(true);
    const result = await sendChatMessage(target, { kind: 'image', files, caption, original });
    setSending(false);
    // A duplicate is treated like a success: the photos leave the sheet and onSent is called.
    if (result.ok || result.reason === 'duplicate') {
      release(chosen);
      // The sheet may have been closed, and opened with others, while these were made ready.
      show(held.current.filter((image) => !chosen.includes(image)));
      onSent();
      return;
    }
    // On failure the photos stay in the sheet for another try. Too large comes first and names the
    // number of files; otherwise a damaged photo in the sheet decides the message, and only then
    // the general one.
    const tooLargeKey = original ? 'imageSend.originalTooLarge' : 'imageSend.tooLarge';
    const isTooLarge = result.reason === 'tooLarge';
    const hasDamaged = held.current.some(({ isDamaged }) => isDamaged);
    const failedKey = hasDamaged ? 'mediaPick.error.decodeFailed' : 'chat.sendFailed';
    showToast(isTooLarge ? tMobile(tooLargeKey, { count: result.tooLargeCount }) : tMobile(failedKey), 'error');
  };

  // Follows from the list alone, so removing the last photo or sending all of them closes the
  // sheet.
  const isOpen = images.length > 0;
  const element = isOpen && (
    <ImagePreview
      images={images}
      max={IMAGE_SEND_MAX}
      sending={sending}
      onRemove={remove}
      onAdd={() => void add()}
      onSend={(choice) => void send(choice)}
      onClose={close}
    />
  );
  return { open, isOpen, element };
}
