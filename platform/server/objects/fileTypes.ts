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
  // some programs put a few bytes before it
  return text.includes('%PDF-') ? 'pdf' : 'unknown';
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

const OFFICE = 'application/vnd.openxmlformats-officedocument';
const OPEN = 'application/vnd.oasis.opendocument';

/** What browsers open in place: the media type, and what the content can look like. */
const MEDIA: Record<string, [mime: string, ...contents: Content[]]> = {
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
};

/**
 * What is only ever downloaded. Its content may be anything: office programs encrypt it, call web pages ".xls" and write
 * texts in many ways.
 */
const DOCUMENTS: Record<string, string> = {
  doc: 'application/msword',
  xls: 'application/vnd.ms-excel',
  ppt: 'application/vnd.ms-powerpoint',
  docx: `${OFFICE}.wordprocessingml.document`,
  xlsx: `${OFFICE}.spreadsheetml.sheet`,
  pptx: `${OFFICE}.presentationml.presentation`,
  odt: `${OPEN}.text`,
  ods: `${OPEN}.spreadsheet`,
  odp: `${OPEN}.presentation`,
  epub: 'application/epub+zip',
  rtf: 'application/rtf',
  txt: 'text/plain; charset=utf-8',
  csv: 'text/csv; charset=utf-8',
  md: 'text/markdown; charset=utf-8',
  log: 'text/plain; charset=utf-8',
  zip: 'application/zip',
  rar: 'application/vnd.rar',
  '7z': 'application/x-7z-compressed',
  gz: 'application/gzip',
  tgz: 'application/gzip',
  bz2: 'application/x-bzip2',
  xz: 'application/x-xz',
  tar: 'application/x-tar',
};

interface FileType {
  extension: string;
  mime: string;
  isPicture: boolean;
}

/** null: not a type that may be sent, or not what its name says. A picture may have any name, as cloud albums give none. */
export function fileTypeOf(name: string, head: Buffer): FileType | null {
  const extension = /\.([a-z0-9]{1,5})$/i.exec(name)?.[1]?.toLowerCase() ?? '';
  if (Object.hasOwn(DOCUMENTS, extension)) return { extension, mime: DOCUMENTS[extension] ?? '', isPicture: false };
  const content = contentOf(head);
  const picture = PICTURES[content];
  if (picture) return { extension: picture[0], mime: picture[1], isPicture: true };
  const [mime, ...contents] = (Object.hasOwn(MEDIA, extension) && MEDIA[extension]) || [''];
  return contents.includes(content) ? { extension, mime, isPicture: false } : null;
}
