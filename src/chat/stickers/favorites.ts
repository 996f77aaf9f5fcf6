/*
 * Carries out changes to the favourite stickers: sends them to the server, brings the shared list
 * in line and returns a text for the person. Additions, from a message or from a file, end in
 * `settleAdd`, which trusts the answer. Deleting and moving end in `settleChange`, which after a
 * failure compares the list with what was wanted before it reports a refusal.
 */
import { errorTextKey, isNetworkError, readErrCode } from '@/api/errorText';
import { newOperationID } from '@/base/ids';
import { resolveMessageSeq } from '@/conversations/resolveMessageSeq';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { tMobile } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { isMediaProcessError } from '@/media/mediaErrors';
import { prepareImageApart } from '@/media/prepareApart';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { addFavorite, type FavoriteAdded, moveToFront, removeFavorites, uploadFavorite } from './stickerApi';
import { favoriteStickers, isFavoritesFull, noteAdded, noteMoved, noteRemoved, reloadFavorites } from './stickerStore';

/** Phones turn other pictures into one of these when only these are asked for. */
export const STICKER_EXTENSIONS = ['jpg', 'jpeg', 'png', 'gif', 'webp'];
/**
 * Pictures of these types are sent untouched if they are small enough; others go through
 * `prepareImageApart` first.
 */
const UPLOAD_TYPES = ['image/png', 'image/jpeg', 'image/gif', 'image/webp'];
const UPLOAD_MAX_BYTES = 2 * 1024 * 1024;
/** sharp at the largest size that a sticker is shown in */
const UPLOAD_MAX_EDGE = 1024;
/**
 * Shown to people in place of `UPLOAD_MAX_BYTES`, so the two have to be changed together.
 */
const UPLOAD_MAX_TEXT = '2 MB';
const MESSAGE_MAX_TEXT = '10 MB';
const LIST_CHANGED = 21409;

const ERROR_TEXT_KEYS: Readonly<Record<number, string>> = {
  21401: 'errCodeStickerPackNotFound',
  21405: 'errCodeStickerFileTooLarge',
  21406: 'errCodeStickerFileTypeUnsupported',
  [LIST_CHANGED]: 'errCodeStickerReorderMismatch',
  21411: 'errCodeStickerConverterUnavailable',
  21412: 'errCodeStickerConvertFailed',
  21413: 'errCodeStickerRateLimited',
  21414: 'errCodeStickerRateLimiterUnavailable',
  21430: 'errCodeStickerFavoriteFull',
  21432: 'errCodeStickerFavoriteSourceInvalid',
};

/** What to tell the person. */
export interface StickerResult {
  ok: boolean;
  text: string;
}

const done = (key: string): StickerResult => ({ ok: true, text: tMobile(key) });
const refused = (key: string, limit?: string): StickerResult => ({ ok: false, text: tMobile(key, { limit }) });

/**
 * Takes the running request rather than its answer, so that a rejection is caught here and becomes
 * a text.
 */
async function settleAdd(adding: Promise<FavoriteAdded>, limit: string): Promise<StickerResult> {
  try {
    const answer = await adding;
    // Comes before the branches because an `existed` answer matters to the list as well: if
    // another device added c and only a and b are listed here, this starts a reload.
    noteAdded(answer);
    if (answer.existed) return done('stickerAlreadyAdded');
    return answer.added ? done('stickerAdded') : refused('stickerAddFailed');
  } catch (error) {
    return refused(errorTextKey(error, ERROR_TEXT_KEYS, { fallback: 'stickerAddFailed' }), limit);
  }
}

/** Keeps the picture or sticker of a message. */
export async function addStickerFromMessage(conversationID: string, message: ImMessage): Promise<StickerResult> {
  // The server is asked by `seq`, so nothing is sent until the message has one.
  const found = await resolveMessageSeq(conversationID, message);
  if (found.status === 'none') return refused('errCodeStickerFavoriteSourceInvalid');
  if (found.status === 'syncing') return refused('messageSeqSyncing');
  const { clientMsgID } = message;
  return settleAdd(addFavorite({ conversationID, clientMsgID, seq: found.seq }), MESSAGE_MAX_TEXT);
}

