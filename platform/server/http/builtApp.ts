import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import fastifyStatic from '@fastify/static';
import type { FastifyInstance } from 'fastify';

const HASHED = /[\\/]assets[\\/]/;
const PAGE = /\.html(\.gz|\.br)?$/;

/** Read for every page, since a new build may take the place of the one that the server began with. */
function securityPolicy(appDir: string): string {
  const file = join(appDir, 'content-security-policy.txt');
  return existsSync(file) ? readFileSync(file, 'utf8').trim() : '';
}

/** Serves the app at "/". Files whose name changes with their content are kept for good, all others asked for again. */
export async function serveBuiltApp(app: FastifyInstance, appDir: string) {
  if (!existsSync(join(appDir, 'index.html'))) return;
  await app.register(fastifyStatic, {
    root: appDir,
    decorateReply: false,
    cacheControl: false,
    // the build puts packed copies beside its files
    preCompressed: true,
    setHeaders(reply, file) {
      reply.header('cache-control', HASHED.test(file) ? 'public, max-age=31536000, immutable' : 'no-cache');
      const policy = PAGE.test(file) && securityPolicy(appDir);
      if (policy) reply.header('content-security-policy', policy);
    },
  });
  // the address of a page typed by hand, or a link to something that is gone
  app.setNotFoundHandler(async (request, reply) =>
    request.method === 'GET' && request.headers.accept?.includes('text/html')
      ? reply.redirect('/')
      : reply.code(404).send(),
  );
}
