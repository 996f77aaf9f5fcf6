/*
 * Takes uploaded files into the store and serves them again under their keys. An upload passes the
 * session check and the budget before its body is read, then becomes an object and is answered
 * with its link. A request for an object finds its row first, then chooses between the whole file
 * and a picture made for drawing, and ends in 404 when row, picture or file is absent.
 */
import { existsSync } from 'node:fs';
import { basename, dirname } from 'node:path';
import { newID } from '@platform/server/account/secrets';
import { requireImSession } from '@platform/server/account/sessions';
import { UPLOAD_BUDGET } from '@platform/server/http/budgets';
import { envelope, tokenOf } from '@platform/server/http/endpoints';
import type { Platform } from '@platform/server/platform';
import type { FastifyInstance } from 'fastify';
import { DAY_MS } from '@/base/durations';
import { findObject, findUpload, objectFile, storeObject } from './objectStore';
import { drawnPicture, isHuge, wantedBox } from './pictures';
import { receiveFile } from './receiveFile';

const YEAR_MS = 365 * DAY_MS;
const OPENS_IN_PLACE = /^(image|audio|video)\/|^application\/pdf$/;

/**
 * encodeURIComponent leaves these four signs as they are, but the extended form of the header does
 * not allow them: ' becomes %27.
 */
const encodeName = (name: string) =>
  encodeURIComponent(name).replace(/['()*]/g, (letter) => `%${letter.charCodeAt(0).toString(16).toUpperCase()}`);

function dispositionOf(mime: string, filename: string | undefined) {
  if (filename) return `attachment; filename*=UTF-8''${encodeName(filename.toWellFormed().slice(0, 255))}`;
  return OPENS_IN_PLACE.test(mime) ? 'inline' : 'attachment';
}

/** Uploads of the IM core, and everything under "/object/". */
export function addObjectRoutes(app: FastifyInstance, platform: Platform) {
  const { db, settings } = platform;

  app.post('/api/im/object/upload', async (request) => {
    const session = requireImSession(db, tokenOf(request));
    platform.budgets.spend(`upload ${session.userID}`, UPLOAD_BUDGET);
    const limit = { maxBytes: settings.uploadMaxBytes, tooLarge: 1702 };
    return receiveFile(platform, request, limit, async ({ file, name, fields }) => {
      // Without a uuid each upload gets an ID of its own, so only a client that sends one can
      // repeat an upload and get the first link again.
      const upload = { ownerID: session.userID, uploadID: fields.uuid || newID(), name, file };
      const { key } = findUpload(db, upload) ?? (await storeObject(platform, upload));
      return envelope({ url: `${request.protocol}://${request.host}/object/${key}` });
    });
  });

  app.get<{ Params: { '*': string }; Querystring: Record<string, string | undefined> }>(
    '/object/*',
    async (request, reply) => {
      const object = findObject(db, request.params['*']);
      if (!object) return reply.code(404).send();
      const { query, headers } = request;
      // browsers say so of pictures in a page; they draw one whatever it is called, and may run out of memory
      const isDrawn = query.type === 'image' || headers['sec-fetch-dest'] === 'image';
      const whole = { file: objectFile(platform, object.key), mime: object.mime };
      const { file, mime } = (isDrawn ? await drawnPicture(platform, object, wantedBox(query)) : whole) ?? {};
      if (!file || !mime || !existsSync(file)) return reply.code(404).send();
      // One address then has two answers, whole or scaled, and a cache must not give one for the
      // other.
      if (isHuge(object)) reply.header('vary', 'sec-fetch-dest');
      reply.header('content-type', mime);
      reply.header('content-disposition', dispositionOf(mime, query.filename));
      // A year is possible because a stored file gets a new random key, so a key does not change
      // its content.
      return reply.sendFile(basename(file), dirname(file), { contentType: false, maxAge: YEAR_MS, immutable: true });
    },
  );
}
