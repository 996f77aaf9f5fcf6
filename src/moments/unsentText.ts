import { HOUR_MS } from '@/base/durations';
import { newOperationID } from '@/base/ids';
import { localKeysLike, readLocal, readLocalList, removeLocal, writeLocal } from '@/base/storage';
import { selfUserID } from '@/store/useUserStore';

const textKeyOf = (target: string) => `vrel:momenttext:${selfUserID()}:${target}` as const;
const requestKeyOf = (target: string) => `vrel:momentrequest:${selfUserID()}:${target}` as const;

/** Of the post that is being written; the others are those of comments. */
export const NEW_POST = 'post';

/** What somebody has begun to write there is found again until it is sent or discarded. */
export const unsentText = (target: string): string => readLocal(textKeyOf(target)) ?? '';

export function keepUnsentText(target: string, text: string): void {
  if (text.trim()) {
    writeLocal(textKeyOf(target), text);
  } else {
    removeLocal(textKeyOf(target));
    endRequest(target);
  }
}

/** Whoever sends the same words later than that says them anew. */
const SAME_FOR_MS = 12 * HOUR_MS;

/**
 * What is sent again keeps its request ID until `endRequest`, also when the page has begun anew before an answer came: so it
 * is not there twice. What has been deleted since (`isGone`) is said anew.
 */
export async function sendOnce(
  target: string,
  content: string,
  send: (requestID: string) => Promise<unknown>,
  isGone: (error: unknown) => boolean,
): Promise<void> {
  const key = requestKeyOf(target);
  const [sent, sentID, sentAt] = readLocalList(key);
  if (sent === content && typeof sentID === 'string' && Date.now() - Number(sentAt) < SAME_FOR_MS) {
    try {
      await send(sentID);
      return;
    } catch (error) {
      if (!isGone(error)) throw error;
    }
  }
  const requestID = newOperationID();
  writeLocal(key, JSON.stringify([content, requestID, Date.now()]));
  await send(requestID);
}

/** It has arrived, or is discarded: the same words are new ones from now on. */
export const endRequest = (target: string) => removeLocal(requestKeyOf(target));

/** What is deleted may be said again, though some servers do nothing more for the ID that it came with. */
export const endAllRequests = () => localKeysLike(requestKeyOf('*')).forEach(removeLocal);
