import { createWriteStream } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { newID } from '@platform/server/account/secrets';
import { requireImSession } from '@platform/server/account/sessions';
import { envelope, tokenOf } from '@platform/server/http/endpoints';
import { badRequest, Refusal } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import type { FastifyInstance } from 'fastify';
import { findObject, findUpload, MAX_BYTES, objectFile, storeObject } from './objectStore';
import { scaledPicture, wantedBox } from './pictures';

const YEAR_MS = 365 * 86_400_000;
const OPENS_IN_PLACE = /^(image|audio|video)\/|^application\/pdf$/;

const encodeName = (name: string) =>
  encodeURIComponent(name).replace(/['()*]/g, (letter) => `%${letter.charCodeAt(0).toString(16).toUpperCase()}`);

function dispositionOf(mime: string, filename: string | undefined) {
  if (filename) return `attachment; filename*=UTF-8''${encodeName(filename.toWellFormed().slice(0, 255))}`;
  return OPENS_IN_PLACE.test(mime) ? 'inline' : 'attachment';
}

/** Uploads of the IM core, and everything under "/object/". */
export function addObjectRoutes(app: FastifyInstance, platform: Platform) {
  const { db } = platform;

  app.post('/api/im/object/upload', async (request) => {
    const session = requireImSession(db, tokenOf(request));
    if (!request.isMultipart()) throw badRequest('A form with a file is needed');

    const fields = { uuid: '', name: '' };
    const file = join(platform.dataDir, 'uploads', newID());
    let state: 'missing' | 'whole' | 'cut' = 'missing';
    try {
      for await (const part of request.parts({
        limits: { fileSize: MAX_BYTES, files: 1, fields: 10 },
      })) {
        if (part.type === 'file') {
          await mkdir(dirname(file), { recursive: true });
          await pipeline(part.file, createWriteStream(file));
          state = part.file.truncated ? 'cut' : 'whole';
          fields.name ||= part.filename ?? '';
        } else if (part.fieldname === 'uuid' || part.fieldname === 'name') {
          fields[part.fieldname] = String(part.value).slice(0, 300);
        }
      }
      if (state === 'cut') throw new Refusal(1702, 'The file is too large');
      if (state === 'missing') throw badRequest('The file is missing');
      const upload = { ownerID: session.userID, uploadID: fields.uuid || newID(), name: basename(fields.name), file };
      const { key } = findUpload(db, upload) ?? (await storeObject(platform, upload));
      return envelope({ url: `${request.protocol}://${request.host}/object/${key}` });
    } finally {
      await rm(file, { force: true });
    }
  });

  app.get<{ Params: { '*': string }; Querystring: Record<string, string | undefined> }>(
    '/object/*',
    async (request, reply) => {
      const object = findObject(db, request.params['*']);
      if (!object) return reply.code(404).send();
      const { query } = request;
      const box = wantedBox(query);
      const scaled = box && (await scaledPicture(platform, object, box));
      const { file, mime } = scaled || { file: objectFile(platform, object.key), mime: object.mime };
      reply.header('content-type', mime);
      reply.header('content-disposition', dispositionOf(mime, query.filename));
      return reply.sendFile(basename(file), dirname(file), { contentType: false, maxAge: YEAR_MS, immutable: true });
    },
  );
}
