/*
 * Turns a picked picture into a file that keeps limits on sides and bytes: either the original
 * format or a new JPEG. The picture is probed, cropped by the user if asked for, and then drawn
 * only when it cannot go as it is. Drawing fixes the sides first; after that, lower qualities and
 * smaller sizes are tried until the bytes fit. The probe's source must live until the last
 * encoding is done, since each new size is drawn from it again.
 */
import { type ImageProbe, type ProbeOptions, probeImage } from './decodePicture';
import {
  drawScaled,
  encodeSurface,
  fitToEdge,
  freeSurface,
  isLongShape,
  type Rect,
  type Size,
  type Surface,
} from './drawScaled';
import { MediaProcessError } from './mediaErrors';
import { isAnimatedWebp } from './mediaFormats';
import { withoutCameraNotes } from './pictureMetadata';

const MAX_OUTPUT_PIXELS = 16_777_216;
const QUALITY_LADDER_FIRST = [0.92, 0.85, 0.78, 0.7, 0.62, 0.55, 0.5];
const QUALITY_LADDER_NEXT = [0.8, 0.7, 0.6, 0.5];
const SHRINK_FACTOR = 0.8;
const SHRINK_ROUNDS = 4;

/**
 * In the same pixels as the width and height of the probe.
 */
export interface CropSquare {
  left: number;
  top: number;
  side: number;
}

interface CompressLimits {
  maxEdge?: number;
  /** of a long picture, in place of `maxEdge`: the most that its shorter side may measure */
  maxEdgeAcross?: number;
  maxBytes?: number;
  /** a picture that keeps the limits goes as it is */
  keepOriginalIfFits?: boolean;
}

interface CompressOptions extends CompressLimits {
  crop?: CropSquare;
}

export interface ImageLimits extends CompressLimits, ProbeOptions {}

interface PrepareImageOptions extends ImageLimits {
  /**
   * Without a cropper this has no effect: the whole picture is taken.
   */
  crop?: boolean;
  /** asks the user for the part to keep; nothing when cancelled */
  cropper?: (probe: ImageProbe) => Promise<CropSquare | undefined>;
}

export interface PreparedImage extends Size {
  file: File;
  bytes: number;
  output: 'original' | 'jpeg';
  /** of a JPEG, 0 to 1 */
  quality?: number;
}

export const AVATAR_PRESET = { crop: true, maxEdge: 1080, maxBytes: 2 * 1024 * 1024 } as const;

/** Web views draw no larger surface. */
function underPixelCap({ width, height }: Size): Size {
  if (width * height <= MAX_OUTPUT_PIXELS) return { width, height };
  // The root spreads the cut over both sides, and rounding down keeps the product under the cap:
  // 8000 × 6000 gets a scale of about 0.591 and becomes 4729 × 3547.
  const scale = Math.sqrt(MAX_OUTPUT_PIXELS / (width * height));
  return { width: Math.max(1, Math.floor(width * scale)), height: Math.max(1, Math.floor(height * scale)) };
}

function fitToLimits(picture: Size, { maxEdge, maxEdgeAcross }: CompressLimits): Size {
  if (!maxEdgeAcross || !isLongShape(picture)) return fitToEdge(picture, maxEdge);
  const { width, height } = picture;
  // Turns the limit for the shorter side into one for the longer. If 2160 × 10800 counts as long,
  // 1080 across gives 1080 × 10800 / 2160 = 5400, and the result is 1080 × 5400.
  return fitToEdge(picture, (maxEdgeAcross * Math.max(width, height)) / Math.min(width, height));
}

const shrink = ({ width, height }: Size): Size => ({
  width: Math.max(1, Math.round(width * SHRINK_FACTOR)),
  height: Math.max(1, Math.round(height * SHRINK_FACTOR)),
});

interface Encoded extends Size {
  blob: Blob;
  quality: number;
}

