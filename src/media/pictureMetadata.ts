import { isBoxed, withoutBoxedNotes } from './boxedNotes';

/*
 * Cameras write into a picture where and when it was taken, and by whom. None of that leaves the device; only which
 * way up the picture is stays, since browsers turn it by that.
 */

const UPRIGHT = 1;
const ORIENTATION_TAG = 0x0112;

const latin = (bytes: Uint8Array) => String.fromCharCode(...bytes);
const ascii = (text: string) => Uint8Array.from(text, (char) => char.charCodeAt(0));
const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);

function join(parts: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const joined = new Uint8Array(parts.reduce((total, part) => total + part.length, 0));
  let at = 0;
  for (const part of parts) {
    joined.set(part, at);
    at += part.length;
  }
  return joined;
}

// Which way up: the one entry of the camera's notes that is kept

/** `notes` begin with the byte order, "II" or "MM". */
function orientationOf(notes: Uint8Array): number {
  if (notes.length < 8) return UPRIGHT;
  const view = viewOf(notes);
  const isLittle = notes[0] === 0x49;
  const start = view.getUint32(4, isLittle);
  if (start + 2 > notes.length) return UPRIGHT;
  const count = view.getUint16(start, isLittle);
  for (let entry = start + 2; entry + 12 <= notes.length && entry < start + 2 + count * 12; entry += 12) {
    if (view.getUint16(entry, isLittle) === ORIENTATION_TAG) return view.getUint16(entry + 8, isLittle);
  }
  return UPRIGHT;
}

/** Notes that hold nothing but the orientation. */
function notesOf(orientation: number): Uint8Array {
  const notes = new Uint8Array(26);
  const view = viewOf(notes);
  notes.set(ascii('MM'));
  view.setUint16(2, 42);
  view.setUint32(4, 8);
  view.setUint16(8, 1);
  view.setUint16(10, ORIENTATION_TAG);
  view.setUint16(12, 3);
  view.setUint32(14, 1);
  view.setUint16(18, orientation);
  return notes;
}

// JPEG: segments "FF xx length content", then the picture up to "FF D9"

const JPEG_NOTES = 'Exif\0\0';
const START_OF_SCAN = 0xda;
const END_OF_IMAGE = 0xd9;
/** colour profile and how the colours are stored; every other application segment tells about the picture */
const isDrawnWith = (marker: number, content: Uint8Array) =>
  marker === 0xe0 || marker === 0xee || (marker === 0xe2 && latin(content.subarray(0, 11)) === 'ICC_PROFILE');
const isNote = (marker: number, content: Uint8Array) =>
  marker === 0xfe || (marker >= 0xe0 && marker <= 0xef && !isDrawnWith(marker, content));

/** The next marker within the drawn data, where "FF 00" and the restart marks are none. */
function endOfScan(bytes: Uint8Array, from: number): number {
  for (let at = bytes.indexOf(0xff, from); at >= 0; at = bytes.indexOf(0xff, at + 1)) {
    const next = bytes[at + 1] ?? 0;
    if (next !== 0 && next !== 0xff && (next < 0xd0 || next > 0xd7)) return at;
  }
  return bytes.length;
}

function cleanJpeg(bytes: Uint8Array): Uint8Array[] {
  const kept: Uint8Array[] = [];
  let orientation = UPRIGHT;
  let at = 2;
  while (at + 4 <= bytes.length && bytes[at] === 0xff) {
    const marker = bytes[at + 1] ?? 0;
    if (marker === END_OF_IMAGE) break;
    if (marker === 0xff) {
      // padding before a marker
      at += 1;
      continue;
    }
    let end = at + 2 + viewOf(bytes).getUint16(at + 2);
    const content = bytes.subarray(at + 4, end);
    if (marker === START_OF_SCAN) end = endOfScan(bytes, end);
    if (!isNote(marker, content)) kept.push(bytes.subarray(at, end));
    else if (latin(content.subarray(0, 6)) === JPEG_NOTES) orientation = orientationOf(content.subarray(6));
    at = end;
  }
  // phones hang a short film or a second picture on the end, with notes of their own
  const end = bytes[at] === 0xff && bytes[at + 1] === END_OF_IMAGE ? bytes.subarray(at, at + 2) : bytes.subarray(at);
  const notes = join([ascii(JPEG_NOTES), notesOf(orientation)]);
  const turned = orientation === UPRIGHT ? [] : [Uint8Array.of(0xff, 0xe1, 0, notes.length + 2), notes];
  return [bytes.subarray(0, 2), ...turned, ...kept, end];
}

