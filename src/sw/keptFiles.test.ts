import { expect, test, vi } from 'vitest';
import type { FetchEvent } from './swScope';

test('a picture of a storage elsewhere is kept, if that storage lets the app look at it and it is no whole photo', async () => {
  const kept: string[] = [];
  const cache = { match: async () => undefined, put: async ({ url }: Request) => kept.push(url), keys: async () => [] };
  vi.stubGlobal('caches', { open: async () => cache });
  vi.stubGlobal('registration', { scope: 'https://app.example/' });
  const opaque = { status: 0, headers: new Headers() };
  vi.stubGlobal('fetch', async (request: string | Request) => {
    if (typeof request !== 'string') return opaque;
    if (request.includes('closed')) throw new TypeError('Failed to fetch');
    return new Response('x'.repeat(request.includes('photo') ? 300_001 : 300_000), {
      headers: { 'content-type': 'image/png' },
    });
  });
  const { serveKeptFile } = await import('./keptFiles');

  const load = async (url: string) => {
    const work: Promise<unknown>[] = [];
    const request = { method: 'GET', url, destination: 'image', mode: 'no-cors' } as Request;
    const note = (promise: Promise<unknown>) => void work.push(promise);
    serveKeptFile({ request, respondWith: note, waitUntil: note } as unknown as FetchEvent);
    const answer = await work[0];
    await Promise.all(work);
    return answer;
  };
  await load('https://files.example/object/a.png');
  await load('https://files.example/object/photo.png');
  expect(await load('https://closed.example/object/b.png')).toBe(opaque);
  expect(kept).toEqual(['https://files.example/object/a.png']);
});
