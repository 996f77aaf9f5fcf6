import { delay } from '@/base/timers';
import { convertHeicToJpeg } from './heicConverter';
import { MediaProcessError } from './mediaErrors';
import { formatAllowed, type ImageFormat, readHead, sniffImageFormat } from './mediaFormats';

const MAX_SOURCE_BYTES = 50 * 1024 * 1024;
/** Phones with the finest cameras take more; drawn from there, a picture would need more memory than they give a page. */
const MAX_DECODED_PIXELS = 50_000_000;
const MAX_SOURCE_PIXELS = 250_000_000;
const DECODE_TIMEOUT_MS = 20_000;
const RETRY_DELAY_MS = 300;

interface DecodedPicture {
  /** can be drawn; the picture's own orientation is applied */
  source: CanvasImageSource;
  width: number;
  height: number;
  dispose: () => void;
}

export interface ImageProbe extends DecodedPicture {
  file: File;
  format: ImageFormat;
  /** the file, or what became of it when browsers cannot draw it */
  displayBlob: Blob;
  heicConverted: boolean;
}

export interface ProbeOptions {
  /** extensions */
  whitelist: readonly string[];
  maxSourceBytes?: number;
}

const causeOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

/** Phones hand over files that are still being fetched: what fails at once may work a moment later. */
async function retryOnce<T>(step: () => Promise<T | undefined>): Promise<T | undefined> {
  const first = await step().catch(() => undefined);
  if (first !== undefined) return first;
  await delay(RETRY_DELAY_MS);
  return step();
}

/** A result that comes too late is handed to `discard`. */
function inTime<T>(pending: Promise<T>, discard: (late: T) => void = () => {}): Promise<T> {
  return new Promise((resolve, reject) => {
    let expired = false;
    const timer = setTimeout(() => {
      expired = true;
      reject(new MediaProcessError('timeout', `${DECODE_TIMEOUT_MS} ms`));
    }, DECODE_TIMEOUT_MS);
    const settle = (action: () => void) => {
      clearTimeout(timer);
      action();
    };
    pending.then(
      (result) => settle(() => (expired ? discard(result) : resolve(result))),
      (error) => settle(() => reject(error)),
    );
  });
}

async function decodeAsBitmap(image: Blob): Promise<DecodedPicture> {
  // Applies the picture's own orientation without being asked to: browsers before 2023 refuse that wish.
  const bitmap = await createImageBitmap(image);
  return { source: bitmap, width: bitmap.width, height: bitmap.height, dispose: () => bitmap.close() };
}

async function decodeAsElement(image: Blob): Promise<DecodedPicture> {
  const url = URL.createObjectURL(image);
  const dispose = () => URL.revokeObjectURL(url);
  try {
    const element = new Image();
    element.src = url;
    await element.decode();
    return { source: element, width: element.naturalWidth, height: element.naturalHeight, dispose };
  } catch (error) {
    dispose();
    throw error;
  }
}

/** Nothing when this browser cannot read the picture. */
export const decodePicture = (image: Blob): Promise<DecodedPicture | undefined> =>
  decodeAsBitmap(image)
    .catch(() => decodeAsElement(image))
    .catch(() => undefined);

/** Half as wide and half as high. */
async function halved(picture: DecodedPicture): Promise<DecodedPicture> {
  const [width, height] = [Math.round(picture.width / 2), Math.round(picture.height / 2)];
  try {
    const bitmap = await createImageBitmap(picture.source, { resizeWidth: width, resizeHeight: height });
    return { source: bitmap, width, height, dispose: () => bitmap.close() };
  } finally {
    picture.dispose();
  }
}

const disposeLate = (late: DecodedPicture | undefined) => late?.dispose();

export async function heicToJpeg(image: Blob): Promise<Blob> {
  const jpeg = await inTime(convertHeicToJpeg(image)).catch((error) => {
    throw error instanceof MediaProcessError
      ? error
      : new MediaProcessError('decodeFailed', `heic decoder: ${causeOf(error)}`);
  });
  if (!jpeg) throw new MediaProcessError('heicUnavailable');
  return jpeg;
}

async function readFormat(file: File, whitelist: readonly string[]): Promise<ImageFormat> {
  const head = await retryOnce(() => readHead(file)).catch((error) => {
    throw new MediaProcessError('decodeFailed', `read: ${causeOf(error)}`);
  });
  if (!head?.length) throw new MediaProcessError('decodeFailed', 'read: empty');
  const format = sniffImageFormat(head, file.type, file.name);
  if (!format || !formatAllowed(format, whitelist)) throw new MediaProcessError('unsupportedType', format);
  return format;
}

/** Checks and decodes a picture; whoever asked frees it with `dispose`. */
export async function probeImage(file: File, { whitelist, maxSourceBytes }: ProbeOptions): Promise<ImageProbe> {
  const format = await readFormat(file, whitelist);
  if (file.size > Math.min(maxSourceBytes ?? MAX_SOURCE_BYTES, MAX_SOURCE_BYTES)) {
    throw new MediaProcessError('tooLarge', `${file.size} bytes`);
  }
  let displayBlob: Blob = file;
  let picture = await inTime(decodePicture(file), disposeLate);
  if (!picture && format === 'heic') {
    displayBlob = await heicToJpeg(file);
    picture = await inTime(decodePicture(displayBlob), disposeLate);
  } else if (!picture) {
    picture = await inTime(
      retryOnce(() => decodePicture(file)),
      disposeLate,
    );
  }
  if (!picture?.width || !picture.height) {
    picture?.dispose();
    throw new MediaProcessError('decodeFailed', format);
  }
  const pixels = picture.width * picture.height;
  if (pixels > MAX_SOURCE_PIXELS) {
    picture.dispose();
    throw new MediaProcessError('tooLarge', `${pixels} pixels`);
  }
  if (pixels > MAX_DECODED_PIXELS) picture = await halved(picture);
  return { ...picture, file, format, displayBlob, heicConverted: displayBlob !== file };
}
