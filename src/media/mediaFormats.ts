import { fileExtension } from '@/format/fileNames';

export type ImageFormat = 'jpeg' | 'png' | 'webp' | 'gif' | 'bmp' | 'heic' | 'avif';
type VideoFormat = 'mp4' | 'mov' | '3gp' | 'webm' | 'mkv' | 'avi';

// What the app takes, as extensions

export const IMAGE_UPLOAD_EXTENSIONS = ['jpg', 'jpeg', 'png', 'gif', 'webp', 'bmp', 'heic', 'heif', 'avif'];
export const VIDEO_UPLOAD_EXTENSIONS = ['mp4', 'mov', 'm4v', '3gp', '3g2', 'webm', 'mkv', 'avi'];
const AUDIO_EXTENSIONS = ['m4a', 'aac', 'amr', 'mp3', 'wav', 'ogg', 'opus', 'caf', 'flac', 'wma'];
const DOCUMENT_EXTENSIONS =
  'pdf doc docx xls xlsx ppt pptx txt csv rtf md log odt ods odp epub zip rar 7z gz tgz bz2 xz tar'.split(' ');

/** The file storage refuses all others. */
export const UPLOAD_EXTENSIONS = [
  ...IMAGE_UPLOAD_EXTENSIONS,
  ...VIDEO_UPLOAD_EXTENSIONS,
  ...AUDIO_EXTENSIONS,
  ...DOCUMENT_EXTENSIONS,
];

/** What the file chooser of a chat offers. */
export const UPLOAD_ACCEPT = UPLOAD_EXTENSIONS.map((extension) => `.${extension}`).join(',');

/** The longer side of a picture that is sent or posted, unless it goes as the original; of a long one, the shorter side. */
export const IMAGE_EDGES = { maxEdge: 1920, maxEdgeAcross: 1080 } as const;

// Formats by MIME type and by extension

const IMAGE_MIME_FORMATS: Readonly<Record<string, ImageFormat>> = {
  'image/jpeg': 'jpeg',
  'image/jpg': 'jpeg',
  'image/pjpeg': 'jpeg',
  'image/png': 'png',
  'image/webp': 'webp',
  'image/gif': 'gif',
  'image/heic': 'heic',
  'image/heif': 'heic',
  'image/heic-sequence': 'heic',
  'image/heif-sequence': 'heic',
  'image/avif': 'avif',
  'image/bmp': 'bmp',
};
const VIDEO_MIME_FORMATS: Readonly<Record<string, VideoFormat>> = {
  'video/mp4': 'mp4',
  'video/quicktime': 'mov',
  'video/webm': 'webm',
  'video/3gpp': '3gp',
  'video/3gpp2': '3gp',
  'video/x-matroska': 'mkv',
  'video/x-msvideo': 'avi',
};
const IMAGE_EXTENSION_FORMATS: Readonly<Record<string, ImageFormat>> = {
  jpg: 'jpeg',
  jpeg: 'jpeg',
  png: 'png',
  webp: 'webp',
  gif: 'gif',
  heic: 'heic',
  heif: 'heic',
  avif: 'avif',
  bmp: 'bmp',
};
const VIDEO_EXTENSION_FORMATS: Readonly<Record<string, VideoFormat>> = {
  mp4: 'mp4',
  m4v: 'mp4',
  mov: 'mov',
  webm: 'webm',
  '3gp': '3gp',
  '3g2': '3gp',
  mkv: 'mkv',
  avi: 'avi',
};
/** Known types that no file chooser needs to hear of. */
const UNUSUAL_MIME_TYPES = ['image/jpg', 'image/pjpeg', 'image/heic-sequence', 'image/heif-sequence'];

const lookUp = <T>(table: Readonly<Record<string, T>>, key: string): T | undefined =>
  Object.hasOwn(table, key) ? table[key] : undefined;

const lastExtension = (name: string) => name.slice(name.lastIndexOf('.') + 1).toLowerCase();
const bareExtension = (entry: string) => entry.replace(/^\./, '').toLowerCase();

const mimeTypesOf = (table: Readonly<Record<string, string>>, format: string | undefined) =>
  Object.keys(table).filter((type) => table[type] === format && !UNUSUAL_MIME_TYPES.includes(type));

/** The accept text of a file input; iOS and Android judge by MIME type, desktops by extension. */
export function acceptFor(extensions: readonly string[]): string {
  const entries = extensions.map(bareExtension).flatMap((extension) => {
    const image = lookUp(IMAGE_EXTENSION_FORMATS, extension);
    const video = lookUp(VIDEO_EXTENSION_FORMATS, extension);
    return [...mimeTypesOf(IMAGE_MIME_FORMATS, image), ...mimeTypesOf(VIDEO_MIME_FORMATS, video), `.${extension}`];
  });
  return [...new Set(entries)].join(',');
}

