const DANGEROUS_EXTENSIONS = new Set(
  `ade adp apk bat cab chm cmd com cpl diagcab dll dmg exe hta inf ins isp jar js jse lib lnk mde mht msc msi msp mst
  nsh pif ps1 psc1 psm1 psrc reg scr sct settingcontent-ms shb sys vb vbe vbs vxd wsc wsf wsh pkg sh appx appxbundle
  msix msixbundle appinstaller appref-ms gadget jnlp ps1xml ps2 ps2xml psd1 url website xbap xll py pyw pyc pyz iso img
  vhd vhdx app command terminal tool workflow action scpt mpkg run bin deb rpm appimage desktop flatpakref snap ksh csh
  bash zsh xapk apks apkm aab`.split(/\s+/),
);

/** UTF-8 bytes of a whole name, and characters after its dot */
const FILE_NAME_MAX_BYTES = 200;
const FILE_EXTENSION_MAX = 16;

// biome-ignore lint/suspicious/noControlCharactersInRegex: control characters are what it removes
const REMOVED_CHARS = /[\u0000-\u001f\u007f-\u009f\u061c\u200b-\u200f\u202a-\u202e\u2060-\u2069\ufeff]/g;
const REPLACED_CHARS = /[\\/:*?"<>|;]/g;
const RESERVED_DEVICE_NAME = /^(con|prn|aux|nul|com\d|lpt\d)$/i;

/** Lower case, without the dot; "" when there is none. */
export function fileExtension(nameOrPath: string): string {
  const name =
    nameOrPath
      .replace(/[\s.]+$/, '')
      .split(/[/\\]/)
      .at(-1) ?? '';
  const dot = name.lastIndexOf('.');
  return dot > 0 ? name.slice(dot + 1).toLowerCase() : '';
}

/** A file that runs as a program or changes the system when it is opened. */
export const isDangerousFileName = (name: string) => DANGEROUS_EXTENSIONS.has(fileExtension(name));

const stripEnds = (text: string) => text.replace(/^[\s.]+|[\s.]+$/g, '');
const byteLength = (text: string) => new TextEncoder().encode(text).length;

/** The extension keeps its dot. */
function splitExtension(name: string): { base: string; extension: string } {
  const dot = name.lastIndexOf('.');
  const extension = name.slice(dot);
  const isExtension = dot > 0 && extension.length - 1 <= FILE_EXTENSION_MAX && !extension.includes(' ');
  return isExtension ? { base: name.slice(0, dot), extension } : { base: name, extension: '' };
}

function fitBase(base: string, extension: string): string {
  if (byteLength(base + extension) <= FILE_NAME_MAX_BYTES) return base;
  const chars = Array.from(base);
  let room = FILE_NAME_MAX_BYTES - byteLength(extension);
  const kept = chars.findIndex((char) => {
    room -= byteLength(char);
    return room < 0;
  });
  return chars
    .slice(0, kept)
    .join('')
    .replace(/[\s.]+$/, '');
}

/** A name that can be saved anywhere, made from what a peer has sent. */
export function safeFileName(name: string | null | undefined, fallback = 'file'): string {
  // a peer may have written anything into a message
  const text = typeof name === 'string' ? name : '';
  const cleaned = stripEnds(text.replace(REMOVED_CHARS, '').replace(REPLACED_CHARS, '_'));
  if (!cleaned) return fallback;
  const { base, extension } = splitExtension(cleaned);
  const isReserved = RESERVED_DEVICE_NAME.test(base.split('.')[0] ?? '');
  const fitted = fitBase(isReserved ? `_${base}` : base, extension);
  return fitted ? fitted + extension : fallback;
}

const decoded = (text: string) => {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
};

/** The last part of an object-storage path; undefined for any other URL. */
function storedNameOf(url: string): string | undefined {
  try {
    const { pathname } = new URL(url, 'http://any.host');
    return pathname.startsWith('/object/') ? decoded(pathname.split('/').at(-1) ?? '') : undefined;
  } catch {
    return undefined;
  }
}

/** As `safeFileName`, but what is stored decides the extension: a picture named "a.exe" is saved as "a.jpg". */
export function safeDownloadName(url: string, name: string | null | undefined, fallback = 'file'): string {
  const safe = safeFileName(name, '');
  if (!safe) return fallback;
  const stored = storedNameOf(url);
  if (stored === undefined) return safe;
  const { base, extension } = splitExtension(safe);
  const storedExtension = splitExtension(stored).extension;
  if (storedExtension.toLowerCase() === extension.toLowerCase()) return safe;
  const cleaned = storedExtension && safeFileName(`x${storedExtension}`, '').slice(1);
  return (fitBase(base, cleaned) || 'file') + cleaned;
}
