import { Download, Forward } from 'lucide-react';
import { mediaUrlOf, saveToAlbumWithToast } from '@/chat/bubbles/saveMessageMedia';
import { resolveImageUrl } from '@/format/mediaUrl';
import { tMobile } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { type MediaViewerEntry, openMediaViewer } from '@/media/mediaViewer';
import { expandCollected } from '@/messages/collectedMessage';
import { isMediaExpired } from '@/messages/mediaExpiry';
import { mediaKindOf } from '@/messages/messageMedia';
import { isDeletedMessage } from '@/messages/messageOrder';
import { asListedNow, useMessageStore } from '@/messages/useMessageStore';

/** A message without a size fills the screen until its picture is there. */
const sizeOf = (width: number | undefined, height: number | undefined) =>
  width && height ? { width, height } : { width: window.innerWidth, height: window.innerHeight };

function viewerItemOf(message: ImMessage): MediaViewerEntry {
  const { videoElem, pictureElem } = message;
  const src = mediaUrlOf(message);
  const thumb = (url: string | undefined) => resolveImageUrl(url, { use: 'thumb' });
  if (videoElem) {
    const { snapshotUrl, snapshotWidth, snapshotHeight } = videoElem;
    return { type: 'video', src, msrc: thumb(snapshotUrl), ...sizeOf(snapshotWidth, snapshotHeight) };
  }
  const { sourcePicture: source, bigPicture: big, snapshotPicture: snapshot } = pictureElem ?? {};
  return { src, msrc: thumb(snapshot?.url), ...sizeOf(source?.width || big?.width, source?.height || big?.height) };
}

interface ChatViewerOptions {
  onForward?: (message: ImMessage) => void;
  /** false: a long press offers nothing */
  menu?: false;
}

/** Shows a picture or video of a chat, with all others before and after it that still exist. */
export function openChatMediaViewer(
  messages: readonly ImMessage[],
  message: ImMessage,
  { onForward, menu }: ChatViewerOptions = {},
): void {
  const isTapped = ({ clientMsgID }: ImMessage) => clientMsgID === message.clientMsgID;
  const shown = messages
    .map((other) => expandCollected(other) ?? other)
    .filter((other) => mediaKindOf(other) && (isTapped(other) || !isMediaExpired(other)));
  const messageAt = (index: number) => {
    const stored = shown[index] && asListedNow(shown[index]);
    return stored && (expandCollected(stored) ?? stored);
  };
  const withShown = (action: (message: ImMessage) => void) => (index: number) => {
    const item = messageAt(index);
    if (item) action(item);
  };
  const forward = onForward && {
    label: tMobile('uirChatMenuForward'),
    icon: <Forward className="vq-icon" />,
    onSelect: withShown(onForward),
  };
  const save = {
    label: tMobile('save'),
    icon: <Download className="vq-icon" />,
    onSelect: withShown((item) => void saveToAlbumWithToast([item])),
  };
  const life = {
    watch: useMessageStore.subscribe,
    isGone: (index: number) => isDeletedMessage(shown[index]?.clientMsgID ?? ''),
    entryAt: (index: number) => {
      const item = messageAt(index);
      return item && viewerItemOf(item);
    },
  };
  const start = Math.max(0, shown.findIndex(isTapped));
  // What was saved together with others stays when its original is deleted.
  openMediaViewer(shown.map(viewerItemOf), start, menu ?? { forward, save }, menu === false ? undefined : life);
}
