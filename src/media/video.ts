import { clamp } from '@/base/numbers';
import { afterFrames, delay } from '@/base/timers';
import { createSurface, encodeSurface, fitToEdge, freeSurface, type Size } from './drawScaled';
import { MediaProcessError } from './mediaErrors';
import { formatAllowed, readHead, sniffVideoFormat } from './mediaFormats';

const METADATA_TIMEOUT_MS = 8000;
const SEEK_TIMEOUT_MS = 6000;
const FRAME_WAIT_MS = 300;
const COVER_MAX_EDGE = 720;
const COVER_QUALITY = 0.82;
/** A frame is dark when too few of the looked-at pixels are bright. */
const SAMPLE_EVERY = 97;
const BRIGHT_ABOVE = 40;
const BRIGHT_SHARE = 0.05;

interface PrepareVideoOptions {
  /** extensions */
  whitelist: readonly string[];
  maxBytes?: number;
  maxDurationSec?: number;
}

interface PreparedVideo extends Size {
  file: File;
  /** seconds; 0 when unknown */
  duration: number;
  cover: Blob;
  coverWidth: number;
  coverHeight: number;
  /** the second at which the cover was taken */
  at: number;
  coverFile: File;
}

function waitForEvent(video: HTMLVideoElement, name: string, timeoutMs: number): Promise<void> {
  return new Promise((resolve, reject) => {
    const settle = (action: () => void) => () => {
      clearTimeout(timer);
      video.removeEventListener(name, onEvent);
      video.removeEventListener('error', onError);
      action();
    };
    const fail = (what: string) => settle(() => reject(new MediaProcessError('videoUnreadable', `${name}: ${what}`)));
    const onEvent = settle(resolve);
    const onError = fail('error');
    const timer = setTimeout(fail('timeout'), timeoutMs);
    video.addEventListener(name, onEvent);
    video.addEventListener('error', onError);
  });
}

async function withVideo<T>(file: File, work: (video: HTMLVideoElement) => Promise<T>): Promise<T> {
  const url = URL.createObjectURL(file);
  const video = document.createElement('video');
  try {
    video.muted = true;
    video.playsInline = true;
    video.preload = 'metadata';
    const metadata = waitForEvent(video, 'loadedmetadata', METADATA_TIMEOUT_MS);
    video.src = url;
    await metadata;
    return await work(video);
  } finally {
    video.removeAttribute('src');
    video.load();
    URL.revokeObjectURL(url);
  }
}

function framePresented(video: HTMLVideoElement): Promise<void> {
  return new Promise((resolve) => {
    if ('requestVideoFrameCallback' in video) video.requestVideoFrameCallback(() => resolve());
    else afterFrames(2, resolve);
  });
}

async function seekTo(video: HTMLVideoElement, time: number): Promise<void> {
  const seeked = waitForEvent(video, 'seeked', SEEK_TIMEOUT_MS);
  // Asked for before the seek: its frame may be there first.
  const presented = framePresented(video);
  // 0 is where the video already stands: no seek, no event
  video.currentTime = Math.max(time, 0.01);
  await seeked;
  // Seeking may end before the frame is there to be drawn.
  await Promise.race([presented, delay(FRAME_WAIT_MS)]);
}

/** Where to look for a cover: near the start, then further in. */
export function coverTimesOf(duration: number): number[] {
  const last = Math.max(0, duration - 0.05);
  const times = [Math.min(3, duration * 0.1), duration * 0.25, duration * 0.5];
  return [...new Set(times.map((time) => clamp(time, 0, last)))];
}

export function isDarkFrame(rgba: Uint8ClampedArray): boolean {
  let samples = 0;
  let bright = 0;
  for (let at = 0; at + 2 < rgba.length; at += 4 * SAMPLE_EVERY) {
    samples += 1;
    const [r = 0, g = 0, b = 0] = rgba.subarray(at, at + 3);
    if (0.2126 * r + 0.7152 * g + 0.0722 * b > BRIGHT_ABOVE) bright += 1;
  }
  return bright < samples * BRIGHT_SHARE;
}

async function takeCover(video: HTMLVideoElement, duration: number) {
  const size = fitToEdge({ width: video.videoWidth, height: video.videoHeight }, COVER_MAX_EDGE);
  const { canvas, context } = createSurface(size, { willReadFrequently: true });
  try {
    let at = 0;
    for (const time of coverTimesOf(duration)) {
      at = time;
      await seekTo(video, time);
      context.drawImage(video, 0, 0, size.width, size.height);
      if (!isDarkFrame(context.getImageData(0, 0, size.width, size.height).data)) break;
    }
    const cover = await encodeSurface(canvas, 'image/jpeg', COVER_QUALITY);
    if (!cover) throw new MediaProcessError('encodeFailed', 'cover toBlob');
    return { cover, at, coverWidth: size.width, coverHeight: size.height };
  } finally {
    freeSurface(canvas);
  }
}

/** Checks a video and takes its cover from the first frame that is not dark. */
export async function prepareVideo(file: File, options: PrepareVideoOptions): Promise<PreparedVideo> {
  const { whitelist, maxBytes, maxDurationSec } = options;
  const head = await readHead(file).catch(() => {
    throw new MediaProcessError('videoUnreadable', 'read');
  });
  const format = sniffVideoFormat(head, file.type, file.name);
  if (!format || !formatAllowed(format, whitelist)) throw new MediaProcessError('unsupportedType', format);
  if (maxBytes !== undefined && file.size > maxBytes) throw new MediaProcessError('tooLarge', `${file.size} bytes`);

  return withVideo(file, async (video) => {
    const { videoWidth: width, videoHeight: height } = video;
    const duration = Number.isFinite(video.duration) ? video.duration : 0;
    if (maxDurationSec !== undefined && duration > maxDurationSec) {
      throw new MediaProcessError('videoTooLong', `${duration}s`);
    }
    if (!width || !height) throw new MediaProcessError('videoUnreadable', 'no video track');
    const cover = await takeCover(video, duration);
    const coverFile = new File([cover.cover], 'cover.jpg', { type: 'image/jpeg' });
    return { file, duration, width, height, ...cover, coverFile };
  });
}
