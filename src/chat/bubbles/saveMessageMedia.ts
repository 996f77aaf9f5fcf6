import { useSyncExternalStore } from 'react';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { safeDownloadName } from '@/format/fileNames';
import { resolveImageUrl, resolveMediaUrl } from '@/format/mediaUrl';
import { tMobile } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { maySaveMedia, saveChatMedia } from '@/media/saveMedia';
import { expiredVersion, isMediaExpired, probeExpiredUrl, subscribeExpired } from '@/messages/mediaExpiry';
import { mediaKindOf, mediaSaveFileName } from '@/messages/messageMedia';
import { showToast } from '@/ui/feedback';

// Media that the server no longer has

/** Looks again whenever a file was found gone. */
export function useMediaExpired(message: ImMessage): boolean {
  useSyncExternalStore(subscribeExpired, expiredVersion);
  return isMediaExpired(message);
}

/** Asks whether a file that could not be loaded is gone for good; every bubble that shows it then says so. */
export function probeMediaOnFailure(url: string | undefined): void {
  void probeExpiredUrl(resolveMediaUrl(url));
}

// Saving

type SaveResult = 'saved' | 'denied' | 'failed' | 'unsupported';

/** The picture or video itself, in full size. */
export function mediaUrlOf({ pictureElem, videoElem }: ImMessage): string {
  const url = videoElem ? videoElem.videoUrl : pictureElem?.sourcePicture?.url || pictureElem?.bigPicture?.url;
  return resolveImageUrl(url, { use: 'original' });
}

const isRefusal = (error: unknown) => (error as { code?: unknown } | null)?.code === 'PERMISSION_DENIED';

async function saveMessageMedia(message: ImMessage): Promise<SaveResult> {
  const kind = mediaKindOf(message);
  const url = mediaUrlOf(message);
  if (!kind || !url || isMediaExpired(message)) return 'unsupported';
  try {
    if (!maySaveMedia(url)) throw new Error('not one of our media');
    await saveChatMedia(url, { kind, name: safeDownloadName(url, mediaSaveFileName(message, kind)) });
    return 'saved';
  } catch (error) {
    diagLog(`media: ${kind} not saved ${describeError(error)}`, 'warn');
    return isRefusal(error) ? 'denied' : 'failed';
  }
}

/** Says how it went once for all of them. */
export async function saveToAlbumWithToast(messages: readonly ImMessage[]): Promise<void> {
  const results = [];
  for (const message of messages) results.push(await saveMessageMedia(message));
  const result = results.find((one) => one !== 'saved') ?? 'saved';
  if (result === 'saved') showToast(tMobile('uirChatSavedToAlbum'), 'success');
  else showToast(tMobile(result === 'denied' ? 'uirChatSavePermissionDenied' : 'uirChatSaveFailed'), 'error');
}
