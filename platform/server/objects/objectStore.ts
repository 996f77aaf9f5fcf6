import { randomBytes } from 'node:crypto';
import { renameSync } from 'node:fs';
import { mkdir, open, stat, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { newID } from '@platform/server/account/secrets';
import type { Db } from '@platform/server/database';
import { STORED_BYTES_BUDGET } from '@platform/server/http/budgets';
import { Refusal } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import { fileTypeOf } from './fileTypes';
import { PIXELS_MAX, pixelsOf } from './pictureSize';
import { newUploadPath } from './receiveFile';

export const objectTables = `
  create table if not exists objects (
    key text primary key,
    ownerID text not null,
    uploadID text not null,
    mime text not null,
    bytes integer not null,
    createdAt integer not null,
    /** of a picture */
    pixels integer not null default 0,
    unique (ownerID, uploadID)
  ) strict;
  /** whose files are still to be deleted */
  create table if not exists removedObjects (key text primary key) strict;
`;

export interface StoredObject {
  key: string;
  ownerID: string;
  mime: string;
  bytes: number;
  pixels: number;
}

export const objectFile = ({ dataDir }: Pick<Platform, 'dataDir'>, key: string) => join(dataDir, 'objects', key);

const COLUMNS = 'key, ownerID, mime, bytes, pixels';

export const findObject = (db: Db, key: string) =>
  db.get<StoredObject>(`select ${COLUMNS} from objects where key = ?`, key);

/** The object behind a link, whatever address of ours stands before "/object/"; null when there is none. */
export function objectOf(db: Db, url: string): StoredObject | null {
  const [, key = ''] = /\/object\/([^?#]+)/.exec(url) ?? [];
  return findObject(db, key) ?? null;
}

/** The form in which links are kept: every device puts its own storage address before it. */
export function ownObjectPath(db: Db, url: string): string | null {
  const object = objectOf(db, url);
  return object && `/object/${object.key}`;
}

async function readHead(file: string) {
  const handle = await open(file);
  try {
    const { buffer, bytesRead } = await handle.read(Buffer.alloc(512), 0, 512, 0);
    return buffer.subarray(0, bytesRead);
  } finally {
    await handle.close();
  }
}

/** The media type of a picture by its content; nothing for any other file. */
export async function pictureTypeOf(file: string): Promise<string | undefined> {
  return fileTypeOf('', await readHead(file))?.mime;
}

interface Upload {
  ownerID: string;
  /** The same upload sent again gets the first result. */
  uploadID: string;
  name: string;
  /** moved into the store */
  file: string;
  /** Stickers have a place of their own, where nothing is scaled. */
  place?: 'sticker';
}

export const findUpload = (db: Db, { ownerID, uploadID }: Pick<Upload, 'ownerID' | 'uploadID'>) =>
  db.get<StoredObject>(`select ${COLUMNS} from objects where ownerID = ? and uploadID = ?`, ownerID, uploadID);

/** Takes a file in when it is what its name says. Keys are unguessable, since whoever knows one may read the object. */
export async function storeObject(platform: Platform, upload: Upload): Promise<StoredObject> {
  const { db, settings } = platform;
  const type = fileTypeOf(upload.name, await readHead(upload.file));
  if (!type) throw new Refusal(1703, 'Files of this type are not taken');
  const { size: bytes } = await stat(upload.file);
  const pixels = type.isPicture ? await pixelsOf(upload.file) : 0;
  if (type.isPicture && (bytes > settings.pictureMaxBytes || pixels > PIXELS_MAX)) {
    throw new Refusal(1702, 'The picture is too large');
  }

  platform.budgets.spend(`stored bytes ${upload.ownerID}`, STORED_BYTES_BUDGET, bytes);
  const place = upload.place ?? new Date().toISOString().slice(0, 7).replace('-', '');
  const key = `${place}/${randomBytes(18).toString('base64url')}.${type.extension}`;
  const target = objectFile(platform, key);
  await mkdir(dirname(target), { recursive: true });
  return db.transact(() => {
    const earlier = findUpload(db, upload);
    if (earlier) return earlier;
    db.run(
      'insert into objects (key, ownerID, uploadID, mime, bytes, createdAt, pixels) values (?, ?, ?, ?, ?, ?, ?)',
      key,
      upload.ownerID,
      upload.uploadID,
      type.mime,
      bytes,
      Date.now(),
      pixels,
    );
    renameSync(upload.file, target);
    return { key, ownerID: upload.ownerID, mime: type.mime, bytes, pixels };
  });
}

/** Takes in what was made here. */
export async function storeBytes(platform: Platform, bytes: Buffer, upload: Omit<Upload, 'file' | 'uploadID'>) {
  const file = await newUploadPath(platform);
  await writeFile(file, bytes);
  return storeObject(platform, { ...upload, uploadID: newID(), file });
}
