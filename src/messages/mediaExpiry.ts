import { DAY_MS } from '@/base/durations';
import { createListeners } from '@/base/emitter';
import { serverNow } from '@/base/serverClock';
import { resolveMediaUrl } from '@/format/mediaUrl';
import type { ImMessage } from '@/im/types';

/** The object storage keeps files this long. */
const MEDIA_EXPIRE_DAYS = 90;
const GONE = 404;

/** Objects that were asked for and are gone. */
const expiredUrls = new Set<string>();
const expiries = createListeners();

/** A missing time (0) is never old. */
export const isOlderThanDays = (time: number, days: number, now: number): boolean =>
  time > 0 && now - time > days * DAY_MS;

const hasExpiredUrl = (urls: readonly string[]): boolean => urls.some((url) => expiredUrls.has(url));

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
  isOlderThanDays(message.sendTime ?? 0, MEDIA_EXPIRE_DAYS, serverNow()) || hasExpiredUrl(mediaUrlsOf(message));

/** Its file has not been sent yet: nobody else can open it. */
export const isMediaOnDevice = (message: ImMessage): boolean =>
  mediaUrlsOf(message).some((url) => url.startsWith('blob:'));

/** Grows with every object that was found gone. */
export const expiredVersion = (): number => expiredUrls.size;

export const subscribeExpired = expiries.listen;

/** Whether an object that could not be loaded is gone; anything but a clear answer is "no". */
export async function probeExpiredUrl(url: string): Promise<boolean> {
  // A picked file that was not sent is on this device, or nowhere.
  const isPicked = url.startsWith('blob:');
  if (!isPicked && !url.includes('/object/')) return false;
  if (expiredUrls.has(url)) return true;
  const isGone = await fetch(url, { redirect: 'manual', cache: 'no-store' }).then(
    ({ status }) => status === GONE,
    () => isPicked,
  );
  if (!isGone) return false;
  expiredUrls.add(url);
  expiries.tell();
  return true;
}
