import { resolveMediaUrl } from '@/format/mediaUrl';
import type { ImMessage } from '@/im/types';

/** The object storage keeps files this long. */
export const MEDIA_EXPIRE_DAYS = 90;
const DAY_MS = 86_400_000;
const GONE = 404;

/** Objects that were asked for and are gone. */
const expiredUrls = new Set<string>();
const listeners = new Set<() => void>();

/** A missing time (0) is never old. */
export const isOlderThanDays = (time: number, days: number, now: number): boolean =>
  time > 0 && now - time > days * DAY_MS;

/** Addresses of picked files; only the page that made one can read it. */
const localUrls = new Set<string>();

export function createLocalUrl(file: Blob): string {
  const url = URL.createObjectURL(file);
  localUrls.add(url);
  return url;
}

/** Also true for a file that an earlier page picked and did not get sent. */
export const hasExpiredUrl = (urls: readonly string[]): boolean =>
  urls.some((url) => expiredUrls.has(url) || (url.startsWith('blob:') && !localUrls.has(url)));

const mediaUrlsOf = ({ pictureElem, videoElem, fileElem, soundElem }: ImMessage) =>
  [
    pictureElem?.snapshotPicture?.url,
    pictureElem?.sourcePicture?.url,
    videoElem?.snapshotUrl,
    videoElem?.videoUrl,
    fileElem?.sourceUrl,
    soundElem?.sourceUrl,
  ].map(resolveMediaUrl);

export const isMediaExpired = (message: ImMessage): boolean =>
  isOlderThanDays(message.sendTime ?? 0, MEDIA_EXPIRE_DAYS, Date.now()) || hasExpiredUrl(mediaUrlsOf(message));

/** Grows with every object that was found gone. */
export const expiredVersion = (): number => expiredUrls.size;

export function subscribeExpired(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Whether an object that could not be loaded is gone; anything but a clear answer is "no". */
export async function probeExpiredUrl(url: string): Promise<boolean> {
  if (!url.includes('/object/')) return false;
  if (expiredUrls.has(url)) return true;
  try {
    const { status } = await fetch(url, { redirect: 'manual', cache: 'no-store' });
    if (status !== GONE) return false;
  } catch {
    return false;
  }
  expiredUrls.add(url);
  for (const listener of [...listeners]) listener();
  return true;
}
