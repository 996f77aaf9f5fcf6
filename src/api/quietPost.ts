import { apiBase } from '@/base/config';
import { newOperationID } from '@/base/ids';
import type { ApiEnvelope } from './client';

/**
 * A plain request to the business server that none of the client's session rules apply to:
 * the callers run while a session ends or recovers and must not end it a second time.
 */
export async function postQuietly<T>(
  path: string,
  { token, body, timeoutMs }: { token: string; body: unknown; timeoutMs: number },
): Promise<{ httpStatus: number; ok: boolean; envelope: Partial<ApiEnvelope<T>> | null }> {
  const response = await fetch(`${apiBase}${path}`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', token, operationID: newOperationID() },
    body: JSON.stringify(body),
    signal: AbortSignal.timeout(timeoutMs),
  });
  const envelope = (await response.json().catch(() => null)) as Partial<ApiEnvelope<T>> | null;
  return { httpStatus: response.status, ok: response.ok, envelope };
}
