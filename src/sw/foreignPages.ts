/**
 * Pages that a hotel's network or a gateway gave in the place of the app's files. Nothing new of the kind is kept, but
 * earlier workers kept whatever came.
 */
import { scope, warn } from './swScope';

const isPage = (response: Response) => /^text\/html\b/.test(response.headers.get('content-type') ?? '');

/** Where a page stands in the place of a script, a style or a picture, the file is fetched again. */
export async function dropForeignPage({
  request,
  cachedResponse,
}: {
  request: Request;
  cachedResponse?: Response;
}): Promise<Response | undefined> {
  const isForeign = cachedResponse && isPage(cachedResponse) && !new URL(request.url).pathname.endsWith('.html');
  return isForeign ? undefined : cachedResponse;
}

/** A new worker waits until the page lets it take over, and a foreign one in the place of the app never would. */
export async function replaceForeignStart(): Promise<void> {
  try {
    const start = await caches.match('index.html', { ignoreSearch: true });
    if (start && !(await start.text()).includes('id="root"')) await scope.skipWaiting();
  } catch (error) {
    warn('looking at the start page failed:', error);
  }
}
