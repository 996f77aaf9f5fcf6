/*
 * Films, and the HEIC and AVIF pictures of phones, consist of boxes "size type content" whose tables point to places in
 * the file. So nothing may move: what the camera wrote about the place is overwritten where it stands.
 */

const BOXES_MAX = 1000;
/** Where a recording says in which place it was made; titles and the like stay. */
const PLACES = ['©xyz', 'loci'];
const PLACE_KEY = 'com.apple.quicktime.location';

const latin = (bytes: Uint8Array) => new TextDecoder('latin1').decode(bytes);
const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);

interface Box {
  type: string;
  /** positions of the box, of its content, and of what follows it */
  at: number;
  from: number;
  to: number;
}

/** `head` is what stands at this position; nothing when that is no box. */
function boxAt(at: number, limit: number, head: Uint8Array): Box | undefined {
  if (head.length < 8) return undefined;
  const view = viewOf(head);
  const isLong = view.getUint32(0) === 1 && head.length >= 16;
  const size = isLong ? Number(view.getBigUint64(8)) : view.getUint32(0) || limit - at;
  const from = at + (isLong ? 16 : 8);
  const to = at + size;
  return from <= to && to <= limit ? { type: latin(head.subarray(4, 8)), at, from, to } : undefined;
}

function boxesIn(bytes: Uint8Array, from = 0, to = bytes.length): Box[] {
  const boxes: Box[] = [];
  for (let at = from; boxes.length < BOXES_MAX; ) {
    const box = boxAt(at, to, bytes.subarray(at, Math.min(at + 16, to)));
    if (!box) break;
    boxes.push(box);
    at = box.to;
  }
  return boxes;
}

async function boxesOf(file: File): Promise<Box[]> {
  const boxes: Box[] = [];
  for (let at = 0; boxes.length < BOXES_MAX; ) {
    const box = boxAt(at, file.size, new Uint8Array(await file.slice(at, at + 16).arrayBuffer()));
    if (!box) break;
    boxes.push(box);
    at = box.to;
  }
  return boxes;
}

// Films

/** Turns what names the place into free space; false when nothing does. */
function hidePlaces(film: Uint8Array, boxes: Box[]): boolean {
  let isHidden = false;
  for (const { type, at, from, to } of boxes) {
    const isPlace = PLACES.includes(type) || (type === 'meta' && latin(film.subarray(from, to)).includes(PLACE_KEY));
    if (isPlace) {
      film.set([0x66, 0x72, 0x65, 0x65], at + 4); // "free"
      film.fill(0, from, to);
      isHidden = true;
    } else if (type === 'trak' || type === 'udta') {
      isHidden = hidePlaces(film, boxesIn(film, from, to)) || isHidden;
    }
  }
  return isHidden;
}

// Pictures: "iinf" lists what belongs to one, "iloc" says where it lies

interface Patch {
  at: number;
  bytes: Uint8Array<ArrayBuffer>;
}

/** Notes without an entry: readers refuse a picture whose notes are none. */
const NO_NOTES = [0, 0, 0, 0, 0x4d, 0x4d, 0, 42, 0, 0, 0, 8];

/** Takes the place of what the camera, or the program that the picture went through, has noted. */
function emptyNotes(isExif: boolean, length: number): Uint8Array<ArrayBuffer> {
  const notes = new Uint8Array(length);
  if (isExif) notes.set(NO_NOTES.slice(0, length));
  else notes.fill(0x20);
  return notes;
}

function patchesForNotes(meta: Uint8Array, fileSize: number): Patch[] {
  const boxes = boxesIn(meta, 4);
  const [info, places] = ['iinf', 'iloc'].map((name) => boxes.find(({ type }) => type === name));
  if (!info || !places) return [];
  const view = viewOf(meta);
  const isExifOf = new Map<number, boolean>();
  for (const { from, to } of boxesIn(meta, info.from + (meta[info.from] === 0 ? 6 : 8), info.to)) {
    const idSize = meta[from] === 3 ? 4 : 2;
    const id = idSize === 4 ? view.getUint32(from + 4) : view.getUint16(from + 4);
    const text = latin(meta.subarray(from + 6 + idSize, to));
    if (text.startsWith('Exif')) isExifOf.set(id, true);
    else if (text.includes('application/rdf+xml')) isExifOf.set(id, false);
  }
  return extentsIn(meta.subarray(places.from, places.to)).flatMap(({ id, at, length }) => {
    const isExif = isExifOf.get(id);
    return isExif === undefined || at + length > fileSize ? [] : [{ at, bytes: emptyNotes(isExif, length) }];
  });
}

/** The parts of the file in which the items lie. */
function extentsIn(places: Uint8Array): { id: number; at: number; length: number }[] {
  const view = viewOf(places);
  let at = 4;
  const read = (size: number) => {
    let value = 0;
    for (const end = at + size; at < end; at += 1) value = value * 256 + view.getUint8(at);
    return value;
  };
  const version = places[0] ?? 0;
  const sizes = read(2);
  const [offsetSize, lengthSize, baseSize] = [sizes >> 12, (sizes >> 8) & 15, (sizes >> 4) & 15];
  const indexSize = version === 0 ? 0 : sizes & 15;
  const extents = [];
  for (let left = read(version < 2 ? 2 : 4); left > 0; left -= 1) {
    const id = read(version < 2 ? 2 : 4);
    const isInFile = version === 0 || (read(2) & 15) === 0;
    read(2);
    const base = read(baseSize);
    for (let parts = read(2); parts > 0; parts -= 1) {
      read(indexSize);
      const extent = { id, at: base + read(offsetSize), length: read(lengthSize) };
      if (isInFile) extents.push(extent);
    }
  }
  return extents;
}

// Both

async function patchesFor(file: File): Promise<Patch[]> {
  const patches: Patch[] = [];
  for (const { type, from, to } of await boxesOf(file)) {
    if (type !== 'moov' && type !== 'meta') continue;
    const bytes = new Uint8Array(await file.slice(from, to).arrayBuffer());
    if (type === 'meta') patches.push(...patchesForNotes(bytes, file.size));
    else if (hidePlaces(bytes, boxesIn(bytes))) patches.push({ at: from, bytes });
  }
  return patches.sort((a, b) => a.at - b.at);
}

export const isBoxed = (head: Uint8Array): boolean => latin(head.subarray(4, 8)) === 'ftyp';

/** The same film or picture, of the same size, without the place; itself when it names none. */
export async function withoutBoxedNotes(file: File): Promise<File> {
  // A damaged file goes as it is.
  const patches = await patchesFor(file).catch(() => []);
  const parts: BlobPart[] = [];
  let at = 0;
  for (const patch of patches) {
    parts.push(file.slice(at, patch.at), patch.bytes);
    at = patch.at + patch.bytes.length;
  }
  if (parts.length === 0) return file;
  parts.push(file.slice(at));
  const cleaned = new File(parts, file.name, { type: file.type, lastModified: file.lastModified });
  // tables that contradict each other: better whole than damaged
  return cleaned.size === file.size ? cleaned : file;
}
