import { open } from 'node:fs/promises';
import sharp from 'sharp';

/** A small file can hold a picture that fills the memory of whoever draws it. The app takes no larger ones either. */
export const PIXELS_MAX = 100_000_000;
/** As many as the app itself sends. What has more is drawn from a copy. */
export const DRAWN_PIXELS_MAX = 16_777_216;
/** A larger one that moves keeps a phone from doing anything else. */
export const MOVING_PIXELS_MAX = 4_194_304;
/** The same in a list, which shows several at once. */
export const LISTED_MOVING_PIXELS_MAX = 1_440_000;

/** The one kind that is only read here, and every browser draws it. */
async function bitmapPixels(file: string): Promise<number> {
  const handle = await open(file);
  try {
    const { buffer, bytesRead } = await handle.read(Buffer.alloc(26), 0, 26, 0);
    if (bytesRead < 26 || buffer.toString('latin1', 0, 2) !== 'BM') return 0;
    return Math.abs(buffer.readInt32LE(18) * buffer.readInt32LE(22));
  } finally {
    await handle.close();
  }
}

/** Reads the head of the file only; 0 for what only some browsers can read. */
export async function pixelsOf(file: string): Promise<number> {
  const { width = 0, height = 0 } = await sharp(file, { limitInputPixels: false })
    .metadata()
    .catch(() => ({ width: 0, height: 0 }));
  return width * height || bitmapPixels(file);
}
