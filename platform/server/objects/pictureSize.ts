import sharp from 'sharp';

/** A small file can hold a picture that fills the memory of whoever draws it. The app takes no larger ones either. */
export const PIXELS_MAX = 100_000_000;

/** Reads the head of the file only. What cannot be read is for the browsers that can. */
export async function hasTooManyPixels(file: string): Promise<boolean> {
  const { width = 0, height = 0 } = await sharp(file, { limitInputPixels: false })
    .metadata()
    .catch(() => ({ width: 0, height: 0 }));
  return width * height > PIXELS_MAX;
}
