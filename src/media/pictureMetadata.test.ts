import sharp from 'sharp';
import { expect, test } from 'vitest';
import { withoutCameraNotes } from './pictureMetadata';

const GREEN = { r: 30, g: 120, b: 60 };
const PLACE = { IFD0: { Copyright: 'Ann' }, IFD3: { GPSLatitude: '48/1 51/1 30/1', GPSLatitudeRef: 'N' } };
const XMP = '<x:xmpmeta xmlns:x="adobe:ns:meta/"><city>Paris</city></x:xmpmeta>';

const photo = (format: 'jpeg' | 'png' | 'webp', orientation = 6) =>
  sharp({
    create: {
      width: 40,
      height: 20,
      channels: 3,
      background: GREEN,
      noise: { type: 'gaussian', sigma: 30, mean: 128 },
    },
  })
    .withExif(PLACE)
    .withXmp(XMP)
    .withMetadata({ orientation })
    .toFormat(format, format === 'jpeg' ? { progressive: true } : {})
    .toBuffer();

const fileOf = (...parts: Buffer[]) =>
  new File(
    parts.map((part) => new Uint8Array(part)),
    'a.jpg',
    { type: 'image/jpeg' },
  );
const bytesOf = async (file: File) => Buffer.from(await file.arrayBuffer());

test.each(['jpeg', 'png', 'webp'] as const)('a %s keeps its colours and its way up, and no place', async (format) => {
  const taken = await photo(format);
  expect((await sharp(taken).metadata()).xmp).toBeDefined();
  const sent = await bytesOf(await withoutCameraNotes(fileOf(taken)));
  const { xmp, exif, orientation, width } = await sharp(sent).metadata();
  expect({ xmp, orientation, width }).toEqual({ xmp: undefined, orientation: 6, width: 40 });
  expect(exif?.length).toBeLessThan(40);
  expect(sent.includes('Paris') || sent.includes('Ann')).toBe(false);
  expect(await sharp(sent).raw().toBuffer()).toEqual(await sharp(taken).raw().toBuffer());
});

test('the film behind a photo goes too; a clean picture and any other file stay the same', async () => {
  const film = Buffer.from('film with its own place');
  const sent = await withoutCameraNotes(fileOf(await photo('jpeg', 1), film));
  expect((await bytesOf(sent)).includes('place')).toBe(false);
  expect(await withoutCameraNotes(sent)).toBe(sent);
  const text = fileOf(film);
  expect(await withoutCameraNotes(text)).toBe(text);
});
