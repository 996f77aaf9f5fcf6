type Content =
  | 'jpeg'
  | 'png'
  | 'gif'
  | 'webp'
  | 'bmp'
  | 'heif'
  | 'avif'
  | 'mp4'
  | 'matroska'
  | 'riff'
  | 'ogg'
  | 'mp3'
  | 'adts'
  | 'amr'
  | 'caf'
  | 'flac'
  | 'asf'
  | 'pdf'
  | 'ole'
  | 'zip'
  | 'rtf'
  | 'rar'
  | '7z'
  | 'gzip'
  | 'bzip2'
  | 'xz'
  | 'tar'
  | 'text'
  | 'unknown';

const SIGNATURES: [offset: number, bytes: string, content: Content][] = [
  [0, '\xff\xd8\xff', 'jpeg'],
  [0, '\x89PNG\r\n\x1a\n', 'png'],
  [0, 'GIF8', 'gif'],
  [8, 'WEBP', 'webp'],
  [0, 'BM', 'bmp'],
  [0, 'RIFF', 'riff'],
  [0, '\x1a\x45\xdf\xa3', 'matroska'],
  [0, 'OggS', 'ogg'],
  [0, 'ID3', 'mp3'],
  [0, '#!AMR', 'amr'],
  [0, 'caff', 'caf'],
  [0, 'fLaC', 'flac'],
  [0, '\x30\x26\xb2\x75', 'asf'],
  [0, '%PDF', 'pdf'],
  [0, '\xd0\xcf\x11\xe0', 'ole'],
  [0, 'PK\x03\x04', 'zip'],
  [0, 'PK\x05\x06', 'zip'],
  [0, '{\\rtf', 'rtf'],
  [0, 'Rar!', 'rar'],
  [0, '7z\xbc\xaf', '7z'],
  [0, '\x1f\x8b', 'gzip'],
  [0, 'BZh', 'bzip2'],
  [0, '\xfd7zXZ', 'xz'],
  [257, 'ustar', 'tar'],
];

/** What a file is by its first bytes, whatever its name says. */
function contentOf(head: Buffer): Content {
  const text = head.toString('latin1');
  if (text.startsWith('ftyp', 4)) {
    const brand = text.slice(8, 12);
    if (/^avi[fs]/.test(brand)) return 'avif';
    return /^(hei|hev|mif1|msf1)/.test(brand) ? 'heif' : 'mp4';
  }
  const found = SIGNATURES.find(([offset, bytes]) => text.startsWith(bytes, offset));
  if (found) return found[2];
  const [first = 0, second = 0] = head;
  // frames without a header: layer bits 00 are AAC, others MPEG audio
  if (first === 0xff && (second & 0xe0) === 0xe0) return (second & 0x06) === 0 ? 'adts' : 'mp3';
  return head.includes(0) ? 'unknown' : 'text';
}

const PICTURES: Partial<Record<Content, [extension: string, mime: string]>> = {
  jpeg: ['jpg', 'image/jpeg'],
  png: ['png', 'image/png'],
  gif: ['gif', 'image/gif'],
  webp: ['webp', 'image/webp'],
  bmp: ['bmp', 'image/bmp'],
  heif: ['heic', 'image/heic'],
  avif: ['avif', 'image/avif'],
};
const PICTURE_EXTENSIONS = new Set(['jpg', 'jpeg', 'png', 'gif', 'webp', 'bmp', 'heic', 'heif', 'avif']);

const OFFICE = 'application/vnd.openxmlformats-officedocument';
const OPEN = 'application/vnd.oasis.opendocument';

/** Every other type that may be sent: its media type and what its content can look like. */
const FILES: Record<string, [mime: string, ...contents: Content[]]> = {
  mp4: ['video/mp4', 'mp4'],
  mov: ['video/quicktime', 'mp4'],
  m4v: ['video/mp4', 'mp4'],
  '3gp': ['video/3gpp', 'mp4'],
  '3g2': ['video/3gpp2', 'mp4'],
  webm: ['video/webm', 'matroska'],
  mkv: ['video/x-matroska', 'matroska'],
  avi: ['video/x-msvideo', 'riff'],
  m4a: ['audio/mp4', 'mp4'],
  aac: ['audio/aac', 'adts', 'mp4'],
  amr: ['audio/amr', 'amr'],
  mp3: ['audio/mpeg', 'mp3'],
  wav: ['audio/wav', 'riff'],
  ogg: ['audio/ogg', 'ogg'],
  opus: ['audio/ogg', 'ogg'],
  caf: ['audio/x-caf', 'caf'],
  flac: ['audio/flac', 'flac'],
  wma: ['audio/x-ms-wma', 'asf'],
  pdf: ['application/pdf', 'pdf'],
  doc: ['application/msword', 'ole', 'rtf'],
  xls: ['application/vnd.ms-excel', 'ole'],
  ppt: ['application/vnd.ms-powerpoint', 'ole'],
  docx: [`${OFFICE}.wordprocessingml.document`, 'zip'],
  xlsx: [`${OFFICE}.spreadsheetml.sheet`, 'zip'],
  pptx: [`${OFFICE}.presentationml.presentation`, 'zip'],
  odt: [`${OPEN}.text`, 'zip'],
  ods: [`${OPEN}.spreadsheet`, 'zip'],
  odp: [`${OPEN}.presentation`, 'zip'],
  epub: ['application/epub+zip', 'zip'],
  rtf: ['application/rtf', 'rtf'],
  txt: ['text/plain; charset=utf-8', 'text'],
  csv: ['text/csv; charset=utf-8', 'text'],
  md: ['text/markdown; charset=utf-8', 'text'],
  log: ['text/plain; charset=utf-8', 'text'],
  zip: ['application/zip', 'zip'],
  rar: ['application/vnd.rar', 'rar'],
  '7z': ['application/x-7z-compressed', '7z'],
  gz: ['application/gzip', 'gzip'],
  tgz: ['application/gzip', 'gzip'],
  bz2: ['application/x-bzip2', 'bzip2'],
  xz: ['application/x-xz', 'xz'],
  tar: ['application/x-tar', 'tar'],
};

interface FileType {
  extension: string;
  mime: string;
  isPicture: boolean;
}

/** null: not a type that may be sent, or not what its name says. A picture may bear the name of another picture type. */
export function fileTypeOf(name: string, head: Buffer): FileType | null {
  const extension = /\.([a-z0-9]{1,5})$/i.exec(name)?.[1]?.toLowerCase() ?? '';
  const content = contentOf(head);
  if (PICTURE_EXTENSIONS.has(extension)) {
    const picture = PICTURES[content];
    return picture ? { extension: picture[0], mime: picture[1], isPicture: true } : null;
  }
  const [mime, ...contents] = FILES[extension] ?? [''];
  return contents.includes(content) ? { extension, mime, isPicture: false } : null;
}