// PNG: chunks "length type content checksum" after eight bytes

const PNG_NOTES = ['eXIf', 'iTXt', 'tEXt', 'zTXt', 'tIME'];

function checksum(bytes: Uint8Array): number {
  let sum = 0xffffffff;
  for (const byte of bytes) {
    sum ^= byte;
    for (let bit = 0; bit < 8; bit += 1) sum = (sum >>> 1) ^ (sum & 1 ? 0xedb88320 : 0);
  }
  return ~sum >>> 0;
}

function pngChunk(type: string, content: Uint8Array): Uint8Array {
  const chunk = join([new Uint8Array(4), ascii(type), content, new Uint8Array(4)]);
  viewOf(chunk).setUint32(0, content.length);
  viewOf(chunk).setUint32(chunk.length - 4, checksum(chunk.subarray(4, -4)));
  return chunk;
}

function cleanPng(bytes: Uint8Array): Uint8Array[] {
  const kept = [bytes.subarray(0, 8)];
  for (let at = 8; at + 12 <= bytes.length; ) {
    const end = at + 12 + viewOf(bytes).getUint32(at);
    const type = latin(bytes.subarray(at + 4, at + 8));
    const orientation = type === 'eXIf' ? orientationOf(bytes.subarray(at + 8, end - 4)) : UPRIGHT;
    if (!PNG_NOTES.includes(type)) kept.push(bytes.subarray(at, end));
    else if (orientation !== UPRIGHT) kept.push(pngChunk('eXIf', notesOf(orientation)));
    if (type === 'IEND') break;
    at = end;
  }
  return kept;
}

// WebP: chunks "type length content" after twelve bytes, each of an even length

const XMP_FLAG = 0x04;
const EXIF_FLAG = 0x08;

function webpChunk(type: string, content: Uint8Array): Uint8Array {
  const chunk = join([ascii(type), new Uint8Array(4), content, new Uint8Array(content.length % 2)]);
  viewOf(chunk).setUint32(4, content.length, true);
  return chunk;
}

function cleanWebp(bytes: Uint8Array): Uint8Array[] {
  const kept: Uint8Array[] = [];
  let orientation = UPRIGHT;
  for (let at = 12; at + 8 <= bytes.length; ) {
    const size = viewOf(bytes).getUint32(at + 4, true);
    const type = latin(bytes.subarray(at, at + 4));
    const content = bytes.subarray(at + 8, at + 8 + size);
    if (type === 'EXIF') {
      const hasHead = latin(content.subarray(0, 6)) === JPEG_NOTES;
      orientation = orientationOf(hasHead ? content.subarray(6) : content);
    } else if (type !== 'XMP ') kept.push(bytes.slice(at, at + 8 + size + (size % 2)));
    at += 8 + size + (size % 2);
  }
  const isTurned = orientation !== UPRIGHT;
  if (isTurned) kept.push(webpChunk('EXIF', notesOf(orientation)));
  const [features] = kept;
  if (features && latin(features.subarray(0, 4)) === 'VP8X') {
    features[8] = ((features[8] ?? 0) & ~(XMP_FLAG | EXIF_FLAG)) | (isTurned ? EXIF_FLAG : 0);
  }
  const content = join(kept);
  const head = bytes.slice(0, 12);
  viewOf(head).setUint32(4, content.length + 4, true);
  return [head, content];
}

function cleanerFor(head: Uint8Array): ((bytes: Uint8Array) => Uint8Array[]) | undefined {
  const text = latin(head);
  if (text.startsWith('\xff\xd8\xff')) return cleanJpeg;
  if (text.startsWith('\x89PNG\r\n\x1a\n')) return cleanPng;
  return text.startsWith('RIFF') && text.slice(8, 12) === 'WEBP' ? cleanWebp : undefined;
}

/** The same picture or film without what the camera noted; any other file, and one without notes, is returned as it is. */
export async function withoutCameraNotes(file: File): Promise<File> {
  const head = new Uint8Array(await file.slice(0, 12).arrayBuffer());
  if (isBoxed(head)) return withoutBoxedNotes(file);
  const clean = cleanerFor(head);
  if (!clean) return file;
  const cleaned = join(clean(new Uint8Array(await file.arrayBuffer())));
  if (cleaned.length === file.size) return file;
  return new File([cleaned], file.name, { type: file.type, lastModified: file.lastModified });
}
