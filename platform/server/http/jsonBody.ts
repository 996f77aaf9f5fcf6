import type { FastifyRequest } from 'fastify';
import { badRequest } from './refusal';

export const JSON_LIMIT = 2 * 1024 * 1024;
/** For calls that anybody may make. */
export const GUEST_JSON_LIMIT = 64 * 1024;

/** Takes a body to its end even when it is too long: whoever sends it could not read the answer before. */
export async function takeBody(request: FastifyRequest, payload: AsyncIterable<Buffer>): Promise<Buffer | null> {
  const { bodyLimit = JSON_LIMIT } = request.routeOptions;
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of payload) {
    size += chunk.length;
    if (size <= bodyLimit) chunks.push(chunk);
    else chunks.length = 0;
  }
  return size > bodyLimit ? null : Buffer.concat(chunks);
}

/** Reads what was taken. This costs time: it comes once the caller is known and has a turn. */
export function jsonOf({ body }: FastifyRequest): unknown {
  if (body === null) throw badRequest('The body is too large');
  if (!(body instanceof Buffer) || body.length === 0) return {};
  try {
    return JSON.parse(body.toString('utf8'));
  } catch {
    throw badRequest('The body is not JSON');
  }
}
