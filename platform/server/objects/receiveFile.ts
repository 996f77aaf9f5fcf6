import { createWriteStream } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { newID } from '@platform/server/account/secrets';
import { badRequest, Refusal } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import type { FastifyRequest } from 'fastify';

/** Where files lie until they are taken in or refused; emptied at every start. */
export async function newUploadPath({ dataDir }: Pick<Platform, 'dataDir'>): Promise<string> {
  const folder = join(dataDir, 'uploads');
  await mkdir(folder, { recursive: true });
  return join(folder, newID());
}

export interface ReceivedFile {
  /** a temporary copy, gone when the work is done unless it was moved */
  file: string;
  name: string;
  /** the other fields of the form */
  fields: Partial<Record<string, string>>;
}

export interface FileLimit {
  maxBytes: number;
  /** the code that refuses a larger file */
  tooLarge: number;
}

/** Takes the one file of a form to `work`. */
export async function receiveFile<T>(
  platform: Pick<Platform, 'dataDir'>,
  request: FastifyRequest,
  { maxBytes, tooLarge }: FileLimit,
  work: (received: ReceivedFile) => Promise<T>,
): Promise<T> {
  if (!request.isMultipart()) throw badRequest('A form with a file is needed');
  const file = await newUploadPath(platform);
  const fields: ReceivedFile['fields'] = Object.create(null);
  let name = '';
  let state: 'missing' | 'whole' | 'cut' = 'missing';
  try {
    for await (const part of request.parts({ limits: { fileSize: maxBytes, files: 1, fields: 10 } })) {
      if (part.type === 'file') {
        await pipeline(part.file, createWriteStream(file));
        state = part.file.truncated ? 'cut' : 'whole';
        name = part.filename ?? '';
      } else {
        fields[part.fieldname] = String(part.value).slice(0, 300);
      }
    }
    if (state === 'cut') throw new Refusal(tooLarge, 'The file is too large');
    if (state === 'missing') throw badRequest('The file is missing');
    return await work({ file, name: basename(fields.name || name), fields });
  } finally {
    await rm(file, { force: true });
  }
}
