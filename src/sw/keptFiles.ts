import { openPictureCache } from '@/base/pictureCache';
import { type FetchEvent, scope, warn } from './swScope';

/** The addresses of both change with their content. */
const FONT_CACHE = 'vrelmoot-fonts-v1';
const MAX_FONTS = 150;
/** The newest chats with their people. */
const MAX_PICTURES = 400;
/** Fonts, avatars and previews are smaller; whole photos would soon fill the device. */
const MAX_BYTES = 300_000;

interface Shelf {
  open: () => Promise<Cache>;
  max: number;
  /** how the content types begin; a page of somebody else would stay in the file's place */
  type: string;
}

const FONTS: Shelf = { open: () => caches.open(FONT_CACHE), max: MAX_FONTS, type: 'font/' };
const PICTURES: Shelf = { open: openPictureCache, max: MAX_PICTURES, type: 'image/' };

const belongsOn = ({ type }: Shelf, { status, headers }: Response) =>
  status === 200 && headers.get('content-type')?.startsWith(type);

/** Not every browser finds its own copies of these without a network. */
function shelfOf({ method, url, destination }: Request): Shelf | undefined {
  const { pathname } = new URL(url);
  if (method !== 'GET') return undefined;
  if (pathname.endsWith('.woff2')) return FONTS;
  return destination === 'image' && pathname.includes('/object/') ? PICTURES : undefined;
}

/** Stores the answer and lets go of the oldest ones beyond `max`. */
export async function storeNewest(cache: Cache, request: Request, response: Response, max: number): Promise<void> {
  await cache.put(request, response);
  const oldest = (await cache.keys()).slice(0, -max);
  await Promise.all(oldest.map((old) => cache.delete(old)));
}

/** A server need not say how long its answer is. */
const sizeOf = async (response: Response) =>
  Number(response.headers.get('content-length')) || (await response.clone().blob()).size;

async function keep({ open, max }: Shelf, request: Request, response: Response): Promise<void> {
  try {
    // cancelled, it does not wait in memory for somebody to read it
    if ((await sizeOf(response)) > MAX_BYTES) await response.body?.cancel();
    else await storeNewest(await open(), request, response, max);
  } catch (error) {
    // a full device shows the picture all the same
    warn('keeping a file failed:', error);
  }
}

/** A picture of another origin says nothing of itself, unless that origin is asked to let this one look at it. */
async function load(request: Request): Promise<Response> {
  const { origin } = new URL(scope.registration.scope);
  if (request.mode === 'no-cors' && new URL(request.url).origin !== origin) {
    const open = await fetch(request.url, { mode: 'cors', credentials: 'omit' }).catch(() => undefined);
    if (open) return open;
  }
  return fetch(request);
}

async function serve(shelf: Shelf, event: FetchEvent): Promise<Response> {
  const stored = await shelf
    .open()
    .then((cache) => cache.match(event.request, { ignoreVary: true }))
    .catch(() => undefined);
  if (stored && belongsOn(shelf, stored)) return stored;
  // Without a network the page gets what it would get without this worker; no fault of the worker is logged.
  const response = await load(event.request).catch(() => Response.error());
  if (belongsOn(shelf, response)) event.waitUntil(keep(shelf, event.request, response.clone()));
  return response;
}

/** Answers a request for a font or a picture from what is kept here, else from the network. */
export function serveKeptFile(event: FetchEvent): void {
  const shelf = shelfOf(event.request);
  if (shelf) event.respondWith(serve(shelf, event));
}
