import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { newToken } from '@platform/server/account/secrets';
import { envelope, tokenOf } from '@platform/server/http/endpoints';
import { badRequest, notAllowed } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import type { FastifyInstance } from 'fastify';
import { z } from 'zod';
import { COMMANDS } from './commands';

interface OpsAccess {
  url: string;
  key: string;
}

const accessFile = (dataDir: string) => join(dataDir, 'ops.json');

/** Whoever may read the data folder may give the running server commands. */
export const writeOpsAccess = (dataDir: string, access: OpsAccess) =>
  writeFileSync(accessFile(dataDir), JSON.stringify(access), { mode: 0o600 });

export const readOpsAccess = (dataDir: string) => JSON.parse(readFileSync(accessFile(dataDir), 'utf8')) as OpsAccess;

const body = z.object({ command: z.string(), words: z.array(z.string().max(4000)).max(10) });

/** Another key with every start. */
export function addOpsRoute(app: FastifyInstance, platform: Platform): string {
  const key = newToken();
  app.post('/ops', async (request) => {
    const isLocal = ['127.0.0.1', '::1', '::ffff:127.0.0.1'].includes(request.ip);
    if (!isLocal || tokenOf(request) !== key) throw notAllowed('Only for the staff of this server');
    const { command, words } = body.parse(request.body);
    if (!Object.hasOwn(COMMANDS, command)) throw badRequest('No such command');
    platform.db.transact(() => COMMANDS[command]?.run(platform, words));
    return envelope();
  });
  return key;
}
