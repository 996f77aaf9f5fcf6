import { createLane } from '@/base/lane';
import { clamp } from '@/base/numbers';
import { heicToJpeg } from './decodePicture';
import { createSurface, encodeSurface, fitToEdge, freeSurface } from './drawScaled';
import { isMediaProcessError, MediaProcessError } from './mediaErrors';
import { readHead, sniffImageFormat } from './mediaFormats';

/** Longer sides in device pixels: few sizes, so that cells of different widths share their copies. */
const THUMB_SIZES = [256, 512, 1024, 2048];
const THUMB_MAX_PIXEL_RATIO = 3;
const THUMB_IDLE_KEEP = 16;
const THUMB_QUALITY = 0.86;

/** A picture that exists on this device only. */
export const isBlobUrl = (url: unknown): url is string => typeof url === 'string' && url.startsWith('blob:');

export function thumbPxFor(cssSize: number | undefined, pixelRatio: number): number {
  const size = cssSize && cssSize > 0 ? cssSize : 1;
  const ratio = Number.isFinite(pixelRatio) ? clamp(pixelRatio, 1, THUMB_MAX_PIXEL_RATIO) : 1;
  const needed = Math.ceil(size * ratio);
  return THUMB_SIZES.find((px) => px >= needed) ?? 2048;
}

// Making one

const canDecode = (image: Blob) =>
  createImageBitmap(image).then(
    (bitmap) => {
      bitmap.close();
      return true;
    },
    () => false,
  );

/** Converting takes seconds, and a picture is often shown in two sizes: the last one is kept. */
let lastConverted: { source: string; jpeg: Blob } | undefined;

async function drawableBlob(source: string, image: Blob): Promise<Blob> {
  const isHeic = sniffImageFormat(await readHead(image), image.type, '') === 'heic';
  if (!isHeic || (await canDecode(image))) return image;
  if (lastConverted?.source !== source) lastConverted = { source, jpeg: await heicToJpeg(image) };
  return lastConverted.jpeg;
}

/** Reads the head of the file only: nothing is decoded. */
function naturalSize(url: string): Promise<{ width: number; height: number }> {
  return new Promise((resolve, reject) => {
    const element = new Image();
    element.onload = () => {
      const { naturalWidth: width, naturalHeight: height } = element;
      if (width && height) resolve({ width, height });
      else reject(new Error('no size'));
    };
    element.onerror = () => reject(new Error('not loaded'));
    element.src = url;
  });
}

async function makeThumb(source: string, px: number): Promise<string> {
  let converted: string | undefined;
  try {
    const original = await (await fetch(source)).blob();
    const image = await drawableBlob(source, original);
    if (image !== original) converted = URL.createObjectURL(image);
    const size = fitToEdge(await naturalSize(converted ?? source), px);
    const bitmap = await createImageBitmap(image, {
      resizeWidth: size.width,
      resizeHeight: size.height,
      resizeQuality: 'medium',
    });
    const { canvas, context } = createSurface(size);
    context.drawImage(bitmap, 0, 0, size.width, size.height);
    bitmap.close();
    const thumb = await encodeSurface(canvas, 'image/webp', THUMB_QUALITY);
    freeSurface(canvas);
    if (!thumb) throw new Error('not encoded');
    return URL.createObjectURL(thumb);
  } catch (error) {
    throw isMediaProcessError(error) ? error : new MediaProcessError('decodeFailed', String(error));
  } finally {
    if (converted) URL.revokeObjectURL(converted);
  }
}

// Sharing them

interface LocalThumb {
  /** the object URL of the small copy */
  promise: Promise<string>;
  release: () => void;
}

interface ThumbEntry {
  users: number;
  job: Promise<string>;
  url?: string;
}

interface ThumbCacheParts {
  make: (source: string, px: number) => Promise<string>;
  revoke: (url: string) => void;
}

/** Makes one copy at a time, shares it, and keeps the last unused ones. */
export function createThumbCache({ make, revoke }: ThumbCacheParts) {
  const entries = new Map<string, ThumbEntry>();
  /** unused ones, the oldest first */
  const idle = new Set<string>();
  const oneByOne = createLane();

  function createEntry(key: string, source: string, px: number): ThumbEntry {
    const job = oneByOne(() => {
      // whoever asked has gone before it was begun, and maybe the picture too
      if (entry.users === 0) throw new Error('no longer wanted');
      return make(source, px);
    });
    const entry: ThumbEntry = { users: 0, job };
    entries.set(key, entry);
    job.then(
      (url) => {
        entry.url = url;
      },
      () => {
        if (entries.get(key) === entry) entries.delete(key);
        idle.delete(key);
      },
    );
    return entry;
  }

  function trim(): void {
    for (const key of idle) {
      if (idle.size <= THUMB_IDLE_KEEP) return;
      idle.delete(key);
      const entry = entries.get(key);
      entries.delete(key);
      // one that is still being made is let go as soon as it is there
      void entry?.job.then(revoke, () => {});
    }
  }

  return function acquire(source: string, px: number): LocalThumb {
    const key = `${px}|${source}`;
    const entry = entries.get(key) ?? createEntry(key, source, px);
    entry.users += 1;
    idle.delete(key);
    let released = false;
    return {
      promise: entry.job,
      release: () => {
        if (released) return;
        released = true;
        entry.users -= 1;
        if (entry.users > 0 || entries.get(key) !== entry) return;
        idle.add(key);
        trim();
      },
    };
  };
}

/** A small copy of a picture that exists on this device only, for lists and strips. */
export const acquireLocalThumb = createThumbCache({ make: makeThumb, revoke: (url) => URL.revokeObjectURL(url) });
