/*
 * Lets staff on the same machine command the running server. Address and key lie in a file of the
 * data folder; whoever wants to give a command reads them there and sends the key along. GET only
 * tells whether the key fits, which is how a running server is recognised, and POST runs one
 * command. A key is good only for the start that made it, so a file left over from an earlier one
 * opens nothing.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { newToken } from '@platform/server/account/secrets';
import { envelope, tokenOf } from '@platform/server/http/endpoints';
import { jsonOf } from '@platform/server/http/jsonBody';
import { badRequest, notAllowed } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import type { FastifyInstance, FastifyRequest } from 'fastify';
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

/**
 * Throws when the file is missing or is no JSON; findRunningServer takes that as no server.
 */
export const readOpsAccess = (dataDir: string) => JSON.parse(readFileSync(accessFile(dataDir), 'utf8')) as OpsAccess;

/** The address of the server that works on this data now. */
export async function findRunningServer(dataDir: string): Promise<string | null> {
  try {
    const { url, key } = readOpsAccess(dataDir);
    // A server that does not answer within two seconds counts as not running, and so does one that
    // knows another key.
    const answer = await fetch(`${url}/ops`, { headers: { token: key }, signal: AbortSignal.timeout(2000) });
    return answer.ok ? url : null;
  } catch {
    // none was ever started here, or the last one has ended
    return null;
  }
}

const body = z.object({ command: z.string(), words: z.array(z.string().max(4000)).max(10) });

/** Another key with every start. */
export function addOpsRoute(app: FastifyInstance, platform: Platform): string {
  const key = newToken();
  // The third form is how an IPv4 caller appears on a socket that listens for IPv6.
  const isStaff = (request: FastifyRequest) =>
    ['127.0.0.1', '::1', '::ffff:127.0.0.1'].includes(request.ip) && tokenOf(request) === key;
  app.get('/ops', async (request, reply) => reply.code(isStaff(request) ? 204 : 404).send());
  app.post('/ops', async (request) => {
    if (!isStaff(request)) throw notAllowed('Only for the staff of this server');
    const { command, words } = body.parse(jsonOf(request));
    if (!Object.hasOwn(COMMANDS, command)) throw badRequest('No such command');
    platform.db.transact(() => COMMANDS[command]?.run(platform, words));
    return envelope();
  });
  return key;
}
