/*
 * Checks how formats are told from the first bytes, then the MIME type, then the name, and how
 * lists of extensions become permissions and accept texts. The heads of files are built by hand
 * from a few bytes each.
 */
import { expect, test } from 'vitest';
import { acceptFor, formatAllowed, sniffImageFormat, sniffVideoFormat, UPLOAD_ACCEPT } from './mediaFormats';

const bytes = (text: string) => Uint8Array.from(text, (char) => char.charCodeAt(0));
/** The first box of an MP4-like file; whatever follows it is no brand. */
const ftyp = (major: string, ...compatible: string[]) =>
  bytes(`\0\0\0${String.fromCharCode(16 + 4 * compatible.length)}ftyp${major}\0\0\0\0${compatible.join('')}avif`);
/**
 * Twelve bytes are enough for the brand check to look at them, but "ftyp" is not in its place.
 */
const NOTHING = bytes('what is this');

// A major AVIF brand wins first, then a HEIC brand anywhere, then any other AVIF one. The name
// "constructor" has no dot, so all of it is looked up, and it must not match an inherited
// property.
test.each([
  ['a PNG called .jpg', bytes('\x89PNG\r\n\x1a\n'), 'image/jpeg', 'a.jpg', 'png'],
  ['a JPEG without a name', bytes('\xff\xd8\xff\xe0'), '', '', 'jpeg'],
  ['a WebP', bytes('RIFF\0\0\0\0WEBPVP8 '), '', '', 'webp'],
  ['an iPhone photo', ftyp('heic', 'mif1'), '', 'IMG.jpg', 'heic'],
  ['HEIC that may be read as AVIF', ftyp('mif1', 'avif'), '', '', 'heic'],
  ['AVIF that may be read as HEIF', ftyp('avif', 'mif1'), '', '', 'avif'],
  ['a video', ftyp('isom', 'mp41'), '', '', undefined],
  ['unknown bytes with a type', NOTHING, 'IMAGE/HEIC', 'a.png', 'heic'],
  ['unknown bytes with a name', NOTHING, 'application/octet-stream', 'a.b.BMP', 'bmp'],
  ['unknown bytes', NOTHING, '', 'constructor', undefined],
])('%s as a picture', (_, head, type, name, expected) => {
  expect(sniffImageFormat(head, type, name)).toBe(expected);
});

// WebM and Matroska begin with the same four bytes; the text "webm" further on tells them apart. A
// HEIC brand makes the file a picture even behind the major brand "isom".
test.each([
  ['an MP4', ftyp('isom', 'mp41'), '', 'mp4'],
  ['a QuickTime film', ftyp('qt  '), 'video/mp4', 'mov'],
  ['a film of an old phone', ftyp('3gp5'), '', '3gp'],
  ['a WebM', bytes('\x1a\x45\xdf\xa3....B\x82\x84webm'), '', 'webm'],
  ['a Matroska film', bytes('\x1a\x45\xdf\xa3....B\x82\x88matroska'), '', 'mkv'],
  ['a photo that is called a video', ftyp('isom', 'heic'), 'video/mp4', undefined],
  ['unknown bytes with a type', NOTHING, 'video/3gpp2', '3gp'],
])('%s as a video', (_, head, type, expected) => {
  expect(sniffVideoFormat(head, type, '')).toBe(expected);
});

test('any extension of a format allows it', () => {
  expect([formatAllowed('jpeg', ['jpg']), formatAllowed('heic', ['.HEIF']), formatAllowed('mp4', ['m4v'])]).toEqual([
    true,
    true,
    true,
  ]);
  expect([formatAllowed('gif', ['jpg', 'png']), formatAllowed('3gp', ['mp4'])]).toEqual([false, false]);
});

test('file choosers hear of types and extensions', () => {
  // Both spellings of JPEG share one type, which is listed once. Rare types such as image/jpg are
  // left out, and pdf gets its extension alone.
  expect(acceptFor(['.JPG', 'jpeg', 'heic', 'mp4', 'pdf'])).toBe(
    'image/jpeg,.jpg,.jpeg,image/heic,image/heif,.heic,video/mp4,.mp4,.pdf',
  );
  expect(UPLOAD_ACCEPT).toMatch(/^\.jpg,\.jpeg,\.png,.*,\.tar$/);
});