async function upload(file: File): Promise<FavoriteAdded> {
  // Made once for both attempts: a new one for the second would let the same file be taken twice.
  // If the second attempt fails as well, `settleAdd` turns that into a text.
  const uploadID = newOperationID();
  try {
    return await uploadFavorite(file, uploadID);
  } catch (error) {
    // It may have arrived, with only the answer lost.
    if (isNetworkError(error)) return uploadFavorite(file, uploadID);
    throw error;
  }
}

/** What phones take is larger than a sticker may be, and often of a type that not everybody can draw. */
async function madeSticker(file: File): Promise<File> {
  // A PNG of exactly 2,097,152 bytes still passes as it is; one byte more and it is prepared.
  if (UPLOAD_TYPES.includes(file.type.toLowerCase()) && file.size <= UPLOAD_MAX_BYTES) return file;
  const limits = {
    whitelist: [...STICKER_EXTENSIONS, 'heic', 'heif'],
    maxEdge: UPLOAD_MAX_EDGE,
    maxBytes: UPLOAD_MAX_BYTES,
  };
  // If the preparation yields nothing, the picked file itself is sent.
  return (await prepareImageApart(file, limits))?.file ?? file;
}

export async function uploadFavoriteSticker(picked: File): Promise<StickerResult> {
  // Spares the preparation and the upload. Before the first load the list counts as empty, so the
  // server decides then.
  if (isFavoritesFull()) return refused('errCodeStickerFavoriteFull');
  try {
    return await settleAdd(upload(await madeSticker(picked)), UPLOAD_MAX_TEXT);
  } catch (error) {
    // Failed requests are already settled in `settleAdd`, so what arrives here comes from the
    // preparation. Anything but 'tooLarge' is reported as an unsupported type.
    const isTooLarge = isMediaProcessError(error) && error.code === 'tooLarge';
    return refused(isTooLarge ? 'errCodeStickerFileTooLarge' : 'errCodeStickerFileTypeUnsupported', UPLOAD_MAX_TEXT);
  }
}

/** `isDone` looks at the list as the server has it now: the answer alone may have been lost. */
async function settleChange(
  changing: Promise<void>,
  doneKey: string,
  isDone: (listedIDs: string[]) => boolean,
): Promise<StickerResult> {
  try {
    await changing;
    return done(doneKey);
  } catch (error) {
    diagLog(`stickers: not changed ${describeError(error)}`, 'warn');
    // In these two cases the list held here may be out of date. `reloadFavorites` does not throw;
    // if it fails, the old list is compared.
    if (isNetworkError(error) || readErrCode(error) === LIST_CHANGED) await reloadFavorites();
    if (isDone(favoriteStickers().map(({ id }) => id))) return done(doneKey);
    return refused(errorTextKey(error, ERROR_TEXT_KEYS));
  }
}

/**
 * `noteRemoved` is part of the awaited promise, so the list is edited only after the server has
 * agreed. An id that another device deleted counts as done, too.
 */
export const deleteFavorites = (ids: readonly string[]): Promise<StickerResult> =>
  settleChange(
    removeFavorites(ids).then(() => noteRemoved(ids)),
    'stickerDeleted',
    (listed) => !listed.some((id) => ids.includes(id)),
  );

/**
 * Done means the same ids in the same order at the start: for [c, a] the list [c, a, b] will do,
 * [a, c, b] will not. On success `noteMoved` takes over the list and revision of the answer.
 */
export const moveFavoritesToFront = (ids: readonly string[]): Promise<StickerResult> =>
  settleChange(moveToFront(ids).then(noteMoved), 'stickerMovedToFront', (listed) =>
    ids.every((id, index) => listed[index] === id),
  );

export const openStickerManage = () => pushPage('/sticker-manage');
