import { readFile } from 'node:fs/promises';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { withoutCameraNotes } from './pictureMetadata';

const fileOf = (content: Buffer) => new File([new Uint8Array(content)], 'a.mp4', { type: 'video/mp4' });
const cleaned = async (content: Buffer) => Buffer.from(await (await withoutCameraNotes(fileOf(content))).arrayBuffer());

function box(type: string, ...content: (Buffer | string)[]): Buffer {
  const parts = content.map((part) => Buffer.from(part as string, 'latin1'));
  const head = Buffer.alloc(8);
  head.writeUInt32BE(8 + parts.reduce((total, part) => total + part.length, 0));
  head.write(type, 4, 'latin1');
  return Buffer.concat([head, ...parts]);
}

const PLACE = '+48.8577+002.2950/';

test('a film keeps every byte in its place, but for those that name the place', async () => {
  const film = (place: string, [xyz, loci, meta]: string[], text: string) =>
    Buffer.concat([
      box('ftyp', 'isom'),
      box(
        'moov',
        [
          box('mvhd', 'times'),
          box('trak', box('tkhd', 'size'), box('udta', box(loci ?? '', place))),
          box('udta', box('titl', 'In the hills'), box(xyz ?? '', place)),
          box(meta ?? '', text, place),
        ].reduce((joined, part) => Buffer.concat([joined, part])),
      ),
      box('mdat', `pictures ${PLACE}`),
    ]);
  const nothing = '\0'.repeat(PLACE.length);
  const key = 'com.apple.quicktime.location.ISO6709';
  expect(await cleaned(film(PLACE, ['©xyz', 'loci', 'meta'], key))).toEqual(
    film(nothing, ['free', 'free', 'free'], '\0'.repeat(key.length)),
  );
});

test('a film without a place, and a damaged one, go as they are', async () => {
  const hills = await readFile('platform/server/seeds/hills.mp4');
  const damaged = Buffer.from(box('ftyp', 'isom', box('moov', box('udta', 'x'))));
  for (const content of [hills, hills.subarray(0, 900), damaged]) {
    const file = fileOf(content);
    expect(await withoutCameraNotes(file)).toBe(file);
  }
});

test('a picture in boxes loses what the camera noted, and still opens', async () => {
  const taken = await sharp({ create: { width: 40, height: 20, channels: 3, background: 'teal' } })
    .withExif({ IFD0: { Copyright: 'Ann' }, IFD3: { GPSLatitude: '48/1 51/1 30/1', GPSLatitudeRef: 'N' } })
    .withXmp('<x:xmpmeta xmlns:x="adobe:ns:meta/"><city>Paris</city></x:xmpmeta>')
    .avif()
    .toBuffer();
  expect([taken.includes('Ann'), taken.includes('Paris')]).toEqual([true, true]);
  const sent = await cleaned(taken);
  expect([sent.length, sent.includes('Ann'), sent.includes('Paris')]).toEqual([taken.length, false, false]);
  expect(await sharp(sent).raw().toBuffer()).toEqual(await sharp(taken).raw().toBuffer());
});
