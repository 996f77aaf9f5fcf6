import { existsSync } from 'node:fs';
import { mkdir, rename, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { Platform } from '@platform/server/platform';
import sharp from 'sharp';
import { findObject, objectFile, type StoredObject } from './objectStore';
import { DRAWN_PIXELS_MAX, LISTED_MOVING_PIXELS_MAX, MOVING_PIXELS_MAX, PIXELS_MAX } from './pictureSize';
import { inPictureTurn } from './pictureTurns';
import { newUploadPath } from './receiveFile';

/** Sizes that the app asks for; others would only fill the cache. */
const BOXES = [64, 96, 128, 192, 256, 384, 512, 768, 1024];
/** In place of one of them: as large as a phone can draw. */
const DRAWN_WHOLE = 0;
const SCALABLE: Record<string, 'jpeg' | 'png' | 'webp' | 'avif'> = {
  'image/jpeg': 'jpeg',
  'image/png': 'png',
  'image/webp': 'webp',
  'image/avif': 'avif',
};

export interface Box {
  size: number;
  asJpeg: boolean;
}

export function wantedBox(query: Record<string, string | undefined>): Box | null {
  const size = Number(query.width ?? query.height);
  const isWanted = query.type === 'image' && BOXES.includes(size);
  return isWanted ? { size, asJpeg: query.format === 'jpeg' } : null;
}

const scaledFile = ({ dataDir }: Pick<Platform, 'dataDir'>, key: string, size: number, format: string) =>
  join(dataDir, 'scaled', `${key}.${size}.${format}`);

/** The picture of which a file in the folder of copies is one; '' for any other file. */
export const scaledKey = (name: string): string => /^(.+)\.\d+\.(?:jpeg|png|webp|avif)$/.exec(name)?.[1] ?? '';

/** Where copies of a picture may lie. */
export const scaledFiles = (platform: Pick<Platform, 'dataDir'>, key: string): string[] =>
  [DRAWN_WHOLE, ...BOXES].flatMap((size) =>
    Object.values(SCALABLE).map((format) => scaledFile(platform, key, size, format)),
  );

const underWay = new Map<string, Promise<void>>();

/** The longest edge of what is drawn whole. */
async function wholeEdge(file: string): Promise<number> {
  const { width, height } = await sharp(file, { limitInputPixels: PIXELS_MAX }).metadata();
  return Math.floor(Math.max(width, height) * Math.sqrt(DRAWN_PIXELS_MAX / (width * height)));
}

async function scale(
  platform: Platform,
  key: string,
  target: string,
  size: number,
  format: 'jpeg' | 'png' | 'webp' | 'avif',
) {
  const draft = await newUploadPath(platform);
  const original = objectFile(platform, key);
  try {
    const edge = size === DRAWN_WHOLE ? await wholeEdge(original) : size;
    await sharp(original, { limitInputPixels: PIXELS_MAX })
      .autoOrient()
      .resize(edge, edge, { fit: 'inside', withoutEnlargement: true })
      .flatten(format === 'jpeg' ? { background: 'white' } : false)
      .toFormat(format)
      .toFile(draft);
    await mkdir(dirname(target), { recursive: true });
    await rename(draft, target);
    if (!findObject(platform.db, key)) await rm(target, { force: true });
  } finally {
    await rm(draft, { force: true });
  }
}

/** It is not sent to be drawn as it is stored. */
export const isHuge = ({ pixels, mime }: StoredObject) =>
  pixels > (mime === 'image/gif' ? MOVING_PIXELS_MAX : DRAWN_PIXELS_MAX);

interface Drawn {
  file: string;
  mime: string;
}

/**
 * What an app draws of an object: the picture scaled down to fit the box, upright and without its metadata, or as it is
 * stored. null for what is no picture, whatever stands in the file, and for what no phone could draw.
 */
export async function drawnPicture(platform: Platform, object: StoredObject, box: Box | null): Promise<Drawn | null> {
  if (!object.mime.startsWith('image/')) return null;
  const stored = { file: objectFile(platform, object.key), mime: object.mime };
  const isStill = isHuge(object) || (box && object.mime === 'image/gif' && object.pixels > LISTED_MOVING_PIXELS_MAX);
  const ownFormat = SCALABLE[object.mime] ?? (isStill ? 'png' : undefined);
  if (!ownFormat || object.key.startsWith('sticker/') || !(box || isHuge(object))) return stored;
  const { size, asJpeg } = box ?? { size: DRAWN_WHOLE, asJpeg: false };
  const format = asJpeg ? 'jpeg' : ownFormat;
  const file = scaledFile(platform, object.key, size, format);
  if (!existsSync(file)) {
    const work =
      underWay.get(file) ?? inPictureTurn(object.ownerID, () => scale(platform, object.key, file, size, format));
    underWay.set(file, work);
    try {
      await work;
    } catch {
      // damaged: the app shows what it can of the original
      return isHuge(object) ? null : stored;
    } finally {
      underWay.delete(file);
    }
  }
  return { file, mime: `image/${format}` };
}
