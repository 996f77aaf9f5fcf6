import type { Endpoints } from '@platform/server/http/endpoints';
import { Refusal } from '@platform/server/http/refusal';
import { objectFile, objectOf, pictureTypeOf } from '@platform/server/objects/objectStore';
import type { Platform } from '@platform/server/platform';
import { z } from 'zod';
import type { ImMessage } from '@/im/types';
import { stickerOfMessage } from '@/messages/messageMedia';
import { addFavorite, deleteFavorites, favoritesSince, favoriteUploaded, moveFavoritesToFront } from './favorites';
import { catalogueRevision, ensurePacks, packItems, packsOf, stickerOf } from './stickers';

const UPLOAD_LIMIT = { maxBytes: 2 * 1024 * 1024, tooLarge: 21405 };
const UPLOAD_TYPES = ['image/png', 'image/jpeg', 'image/gif', 'image/webp'];
const BUDGET = [[30, 60_000, 21413]] as const;

const revisionBody = z.object({ rev: z.number().int().min(0).default(0) });
const idsBody = z.object({ ids: z.array(z.string().max(100)).min(1).max(300) });

const pictureOf = (message: ImMessage) =>
  message.pictureElem?.sourcePicture.url ?? stickerOfMessage(message)?.url ?? '';

export function addStickerEndpoints(platform: Platform, { user, upload }: Endpoints) {
  const { db, im } = platform;

  user('/sticker/list', revisionBody, async ({ rev: known }) => {
    await ensurePacks(platform);
    const rev = catalogueRevision(db);
    return known === rev ? { notModified: true, rev } : { rev, packs: packsOf(db) };
  });

  user('/sticker/pack/items', revisionBody.extend({ packID: z.string().max(100) }), ({ packID, rev: known }) => {
    const rev = catalogueRevision(db);
    const items = packItems(db, packID);
    if (!items) throw new Refusal(21401, 'No such pack');
    return known === rev ? { notModified: true, rev } : { rev, items };
  });

  user('/sticker/favorite/list', revisionBody, ({ rev }, { userID }) => favoritesSince(db, userID, rev));

  user(
    '/sticker/favorite/add',
    z.object({ conversationID: z.string().max(200), clientMsgID: z.string().max(100), seq: z.number().int().min(1) }),
    async ({ conversationID, clientMsgID, seq }, { userID }) => {
      const message = im.readableMessage(userID, conversationID, seq);
      const object = message?.clientMsgID === clientMsgID ? objectOf(db, pictureOf(message)) : null;
      if (!object?.mime.startsWith('image/')) throw new Refusal(21432, 'This message has no picture of ours');
      return addFavorite(db, userID, await stickerOf(platform, userID, objectFile(platform, object.key), object.key));
    },
    { budget: BUDGET },
  );

  upload(
    '/sticker/favorite/upload',
    UPLOAD_LIMIT,
    async ({ file, fields: { uploadID = '' } }, { userID }) => {
      const earlier = favoriteUploaded(db, userID, uploadID);
      if (earlier) return earlier;
      const mime = await pictureTypeOf(file);
      if (!mime || !UPLOAD_TYPES.includes(mime)) throw new Refusal(21406, 'Files of this type are not taken');
      return addFavorite(db, userID, await stickerOf(platform, userID, file), uploadID);
    },
    { budget: BUDGET },
  );

  user('/sticker/favorite/delete', idsBody, ({ ids }, { userID }) => deleteFavorites(db, userID, ids));
  user('/sticker/favorite/move_front', idsBody, ({ ids }, { userID }) => moveFavoritesToFront(db, userID, ids));
}
