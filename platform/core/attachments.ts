import type { ImMessage } from '@/im/types';
import { CODE, CoreError } from './coreError';

export interface PickedFile {
  uuid: string;
  name: string;
  file: Blob;
}

/** The picked files of a message that is not sent yet. */
export interface MessageFiles {
  main: PickedFile;
  /** a video's first picture */
  cover?: PickedFile;
}

/** Gives the address of the stored file. */
export type UploadFile = (picked: PickedFile) => Promise<string>;

const isUploaded = (url: string) => url !== '' && !url.startsWith('blob:');

/** Only the page that picked a file can read it by its local URL. */
export function hasLocalMedia({ pictureElem, videoElem, soundElem, fileElem }: ImMessage): boolean {
  const urls = [pictureElem?.sourcePicture.url, videoElem?.videoUrl, soundElem?.sourceUrl, fileElem?.sourceUrl];
  return urls.some((url) => url !== undefined && !isUploaded(url));
}

function withAddresses(message: ImMessage, url: string, snapshotUrl: string): ImMessage {
  const { pictureElem, videoElem, soundElem, fileElem } = message;
  if (pictureElem) {
    const { sourcePicture, bigPicture, snapshotPicture } = pictureElem;
    return {
      ...message,
      pictureElem: {
        sourcePicture: { ...sourcePicture, url },
        bigPicture: { ...bigPicture, url },
        snapshotPicture: { ...snapshotPicture, url },
      },
    };
  }
  if (videoElem) return { ...message, videoElem: { ...videoElem, videoUrl: url, snapshotUrl } };
  if (soundElem) return { ...message, soundElem: { ...soundElem, sourceUrl: url } };
  if (fileElem) return { ...message, fileElem: { ...fileElem, sourceUrl: url } };
  return message;
}

const addresses = new WeakMap<PickedFile, string>();

/** What has arrived is not sent anew because something after it got lost: a film may take minutes. */
async function uploadOnce(picked: PickedFile, upload: UploadFile): Promise<string> {
  const url = addresses.get(picked) ?? (await upload(picked));
  addresses.set(picked, url);
  return url;
}

/** The message with its files uploaded and their addresses in place. */
export async function uploadAttachments(
  message: ImMessage,
  files: MessageFiles | undefined,
  upload: UploadFile,
): Promise<ImMessage> {
  if (!hasLocalMedia(message)) return message;
  if (!files) throw new CoreError(CODE.UploadExpired, 'the picked file is gone');
  const url = await uploadOnce(files.main, upload);
  return withAddresses(message, url, files.cover ? await uploadOnce(files.cover, upload) : '');
}

/** The message of an earlier page, with addresses by which this one can show its files. */
export const withLocalAddresses = (message: ImMessage, { main, cover }: MessageFiles): ImMessage =>
  withAddresses(message, URL.createObjectURL(main.file), cover ? URL.createObjectURL(cover.file) : '');
