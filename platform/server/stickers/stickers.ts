import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { newID } from '@platform/server/account/secrets';
import type { Db } from '@platform/server/database';
import { storeBytes } from '@platform/server/objects/objectStore';
import { inPictureTurn } from '@platform/server/objects/pictureTurns';
import type { Platform } from '@platform/server/platform';
import { OFFICIAL_ACCOUNT_ID } from '@/format/names';
import { DRAWN_PACKS, DRAWN_PX, paintSticker } from './drawings';
import { drawSticker } from './stickerPicture';

export const stickerTables = `
  create table if not exists stickers (
    stickerID text primary key,
    /** '' for what people have added themselves */
    packID text not null,
    objectKey text not null unique,
    thumbKey text not null,
    width integer not null,
    height integer not null,
    animated integer not null,
    /** of the picture that the sticker was made of */
    sha256 text not null unique
  ) strict;
  create table if not exists stickerPacks (
    packID text primary key, name text not null, position integer not null, publishedAt integer not null
  ) strict;
`;

export interface StickerRow {
  stickerID: string;
  objectKey: string;
  thumbKey: string;
  width: number;
  height: number;
  animated: number;
}

export const stickerItem = ({ stickerID, objectKey, thumbKey, width, height, animated }: StickerRow) => ({
  id: stickerID,
  url: `/object/${objectKey}`,
  ...(thumbKey ? { thumbUrl: `/object/${thumbKey}` } : {}),
  width,
  height,
  animated: animated === 1,
});

const DRAWN_SIZE = { width: DRAWN_PX, height: DRAWN_PX, animated: 0 };

const sha256Of = (bytes: Buffer) => createHash('sha256').update(bytes).digest('hex');

function addSticker(db: Db, sticker: StickerRow & { packID: string; sha256: string }) {
  db.run(
    `insert into stickers (stickerID, packID, objectKey, thumbKey, width, height, animated, sha256)
     values (?, ?, ?, ?, ?, ?, ?, ?) on conflict do nothing`,
    sticker.stickerID,
    sticker.packID,
    sticker.objectKey,
    sticker.thumbKey,
    sticker.width,
    sticker.height,
    sticker.animated,
    sticker.sha256,
  );
}

/** The sticker of a picture; everybody who adds the same one shares it. */
export async function stickerOf(
  platform: Platform,
  ownerID: string,
  file: string,
  objectKey = '',
): Promise<StickerRow> {
  const { db } = platform;
  const sha256 = sha256Of(await readFile(file));
  const find = () =>
    db.get<StickerRow>('select * from stickers where objectKey = ? or sha256 = ? limit 1', objectKey, sha256);
  const known = find();
  if (known) return known;
  const { picture, thumb, width, height, animated } = await inPictureTurn(ownerID, () => drawSticker(file));
  const store = (bytes: Buffer) => storeBytes(platform, bytes, { ownerID, name: 'sticker.webp', place: 'sticker' });
  const sticker = {
    stickerID: newID(),
    packID: '',
    objectKey: (await store(picture)).key,
    thumbKey: thumb ? (await store(thumb)).key : '',
    width,
    height,
    animated: Number(animated),
    sha256,
  };
  addSticker(db, sticker);
  // somebody may have added the same one meanwhile
  return find() ?? sticker;
}

// Packs

/** Draws the packs of a platform that has none yet. */
export async function ensurePacks(platform: Platform): Promise<void> {
  const { db } = platform;
  const hasPacks = () => db.get('select 1 from stickerPacks limit 1') !== undefined;
  if (hasPacks()) return;
  const drawn = await Promise.all(
    DRAWN_PACKS.flatMap(({ packID, drawings }) =>
      Object.entries(drawings).map(async ([name, drawing]) => {
        const picture = await paintSticker(drawing);
        const upload = { ownerID: OFFICIAL_ACCOUNT_ID, name: 'sticker.webp', place: 'sticker' } as const;
        const { key: objectKey } = await storeBytes(platform, picture, upload);
        return { stickerID: `${packID}-${name}`, packID, objectKey, sha256: sha256Of(picture) };
      }),
    ),
  );
  db.transact(() => {
    if (hasPacks()) return;
    for (const sticker of drawn) addSticker(db, { ...sticker, thumbKey: '', ...DRAWN_SIZE });
    for (const [position, { packID, name }] of DRAWN_PACKS.entries()) {
      const values = [packID, name, position, Date.now()];
      db.run('insert into stickerPacks (packID, name, position, publishedAt) values (?, ?, ?, ?)', ...values);
    }
  });
}

/** Changes whenever a pack is published. */
export const catalogueRevision = (db: Db) =>
  db.get<{ revision: number }>('select coalesce(max(publishedAt), 0) as revision from stickerPacks')?.revision ?? 0;

const stickersOfPack = (db: Db, packID: string) =>
  db.all<StickerRow>('select * from stickers where packID = ? order by rowid', packID).map(stickerItem);

export const packsOf = (db: Db) =>
  db
    .all<{ packID: string; name: string }>('select packID, name from stickerPacks order by position')
    .map(({ packID, name }) => ({ id: packID, name, cover: stickersOfPack(db, packID)[0] }));

/** null: there is no such pack */
export const packItems = (db: Db, packID: string) =>
  db.get('select 1 from stickerPacks where packID = ?', packID) ? stickersOfPack(db, packID) : null;

export function requireSticker(db: Db, stickerID: string): StickerRow {
  const sticker = db.get<StickerRow>('select * from stickers where stickerID = ?', stickerID);
  if (!sticker) throw new Error(`There is no sticker "${stickerID}"`);
  return sticker;
}
