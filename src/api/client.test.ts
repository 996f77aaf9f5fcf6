import { createServer, type IncomingHttpHeaders } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type ApiClient, createApiClient } from './client';
import { getChatToken, storeCredentials, useMustChangePasswordStore } from './credentials';
import { errorTextKey, isUnanswered } from './errorText';
import { setSessionTerminator } from './sessionPolicy';
import { setToastSink } from './toast';

/** Answers with the body it was sent, and with the status that the path names; keeps the headers. */
const received: IncomingHttpHeaders[] = [];
const server = createServer((request, response) => {
  received.push(request.headers);
  const chunks: Buffer[] = [];
  request.on('data', (chunk: Buffer) => chunks.push(chunk));
  request.on('end', () =>
    response
      .writeHead(Number(request.url?.slice(1)) || 200, { 'Content-Type': 'application/json' })
      .end(Buffer.concat(chunks)),
  );
});
let api: ApiClient;
const toasts: string[] = [];

beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, resolve));
  api = createApiClient(`http://localhost:${(server.address() as AddressInfo).port}`, false);
  setToastSink(({ content }) => toasts.push(content));
  vi.spyOn(console, 'error').mockReturnValue();
});
afterAll(() => void server.close());
beforeEach(() => {
  storeCredentials({ chatToken: 'chat', imToken: 'im', userID: 'u1' });
  received.length = 0;
  toasts.length = 0;
});

const answer = (envelope: object) => api.post('/x', envelope);

test('every request carries the token of now and an operation ID of its own', async () => {
  await answer({ errCode: 0 });
  storeCredentials({ chatToken: 'chat2', imToken: 'im', userID: 'u1' });
  await answer({ errCode: 0 });
  await api.post('/x', { errCode: 0 }, { headers: { token: 'given', operationID: 'given' } });
  expect(received.map(({ token }) => token)).toEqual(['chat', 'chat2', 'given']);
  const ids = new Set(received.map(({ operationid }) => operationid));
  expect(ids.size).toBe(3);
  expect(ids).not.toContain('given');
});

test('only code 0 is a success', async () => {
  await expect(answer({ errCode: 0, data: 5 })).resolves.toMatchObject({ data: 5 });
  await expect(answer({ errCode: 20001 })).rejects.toEqual({ errCode: 20001 });
  await expect(answer({ errCode: '0' })).rejects.toEqual({ errCode: '0' });
  expect(toasts).toEqual([]);
});

test.each([
  ['a page in the place of the answer', '/200', '<title>Welcome to our WiFi</title>'],
  ['an empty answer', '/200', ''],
  ['JSON of somebody else', '/200', { data: 5 }],
  ['a gateway', '/502', '<h1>Bad Gateway</h1>'],
  ['a gateway that speaks JSON', '/504', { errCode: 1501 }],
  ['a gateway that refuses', '/403', { message: 'no' }],
])('%s leaves open whether it was done', async (_, path, body) => {
  const terminate = vi.fn();
  setSessionTerminator(terminate);
  const error = await api.post(path, body).catch((failure) => failure);
  expect([isUnanswered(error), errorTextKey(error, {})]).toEqual([true, 'networkNotStable']);
  expect(terminate).not.toHaveBeenCalled();
});

test('an expired session and a revoked account end the session, but not by the answer to an earlier one', async () => {
  const terminate = vi.fn();
  setSessionTerminator(terminate);
  await expect(answer({ errCode: 1501 })).rejects.toBeDefined();
  await expect(answer({ errCode: '20027' })).rejects.toBeDefined();
  await expect(answer({ errCode: 1506, data: { reason: 'device_removed' } })).rejects.toBeDefined();
  await expect(answer({ errCode: 1506 })).rejects.toBeDefined();
  await expect(api.post('/x', { errCode: 20012 }, { headers: { token: 'old' } })).rejects.toBeDefined();
  expect(terminate.mock.calls).toEqual([['tokenExpired'], ['tenantSuspended'], ['deviceRemoved'], ['kicked']]);
  expect(toasts).toEqual([]);
  expect(getChatToken()).toBe('chat');
});

test('a password that must be changed is told once', async () => {
  await expect(answer({ errCode: 20904 })).rejects.toBeDefined();
  await expect(answer({ errCode: 20904 })).rejects.toBeDefined();
  expect(useMustChangePasswordStore.getState().mustChangePassword).toBe(true);
  expect(toasts).toHaveLength(1);
});

test('a time-out says so in the words that the error texts look for', async () => {
  const slow = createServer(() => {});
  await new Promise<void>((resolve) => slow.listen(0, resolve));
  const url = `http://localhost:${(slow.address() as AddressInfo).port}`;
  await expect(createApiClient(url).post('/x', {}, { timeout: 20 })).rejects.toThrow('timeout of 20ms exceeded');
  slow.closeAllConnections();
  slow.close();
});
