import { desktopInvoke } from '@/base/desktopIpc';
import { VrelMediaStore } from '@/base/plugins';
import { desktopShell, isAndroidShell } from '@/base/runtime';
import { toBase64 } from '@/base/toBase64';
import { safeFileName } from '@/format/fileNames';
import { isAllowedMediaUrl } from '@/format/mediaOrigin';
import { downloadViaBrowser } from './download';

/** The desktop shell did not save the file. */
class SaveMediaError extends Error {
  override readonly name = 'SaveMediaError';
  readonly code: string;
  constructor(code: string) {
    super(`saveMedia ${code}`);
    this.code = code;
  }
}

const isInlineUrl = (url: string) => /^(blob|data):/i.test(url);

/** Addresses come from messages: only our own media hosts, and what is on this device already, are handed on. */
export const maySaveMedia = (url: string): boolean => isInlineUrl(url) || isAllowedMediaUrl(url);

/** The phone's gallery fetches by address what it can reach; the rest goes over as text. */
async function galleryPayload(url: string, fileName: string) {
  if (!isInlineUrl(url)) return { url, fileName };
  const blob = await (await fetch(url)).blob();
  return { data: await toBase64(blob), mimeType: blob.type, fileName };
}

async function saveMediaToDevice(url: string, fileName: string): Promise<void> {
  if (!desktopShell()) {
    await downloadViaBrowser(url, fileName);
    return;
  }
  const answer = (await desktopInvoke('attachment:saveAs', { url, fileName })) as
    | { ok?: boolean; code?: string }
    | undefined;
  if (!answer?.ok) throw new SaveMediaError(answer?.code ?? 'UNKNOWN');
}

/** Into the photo library of a phone, else among the downloads. Check addresses with `maySaveMedia` first. */
export async function saveChatMedia(url: string, { kind, name }: { kind: 'image' | 'video'; name: string }) {
  const fileName = safeFileName(name, kind === 'video' ? 'video.mp4' : 'image.jpg');
  if (!isAndroidShell) {
    await saveMediaToDevice(url, fileName);
    return;
  }
  const payload = await galleryPayload(url, fileName);
  await (kind === 'video' ? VrelMediaStore.saveVideo(payload) : VrelMediaStore.saveImage(payload));
}
