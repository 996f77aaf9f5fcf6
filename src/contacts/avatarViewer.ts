import { resolveImageUrl } from '@/format/mediaUrl';
import { openMediaViewer } from '@/media/mediaViewer';
import { noteTopPage } from '@/mobile/shell/frame/useNavStore';

/** The side of a picture whose size is not known. */
const FALLBACK_PX = 1024;

async function naturalSize(src: string): Promise<{ width: number; height: number }> {
  const image = new Image();
  image.src = src;
  // The viewer itself tells when the picture cannot be loaded.
  await image.decode().catch(() => {});
  return { width: image.naturalWidth || FALLBACK_PX, height: image.naturalHeight || FALLBACK_PX };
}

/** Shows somebody's picture over the whole screen. */
export async function openAvatarViewer(faceURL: string): Promise<void> {
  const src = resolveImageUrl(faceURL, { use: 'original' });
  if (!src) return;
  const isStillOnTop = noteTopPage();
  const entry = { src, msrc: resolveImageUrl(faceURL, { use: 'thumb' }), ...(await naturalSize(src)) };
  if (isStillOnTop()) openMediaViewer([entry], 0);
}
