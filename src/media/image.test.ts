/*
 * Checks how pictures are made to fit limits on sides and bytes or are refused, and which times
 * and frames may serve as the cover of a video. A fake encoder and hand-made probes replace the
 * canvas work, so the expected sizes and qualities follow from plain arithmetic.
 */
import { expect, test, vi } from 'vitest';
import type { ImageProbe } from './decodePicture';
import { fitToEdge } from './drawScaled';
import { compressImage, fitToBudget } from './image';
import { MediaProcessError, mediaErrorKey } from './mediaErrors';
import { coverTimesOf, isDarkFrame } from './video';

const sized = (bytes: number) => ({ size: bytes }) as Blob;

test('the first size and quality that keep the budget win', async () => {
  const start = { width: 1080, height: 1080 };
  // A blob measures width times quality. Under 600, 1080 × 0.62 = 669.6 fails and 1080 × 0.55 =
  // 594 wins; under 400, even 864 × 0.5 = 432 is too much, so the width drops to 691.
  const encode = vi.fn(async ({ width }: { width: number }, quality: number) => sized(width * quality));
  expect(await fitToBudget(start, encode)).toMatchObject({ width: 1080, quality: 0.92 });
  expect(await fitToBudget(start, encode, 600)).toMatchObject({ width: 1080, quality: 0.55 });
  expect(await fitToBudget(start, encode, 400)).toMatchObject({ width: 691, quality: 0.5 });

  encode.mockClear();
  expect(await fitToBudget(start, encode, 10)).toBeUndefined();
  // Seven qualities at the full size, then four at each of four smaller ones: 7 + 4 × 4.
  expect(encode).toHaveBeenCalledTimes(23);
  expect([...new Set(encode.mock.calls.map(([{ width }]) => width))]).toEqual([1080, 864, 691, 553, 442]);
});

test('pictures are never enlarged and keep at least a pixel', () => {
  expect(fitToEdge({ width: 4000, height: 3000 }, 1920)).toEqual({ width: 1920, height: 1440 });
  expect(fitToEdge({ width: 800, height: 600 }, 1920)).toEqual({ width: 800, height: 600 });
  expect(fitToEdge({ width: 9000, height: 2 }, 720)).toEqual({ width: 720, height: 1 });
});

/**
 * The cast hides that no source is given: such a probe suits just the ways through compressImage
 * that draw nothing.
 */
const probe = (format: ImageProbe['format'], size: number) =>
  ({ format, width: 1200, height: 800, file: new File(['x'.repeat(size)], 'a') }) as ImageProbe;

test.each([
  ['a JPEG within the limits', probe('jpeg', 900_000), { maxEdge: 1920, keepOriginalIfFits: true }],
  ['an animated GIF, whatever its sides', probe('gif', 900_000), { maxEdge: 100 }],
])('%s goes as it is', async (_, given, options) => {
  expect(await compressImage(given, options)).toMatchObject({ output: 'original', file: given.file });
});

test('a GIF above the limit is refused, with a text', async () => {
  const failure = await compressImage(probe('gif', 900_000), { maxBytes: 1000 }).catch((error) => error);
  expect(failure.message).toBe('tooLarge: gif');
  expect(mediaErrorKey(failure)).toBe('mediaPick.error.tooLarge');
  expect(mediaErrorKey(new MediaProcessError('unsupportedType'), 'hint')).toBe('hint');
  // The name of the error decides, not its message.
  expect(mediaErrorKey(new Error('tooLarge'))).toBeUndefined();
});

test('the cover of a video is looked for near the start, and is not dark', () => {
  expect([60, 2, 0].map(coverTimesOf)).toEqual([[3, 15, 30], [0.2, 0.5, 1], [0]]);
  // Of 9,700 pixels the first brightPixels × 97 are bright, so the argument is a percentage.
  const frame = (brightPixels: number) =>
    Uint8ClampedArray.from({ length: 97 * 100 * 4 }, (_, at) => (at < brightPixels * 97 * 4 ? 255 : 10));
  expect([0, 4, 5].map((count) => isDarkFrame(frame(count)))).toEqual([true, true, false]);
});