/** The largest size and best quality that keep the budget; nothing when none of the steps does. */
export async function fitToBudget(
  start: Size,
  encode: (size: Size, quality: number) => Promise<Blob>,
  maxBytes = Number.POSITIVE_INFINITY,
): Promise<Encoded | undefined> {
  let size = start;
  for (let round = 0; round <= SHRINK_ROUNDS; round += 1) {
    for (const quality of round === 0 ? QUALITY_LADDER_FIRST : QUALITY_LADDER_NEXT) {
      const blob = await encode(size, quality);
      // Quality gives way before size: 0.5 at the full size is preferred to 0.8 at the next
      // smaller one.
      if (blob.size <= maxBytes) return { ...size, blob, quality };
    }
    size = shrink(size);
  }
  return undefined;
}

const jpegNameOf = (name: string) => (name ? `${name.replace(/\.[^.]*$/, '')}.jpg` : 'image.jpg');

async function encodePart(probe: ImageProbe, part: Rect, target: Size, maxBytes: number | undefined) {
  let surface: Surface | undefined;
  const encode = async (size: Size, quality: number) => {
    // One surface serves all qualities of a size. At the first call there is none, and undefined
    // differs from any width, so the height is not read then.
    if (surface?.width !== size.width || surface.height !== size.height) {
      if (surface) freeSurface(surface);
      surface = drawScaled(probe.source, part, size);
    }
    const blob = await encodeSurface(surface, 'image/jpeg', quality);
    if (!blob) throw new MediaProcessError('encodeFailed', 'toBlob null');
    return blob;
  };
  try {
    // Without await, the finally block would free the surface while encoding still goes on.
    return await fitToBudget(target, encode, maxBytes);
  } finally {
    if (surface) freeSurface(surface);
  }
}

export async function compressImage(probe: ImageProbe, options: CompressOptions = {}): Promise<PreparedImage> {
  const { file, format, width, height } = probe;
  const { crop, maxBytes = Number.POSITIVE_INFINITY, keepOriginalIfFits } = options;
  const original: PreparedImage = { file, width, height, bytes: file.size, output: 'original' };
  // A canvas would keep a single frame, so these skip the crop and the side limits too. As they
  // cannot be made smaller here, too many bytes are an error.
  if (format === 'gif' || (format === 'webp' && (await isAnimatedWebp(file)))) {
    if (file.size > maxBytes) throw new MediaProcessError('tooLarge', format);
    return original;
  }
  const everyoneDrawsIt = format === 'jpeg' || format === 'png' || format === 'webp';
  const fits = fitToLimits(probe, options).width >= width && file.size <= maxBytes;
  if (keepOriginalIfFits && !crop && everyoneDrawsIt && fits) {
    // The limit was judged on the file before this step, so the bytes are counted anew from the
    // cleaned one.
    const cleaned = await withoutCameraNotes(file);
    return { ...original, file: cleaned, bytes: cleaned.size };
  }

  const part = crop
    ? { left: crop.left, top: crop.top, width: crop.side, height: crop.side }
    : { left: 0, top: 0, width, height };
  // The limits apply to the part that is kept, not to the whole picture: a crop of 3000 with a
  // maxEdge of 1080 gives 1080 × 1080.
  const encoded = await encodePart(probe, part, underPixelCap(fitToLimits(part, options)), options.maxBytes);
  if (!encoded) throw new MediaProcessError('tooLarge', 'budget');
  const { blob, quality } = encoded;
  return {
    file: new File([blob], jpegNameOf(file.name), { type: 'image/jpeg', lastModified: Date.now() }),
    width: encoded.width,
    height: encoded.height,
    bytes: blob.size,
    output: 'jpeg',
    quality,
  };
}

/** Makes a picked picture ready to be sent; nothing when the user cancelled the crop. */
export async function prepareImage(file: File, options: PrepareImageOptions): Promise<PreparedImage | undefined> {
  const probe = await probeImage(file, options);
  try {
    const { crop: wantsCrop, cropper, ...limits } = options;
    const crop = wantsCrop && cropper ? await cropper(probe) : undefined;
    if (wantsCrop && cropper && !crop) return undefined;
    // Awaited here for the same reason as in encodePart: the probe is disposed of right after.
    return await compressImage(probe, { ...limits, crop });
  } finally {
    probe.dispose();
  }
}
