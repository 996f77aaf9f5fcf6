import fastifyMultipart from '@fastify/multipart';
import fastifyWebsocket from '@fastify/websocket';
import { FRAME_MAX } from '@platform/wire';
import Fastify, { type FastifyError, type FastifyRequest } from 'fastify';
import { ZodError } from 'zod';
import { JSON_LIMIT, takeBody } from './jsonBody';

const hasErrCode = (error: unknown): error is Error & { errCode: number; data?: object } =>
  error instanceof Error && 'errCode' in error && typeof error.errCode === 'number';

/** Every failure becomes an envelope with HTTP status 200; the app takes other statuses for a broken connection. */
function failureEnvelope(error: unknown, request: FastifyRequest) {
  if (hasErrCode(error)) return { errCode: error.errCode, errMsg: error.message, errDlt: '', data: error.data ?? {} };
  if (error instanceof ZodError) {
    const where = error.issues.map((issue) => issue.path.join('.') || 'body').join(', ');
    return { errCode: 1001, errMsg: `Missing or wrong: ${where}`, errDlt: '', data: {} };
  }
  const status = (error as Partial<FastifyError>).statusCode ?? 500;
  if (status < 500) return { errCode: 1001, errMsg: 'The request cannot be read', errDlt: '', data: {} };
  // nobody is left to hear of it
  if (!request.raw.destroyed || request.raw.complete) {
    console.error(`${request.method} ${request.url.split('?')[0]} failed:`, error);
  }
  return { errCode: 500, errMsg: 'Server error', errDlt: '', data: {} };
}

/** The HTTP server with what all calls share: JSON bodies, envelopes for failures, access from the shells' origins. */
export async function createHttpApp() {
  const app = Fastify({ forceCloseConnections: true, bodyLimit: JSON_LIMIT });
  app.removeAllContentTypeParsers();
  app.addContentTypeParser('*', takeBody);
  app.setErrorHandler((error, request, reply) => reply.code(200).send(failureEnvelope(error, request)));
  await app.register(fastifyMultipart, { throwFileSizeLimit: false });
  await app.register(fastifyWebsocket, { options: { maxPayload: FRAME_MAX } });

  // Tokens travel in a header, never in cookies, so any page may ask: it gets nothing without a token.
  app.addHook('onRequest', async (_request, reply) => {
    reply.header('access-control-allow-origin', '*');
    reply.header('access-control-expose-headers', 'Content-Length, Content-Disposition, Date');
    reply.header('x-content-type-options', 'nosniff');
  });
  app.options('/*', async (_request, reply) => {
    reply.header('access-control-allow-methods', 'GET, POST, OPTIONS');
    reply.header('access-control-allow-headers', 'token, operationID, Content-Type');
    reply.header('access-control-max-age', '86400');
    return reply.code(204).send();
  });
  return app;
}
