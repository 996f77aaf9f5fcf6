/** Pictures of chats and people that the service worker keeps for times without a network. */
const PICTURE_CACHE = 'vrelmoot-pictures-v1';

export const openPictureCache = (): Promise<Cache> => caches.open(PICTURE_CACHE);

/** They belong to whoever was signed in. */
export async function dropPictures(): Promise<void> {
  if (typeof caches !== 'undefined') await caches.delete(PICTURE_CACHE);
}
