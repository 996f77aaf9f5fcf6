import { describeError, diagLog } from '@/diagnostics/diagLog';
import type { PreparedImage } from '@/media/image';
import { isMediaProcessError, MEDIA_ERROR_KEYS } from '@/media/mediaErrors';
import { formatAllowed, IMAGE_EDGES, imageFormatOfBytes, readHead } from '@/media/mediaFormats';
import { prepareImageApart } from '@/media/prepareApart';
import { prepareVideo } from '@/media/video';

const IMAGE_MAX_BYTES = 10 * 1024 * 1024;
const VIDEO_MAX_BYTES = 100 * 1024 * 1024;
const VIDEO_MAX_SEC = 60;
export const MOMENT_IMAGE_TYPES = ['jpg', 'jpeg', 'png', 'gif', 'webp'];
export const MOMENT_VIDEO_TYPES = ['mp4', 'mov'];

type PostImage = Pick<PreparedImage, 'file' | 'width' | 'height'>;

/** Keys of the mobile texts for a picture that is not taken. */
const REJECTED_KEYS = {
  type: 'momentsUi.compose.imageTypeUnsupported',
  size: 'momentsUi.compose.imageTooLarge',
} as const;

/** Gives the picture as it is posted, or the key of the text that says why not. */
export async function prepareMomentImage(file: File): Promise<PostImage | string> {
  // by its bytes alone, as the server sees it: whatever is only called a picture would never go out
  const format = imageFormatOfBytes(await readHead(file));
  if (!format || !formatAllowed(format, MOMENT_IMAGE_TYPES)) return REJECTED_KEYS.type;
  if (file.size > IMAGE_MAX_BYTES) return REJECTED_KEYS.size;
  const unchanged = { file, width: 0, height: 0 };
  try {
    const options = { whitelist: MOMENT_IMAGE_TYPES, ...IMAGE_EDGES, keepOriginalIfFits: true };
    return (await prepareImageApart(file, options)) ?? unchanged;
  } catch (error) {
    if (isMediaProcessError(error) && error.code === 'unsupportedType') return REJECTED_KEYS.type;
    // its beginning is that of a picture, and nobody could see the rest
    if (isMediaProcessError(error) && error.code === 'decodeFailed') return MEDIA_ERROR_KEYS.decodeFailed;
    diagLog(`moments: picture not compressed, sent as it is: ${describeError(error)}`, 'warn');
    return unchanged;
  }
}

function videoErrorKey(error: unknown): string | undefined {
  if (!isMediaProcessError(error)) return undefined;
  if (error.code === 'unsupportedType') return 'momentsUi.compose.videoTypeUnsupported';
  return error.code === 'tooLarge' ? 'uirComposeVideoSizeExceeded' : MEDIA_ERROR_KEYS[error.code];
}

/** Checks a picked video and takes its cover; fails with the key of the text that says what is wrong. */
export async function prepareMomentVideo(file: File) {
  const options = { whitelist: MOMENT_VIDEO_TYPES, maxBytes: VIDEO_MAX_BYTES };
  const { coverFile, width, height, duration } = await prepareVideo(file, options).catch((error) => {
    throw new Error(videoErrorKey(error) ?? MEDIA_ERROR_KEYS.videoUnreadable, { cause: error });
  });
  const durationSec = Math.round(duration);
  if (durationSec > VIDEO_MAX_SEC) throw new Error('uirComposeVideoDurationExceeded');
  return { file, coverFile, width, height, durationSec: Math.max(1, durationSec) };
}
