import { apiBase, imApiBase, mediaHosts } from '@/base/config';
import { clamp } from '@/base/numbers';
import { parseUrl } from '@/base/parseUrl';

const OBJECT_PATH_PREFIX = '/object/';
const STICKER_PATH_PREFIX = '/object/sticker/';
/** The widths that the object storage scales pictures to. */
const IMAGE_WIDTH_LADDER = [64, 96, 128, 192, 256, 384, 512, 768, 1024];
const MAX_IMAGE_PIXEL_RATIO = 3;
const DEFAULT_THUMB_PX = 512;
const IMAGE_PARAM_NAMES = ['type', 'width', 'height', 'format'];

/** Entries that begin with a dot stand for everything under that name. */
const devHosts = ['localhost', '127.0.0.1', ...mediaHosts.devHosts];
const isDevMediaHost = (host: string) =>
  devHosts.some((entry) => (entry.startsWith('.') ? host.endsWith(entry) : host === entry));

const ownHosts = [imApiBase, apiBase, mediaHosts.storageBase].flatMap((base) => parseUrl(base)?.hostname ?? []);
const isOwnMediaHost = (host: string) => isDevMediaHost(host) || ownHosts.includes(host);

const placePath = (path: string) => (path.startsWith(OBJECT_PATH_PREFIX) ? mediaHosts.storageBase : apiBase) + path;

/** Puts relative paths, and URLs that a development server wrote, on the configured hosts. */
export function resolveMediaUrl(url: string | null | undefined): string {
  // a peer may have written anything into a message
  if (typeof url !== 'string') return '';
  if (url.startsWith('/')) return placePath(url);
  const parsed = parseUrl(url);
  return parsed && isDevMediaHost(parsed.hostname) ? placePath(parsed.pathname + parsed.search) : url;
}

/** What is stored on the server: the reverse of `resolveMediaUrl` for our own hosts. */
export function toRelativeMediaPath(url: string | null | undefined): string {
  if (!url) return '';
  if (url.startsWith('/')) return url;
  const parsed = parseUrl(url);
  if (!parsed || !isOwnMediaHost(parsed.hostname)) return url;
  const path = parsed.pathname + parsed.search;
  const start = path.indexOf(OBJECT_PATH_PREFIX);
  return start < 0 ? path : path.slice(start);
}

// Pictures in the size that the screen needs

interface ImageSizing {
  /** "original" also for everything that is no picture */
  use: 'original' | 'thumb' | 'avatar';
  /** size on the screen in CSS pixels */
  px?: number;
  dpr?: number;
}

const splitQuery = (url: string): [path: string, query: string] => {
  const mark = url.indexOf('?');
  return mark < 0 ? [url, ''] : [url.slice(0, mark), url.slice(mark + 1)];
};

function pickImageWidth(px: number, dpr = 1): number | undefined {
  if (!Number.isFinite(px) || px <= 0) return undefined;
  const ratio = clamp(Number.isFinite(dpr) ? dpr : 1, 1, MAX_IMAGE_PIXEL_RATIO);
  const needed = Math.ceil(px * ratio);
  return IMAGE_WIDTH_LADDER.find((width) => width >= needed);
}

function setImageBox(url: string, side: number): string {
  const [path, query] = splitQuery(url);
  const params = new URLSearchParams(query);
  params.set('type', 'image');
  params.set('width', `${side}`);
  params.set('height', `${side}`);
  return `${path}?${params}`;
}

function addJpegFormat(url: string): string {
  const [path, query] = splitQuery(url);
  const [params = '', fragment] = query.split('#');
  const asksForImage = params.split('&').includes('type=image');
  if (!asksForImage || params.includes('format=') || !/\.(jpe?g|jfif)$/i.test(path)) return url;
  return `${path}?${params}&format=jpeg${fragment === undefined ? '' : `#${fragment}`}`;
}

function stripImageParams(url: string): string {
  const [path, query] = splitQuery(url);
  const [text = '', fragment] = query.split('#');
  const params = new URLSearchParams(text);
  if (params.get('type') !== 'image') return url;
  for (const name of IMAGE_PARAM_NAMES) params.delete(name);
  return path + (`${params}` && `?${params}`) + (fragment === undefined ? '' : `#${fragment}`);
}

export function sizeImageUrl(url: string, { use, px, dpr }: ImageSizing): string {
  if (!url) return '';
  if (use === 'original') return stripImageParams(url);
  const [path, query] = splitQuery(url);
  if (!path.includes(OBJECT_PATH_PREFIX) || path.includes(STICKER_PATH_PREFIX)) return url;
  if (use === 'avatar') {
    const side = pickImageWidth(px ?? 0, dpr);
    return side ? setImageBox(url, side) : url;
  }
  if (query.split(/[&#]/).includes('type=image')) return addJpegFormat(url);
  const side = px ? pickImageWidth(px, dpr) : DEFAULT_THUMB_PX;
  return side ? addJpegFormat(setImageBox(url, side)) : url;
}

/** The URL of a picture, in the size in which it is shown. */
export const resolveImageUrl = (url: string | null | undefined, sizing: Omit<ImageSizing, 'dpr'>) =>
  sizeImageUrl(resolveMediaUrl(url), {
    ...sizing,
    dpr: (typeof window !== 'undefined' && window.devicePixelRatio) || 1,
  });
