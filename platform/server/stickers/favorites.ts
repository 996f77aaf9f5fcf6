/*
 * Keeps a person's favourite stickers in order, together with a revision number that lets a client
 * skip a list it already has. Adding and moving to the front both hand out positions below the
 * lowest one, so the other rows are never renumbered. Each change of the list raises the revision
 * in the same transaction, and the answers carry the number that results.
 */
import type { Db } from '@platform/server/database';
import { Refusal } from '@platform/server/http/refusal';
import { type StickerRow, stickerItem } from './stickers';

const FAVORITES_MAX = 300;

/** The lowest position stands in front. */
export const favoriteTables = `
  create table if not exists favoriteStickers (
    userID text not null, stickerID text not null, position integer not null, uploadID text not null,
    primary key (userID, stickerID)
  ) strict;
  create table if not exists favoriteRevisions (userID text primary key, revision integer not null) strict;
`;

/**
 * No row means that nothing has changed yet, which counts as 0; the first change makes it 1.
 */
const revisionOf = (db: Db, userID: string) =>
  db.get<{ revision: number }>('select revision from favoriteRevisions where userID = ?', userID)?.revision ?? 0;

function noteChange(db: Db, userID: string) {
  db.run(
    `insert into favoriteRevisions (userID, revision) values (?, 1)
     on conflict do update set revision = revision + 1`,
    userID,
  );
}

/**
 * The join leaves out favourites whose sticker no longer exists, so they do not count towards the
 * limit either.
 */
const rowsOf = (db: Db, userID: string) =>
  db.all<StickerRow & { position: number; uploadID: string }>(
    `select stickers.*, position, uploadID from favoriteStickers join stickers using (stickerID)
     where userID = ? order by position`,
    userID,
  );

export function favoritesOf(db: Db, userID: string) {
  const items = rowsOf(db, userID).map(stickerItem);
  return { rev: revisionOf(db, userID), count: items.length, limit: FAVORITES_MAX, items };
}

export function favoritesSince(db: Db, userID: string, rev: number) {
  // Revision 0 gets the full list even when it matches, so a client without a list receives an
  // empty one instead of notModified.
  return rev > 0 && rev === revisionOf(db, userID) ? { notModified: true, rev } : favoritesOf(db, userID);
}

/** The answer to an upload that was sent before. */
export function favoriteUploaded(db: Db, userID: string, uploadID: string) {
  const earlier = uploadID && rowsOf(db, userID).find((row) => row.uploadID === uploadID);
  // Repeats the outcome of the first upload, though with the present revision.
  return earlier && { added: true, existed: false, rev: revisionOf(db, userID), item: stickerItem(earlier) };
}

export function addFavorite(db: Db, userID: string, sticker: StickerRow, uploadID = '') {
  return db.transact(() => {
    const favorites = rowsOf(db, userID);
    const existed = favorites.some(({ stickerID }) => stickerID === sticker.stickerID);
    // A sticker that is already there keeps its place and its upload ID, the revision stays, and
    // even a full collection does not refuse it.
    if (!existed) {
      if (favorites.length >= FAVORITES_MAX) throw new Refusal(21430, 'The collection is full');
      db.run(
        'insert into favoriteStickers (userID, stickerID, position, uploadID) values (?, ?, ?, ?)',
        userID,
        sticker.stickerID,
        (favorites[0]?.position ?? 0) - 1,
        uploadID,
      );
      noteChange(db, userID);
    }
    return { added: !existed, existed, rev: revisionOf(db, userID), item: stickerItem(sticker) };
  });
}

/** Those that are gone already count as deleted. */
export function deleteFavorites(db: Db, userID: string, ids: string[]) {
  return db.transact(() => {
    // The IDs travel as one JSON value, so the statement is the same for any number of them.
    const { changes } = db.run(
      'delete from favoriteStickers where userID = ? and stickerID in (select value from json_each(?))',
      userID,
      JSON.stringify(ids),
    );
    if (changes > 0) noteChange(db, userID);
    return { rev: revisionOf(db, userID), count: rowsOf(db, userID).length };
  });
}

export function moveFavoritesToFront(db: Db, userID: string, ids: string[]) {
  return db.transact(() => {
    const favorites = rowsOf(db, userID);
    const known = new Set(favorites.map(({ stickerID }) => stickerID));
    // Drops repeated IDs but keeps the order of their first appearance.
    const wanted = [...new Set(ids)];
    // Checked before the first update: one unknown ID refuses the whole move.
    if (!wanted.every((id) => known.has(id))) throw new Refusal(21409, 'The list has changed');
    // With c, b, a at -3, -2, -1, moving a and b gives them -5 and -4, and c stays at -3. The gaps
    // this leaves do no harm, as only the order counts.
    const front = (favorites[0]?.position ?? 0) - wanted.length;
    for (const [index, id] of wanted.entries()) {
      const values = [front + index, userID, id];
      db.run('update favoriteStickers set position = ? where userID = ? and stickerID = ?', ...values);
    }
    noteChange(db, userID);
    return favoritesOf(db, userID);
  });
}