/** Any extension of a format allows it: "jpg" stands for "jpeg" too. */
export const formatAllowed = (format: ImageFormat | VideoFormat, extensions: readonly string[]): boolean =>
  extensions
    .map(bareExtension)
    .some(
      (extension) =>
        lookUp(IMAGE_EXTENSION_FORMATS, extension) === format || lookUp(VIDEO_EXTENSION_FORMATS, extension) === format,
    );

// Formats by content

const SNIFF_BYTES = 64;

export const readHead = async (file: Blob, count = SNIFF_BYTES): Promise<Uint8Array> =>
  new Uint8Array(await file.slice(0, count).arrayBuffer());

const textAt = (head: Uint8Array, start: number, length: number) =>
  String.fromCharCode(...head.subarray(start, start + length));
const startsWith = (head: Uint8Array, ...bytes: number[]) => bytes.every((byte, index) => head[index] === byte);

/** The brands of an MP4-like file, the major one first; empty for any other file. */
function brandsOf(head: Uint8Array): string[] {
  if (head.length < 12 || textAt(head, 4, 4) !== 'ftyp') return [];
  const boxSize = new DataView(head.buffer, head.byteOffset).getUint32(0);
  const end = Math.min(head.length, Math.max(boxSize, 16));
  const brands = [textAt(head, 8, 4)];
  for (let at = 16; at + 4 <= end; at += 4) brands.push(textAt(head, at, 4));
  return brands;
}

const AVIF_BRANDS = ['avif', 'avis'];
const HEIC_BRANDS = ['heic', 'heix', 'hevc', 'hevx', 'heim', 'heis', 'hevm', 'hevs', 'mif1', 'msf1'];
const isAvifBrand = (brand: string) => AVIF_BRANDS.includes(brand);
const isHeicBrand = (brand: string) => HEIC_BRANDS.includes(brand);

export function imageFormatOfBytes(head: Uint8Array): ImageFormat | undefined {
  if (startsWith(head, 0xff, 0xd8, 0xff)) return 'jpeg';
  if (head.length >= 8 && startsWith(head, 0x89, 0x50, 0x4e, 0x47)) return 'png';
  if (textAt(head, 0, 4) === 'RIFF' && textAt(head, 8, 4) === 'WEBP') return 'webp';
  if (/^GIF8[79]a$/.test(textAt(head, 0, 6))) return 'gif';
  if (textAt(head, 0, 2) === 'BM') return 'bmp';
  const brands = brandsOf(head);
  if (brands[0] && isAvifBrand(brands[0])) return 'avif';
  if (brands.some(isHeicBrand)) return 'heic';
  return brands.some(isAvifBrand) ? 'avif' : undefined;
}

function videoFormatOfBytes(head: Uint8Array): VideoFormat | undefined {
  const [major] = brandsOf(head);
  if (major !== undefined) {
    if (major === 'qt  ') return 'mov';
    return /^3g[p2]/.test(major) ? '3gp' : 'mp4';
  }
  if (startsWith(head, 0x1a, 0x45, 0xdf, 0xa3)) return textAt(head, 0, SNIFF_BYTES).includes('webm') ? 'webm' : 'mkv';
  return textAt(head, 0, 4) === 'RIFF' && textAt(head, 8, 4) === 'AVI ' ? 'avi' : undefined;
}

/** What a file is: its first bytes say more than its type, and its type more than its name. */
export const sniffImageFormat = (head: Uint8Array, mimeType: string, fileName: string): ImageFormat | undefined =>
  imageFormatOfBytes(head) ??
  lookUp(IMAGE_MIME_FORMATS, mimeType.toLowerCase()) ??
  lookUp(IMAGE_EXTENSION_FORMATS, lastExtension(fileName));

/** A picture is no video, whatever it is called. */
export function sniffVideoFormat(head: Uint8Array, mimeType: string, fileName: string): VideoFormat | undefined {
  if (imageFormatOfBytes(head)) return undefined;
  return (
    videoFormatOfBytes(head) ??
    lookUp(VIDEO_MIME_FORMATS, mimeType.toLowerCase()) ??
    lookUp(VIDEO_EXTENSION_FORMATS, lastExtension(fileName))
  );
}

/** Drawn anew, it would stand still. */
export async function isAnimatedWebp(file: Blob): Promise<boolean> {
  const head = await readHead(file);
  return textAt(head, 12, 4) === 'VP8X' && ((head[20] ?? 0) & 0x02) !== 0;
}

/** Cloud albums hand over pictures and films without an ending, or with a rare one: they get that of their content. */
export async function withUsualEnding(file: File): Promise<File> {
  if (file.size === 0 || UPLOAD_EXTENSIONS.includes(fileExtension(file.name))) return file;
  const head = await readHead(file).catch(() => new Uint8Array());
  const format = imageFormatOfBytes(head) ?? videoFormatOfBytes(head);
  if (!format) return file;
  const name = `${file.name.replace(/\.jfif$/i, '') || 'file'}.${format === 'jpeg' ? 'jpg' : format}`;
  return new File([file], name, { type: file.type, lastModified: file.lastModified });
}
