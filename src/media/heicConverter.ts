import heicModuleUrl from 'heic-to/csp?url';
import { isIos } from '@/base/runtime';

/** Most web views cannot draw the HEIC photos of phones. The decoder is large: it comes with the first such photo. */
const HEIC_JPEG_QUALITY = 0.92;

type HeicModule = Pick<typeof import('heic-to/csp'), 'heicTo'>;
type Converter = (image: Blob) => Promise<Blob>;

/** A failed load is tried again under another address, past any cache that holds the failure. */
export function createHeicConverter(load: (url: string) => Promise<HeicModule>, moduleUrl: string): Converter {
  let attempts = 0;
  let pending: Promise<HeicModule> | undefined;

  const loadOnce = () => {
    if (pending) return pending;
    const separator = moduleUrl.includes('?') ? '&' : '?';
    const url = attempts === 0 ? moduleUrl : `${moduleUrl}${separator}_r=${attempts}`;
    attempts += 1;
    pending = load(url).catch((error) => {
      pending = undefined;
      throw error;
    });
    return pending;
  };

  return async (image) => {
    const { heicTo } = await loadOnce();
    return heicTo({ blob: image, type: 'image/jpeg', quality: HEIC_JPEG_QUALITY });
  };
}

let converter: Converter | undefined;

/** Not on iOS, whose web view draws these photos itself. */
export function registerHeicConverter(): boolean {
  if (isIos) return false;
  const load = (url: string): Promise<HeicModule> => import(/* @vite-ignore */ url);
  converter = createHeicConverter(load, new URL(heicModuleUrl, import.meta.url).href);
  return true;
}

/** Nothing where no converter is registered. */
export const convertHeicToJpeg = async (image: Blob): Promise<Blob | undefined> => converter?.(image);
