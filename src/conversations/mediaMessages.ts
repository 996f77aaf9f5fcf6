/*
 * Turns pictures, films, files, recordings, cards and stickers into IM messages that are ready to
 * send; the sending itself happens elsewhere. Pictures go the longest way: each is shrunk or kept
 * as an original, then all are held against the size limit, made into messages and marked as one
 * group. Shrinking may start before sending, and both share one promise per File, so work already
 * begun is picked up rather than repeated. In the desktop shell pictures, films and files reach
 * the SDK as paths, elsewhere as File objects.
 */
import { randomUuid } from '@/base/ids';
import { createLane } from '@/base/lane';
import { isDesktopShell } from '@/base/runtime';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { fileExtension } from '@/format/fileNames';
import { IMSDK } from '@/im/imsdk';
import type { ImMessage, ImPicture } from '@/im/types';
import { prepareImage } from '@/media/image';
import { isMediaProcessError } from '@/media/mediaErrors';
import {
  IMAGE_EDGES,
  IMAGE_UPLOAD_EXTENSIONS,
  readHead,
  sniffImageFormat,
  VIDEO_UPLOAD_EXTENSIONS,
} from '@/media/mediaFormats';
import { withoutCameraNotes } from '@/media/pictureMetadata';
import { desktopFilePathOf } from '@/media/upload';
import { prepareVideo } from '@/media/video';
import { newImageGroupID, STICKER_SUMMARY, type StickerPicture, stickerMessageData } from '@/messages/messageMedia';
import { encodeWaveform, withVoiceWaveform } from '@/messages/voiceWaveform';

export type MediaInput =
  | { kind: 'image'; files: File[]; original: boolean; caption?: string }
  | { kind: 'video'; file: File }
  | { kind: 'file'; file: File }
  /** `duration` in seconds, `levels` from 0 to 1 */
  | { kind: 'voice'; file: File; duration: number; levels?: number[] }
  | { kind: 'card'; userID: string; nickname: string; faceURL: string }
  | { kind: 'sticker'; sticker: StickerPicture & { animated?: boolean } };

/** Some pictures are larger than the server takes. */
export class ImagesTooLargeError extends Error {
  readonly count: number;
  constructor(count: number) {
    super(`${count} images too large`);
    this.count = count;
  }
}

/**
 * 10,485,760 bytes. It is both the limit for refusing a picture and the target size when a HEIC
 * original is converted.
 */
const IMAGE_MAX_BYTES = 10 * 1024 * 1024;
/** What the compressor may convert. */
const CHAT_IMAGE_TYPES = ['jpg', 'jpeg', 'png', 'webp', 'gif', 'heic', 'heif', 'bmp'];

/**
 * Either sign is enough: a browser may leave `type` empty for a format it doesn't know, and then
 * the extension decides.
 */
const isImageFile = ({ type, name }: File) =>
  type.startsWith('image/') || IMAGE_UPLOAD_EXTENSIONS.includes(fileExtension(name));

/**
 * Counts all the pictures over the limit before it throws, so the error can tell how many there
 * are. A picture of exactly the limit passes, and files that are not pictures pass at any size.
 */
function refuseTooLarge(files: readonly File[]): void {
  const count = files.filter((file) => isImageFile(file) && file.size > IMAGE_MAX_BYTES).length;
  if (count > 0) throw new ImagesTooLargeError(count);
}

// Pictures

interface ReadyPicture {
  file: File;
  width: number;
  height: number;
}

async function readPicture(picked: File): Promise<ReadyPicture> {
  // Rejects when the browser cannot decode the picture. That rejection is what sends an original
  // on to the compressor, and what marks a file as unreadable in prepareChatPictures.
  const bitmap = await createImageBitmap(picked);
  const { width, height } = bitmap;
  // Frees the decoded pixels at once instead of at the next garbage collection. The size has to be
  // read before, as a closed bitmap reports 0 by 0.
  bitmap.close();
  return { file: await withoutCameraNotes(picked), width, height };
}

async function shrinkPicture(file: File): Promise<ReadyPicture> {
  try {
    const options = { whitelist: CHAT_IMAGE_TYPES, ...IMAGE_EDGES, keepOriginalIfFits: true };
    const prepared = await prepareImage(file, options);
    // With no result, as after an error, the picked file goes on unshrunk. So this fails only when
    // readPicture fails too.
    if (prepared) return prepared;
  } catch (error) {
    diagLog(`messages: 图片压缩失败，按原文件发送 ${describeError(error)}`, 'warn');
  }
  return readPicture(file);
}

/**
 * Keyed by the File object, not by name or content: the same object has to be passed for preparing
 * and for sending, or the work is done twice. Being weak, the map doesn't keep dropped files in
 * memory.
 */
const compressed = new WeakMap<File, Promise<ReadyPicture>>();
const oneByOne = createLane();

/** One at a time: a decoded photo takes some 50 MB. */
function compressPicture(file: File): Promise<ReadyPicture> {
  const known = compressed.get(file);
  if (known) return known;
  const ready = oneByOne(() => shrinkPicture(file));
  // A failure is forgotten so that the next call tries again. Callers still see the rejection,
  // since they hold `ready` and not the promise that this catch returns.
  ready.catch(() => compressed.delete(file));
  compressed.set(file, ready);
  return ready;
}

/**
 * Begins while the person still looks at the pictures, so that sending them takes no time. Gives those that can't be
 * read.
 */
export async function prepareChatPictures(files: readonly File[]): Promise<File[]> {
  // allSettled keeps the order of `files`, so an index finds the result of its file, and one
  // unreadable picture doesn't hide the others.
  const pictures = await Promise.allSettled(files.map(compressPicture));
  return files.filter((_, index) => pictures[index]?.status === 'rejected');
}

/** Safari shows what other browsers cannot: it is converted in full size. */
async function originalPicture(file: File): Promise<ReadyPicture> {
  // Only HEIC needs converting here. Any other format keeps its size in pixels, and fails in
  // readPicture if it cannot be decoded.
  if (sniffImageFormat(await readHead(file), file.type, file.name) !== 'heic') return readPicture(file);
  const prepared = await prepareImage(file, { whitelist: CHAT_IMAGE_TYPES, maxBytes: IMAGE_MAX_BYTES });
  return prepared ?? readPicture(file);
}

/** An original that this browser cannot show would reach others as a broken picture: it is converted after all. */
const readyPicture = (file: File, original: boolean) =>
  original ? originalPicture(file).catch(() => compressPicture(file)) : compressPicture(file);

async function createImageMessage({ file, width, height }: ReadyPicture): Promise<ImMessage> {
  const url = URL.createObjectURL(file);
  if (isDesktopShell) {
    const { data: message } = await IMSDK.createImageMessageFromFullPath(await desktopFilePathOf(file));
    // A message made from a path gets the local object URL as its source, so that the page can
    // load the picture.
    if (message.pictureElem) message.pictureElem.sourcePicture.url = url;
    return message;
  }
  const picture: ImPicture = { uuid: randomUuid(), type: file.type, size: file.size, width, height, url };
  // One object stands for all three sizes; no smaller versions are made here.
  const pictures = { sourcePicture: picture, bigPicture: picture, snapshotPicture: picture };
  return (await IMSDK.createImageMessageByFile({ ...pictures, sourcePath: '', file })).data;
}

/** Pictures that are sent together form one group, with their caption on the last of them. */
export function withGroupEx(messages: readonly ImMessage[], caption: string): ImMessage[] {
  const text = caption.trim();
  // A single picture without a caption keeps the `ex` it came with; in all other cases `ex` is
  // replaced.
  if (messages.length === 1 && !text) return [...messages];
  const groupId = newImageGroupID();
  const groupTotal = messages.length;
  return messages.map((message, groupIndex) => {
    const own = text && groupIndex === groupTotal - 1 ? { caption: text } : {};
    // Three pictures with the caption " hi " get groupIndex 0, 1 and 2 with groupTotal 3, and only
    // index 2 carries "hi". One picture with that caption gets just {"caption":"hi"}, without
    // group fields.
    return { ...message, ex: JSON.stringify(groupTotal > 1 ? { groupId, groupTotal, groupIndex, ...own } : own) };
  });
}

async function createImageMessages(files: readonly File[], original: boolean, caption = ''): Promise<ImMessage[]> {
  const pictures: ReadyPicture[] = [];
  // One after the other on purpose: originals don't pass through the lane, so a parallel map would
  // decode all of them at once. The first picture that fails ends the whole batch before any
  // message exists.
  for (const file of files) pictures.push(await readyPicture(file, original));
  // Measures the prepared files, not the picked ones: a 14 MB photo that was shrunk to 2 MB
  // passes.
  refuseTooLarge(pictures.map(({ file }) => file));
  // Promise.all keeps the order, on which groupIndex and the place of the caption depend.
  return withGroupEx(await Promise.all(pictures.map(createImageMessage)), caption);
}

// Everything else

async function createVideoMessage(picked: File): Promise<ImMessage> {
  const file = await withoutCameraNotes(picked);
  const video = await prepareVideo(file, { whitelist: VIDEO_UPLOAD_EXTENSIONS });
  // Whole seconds, rounded down: 12.9 becomes 12, and a film of 0.6 seconds gets 0.
  const duration = Math.floor(video.duration);
  const { coverFile } = video;
  if (isDesktopShell) {
    const [videoPath, snapshotPath] = [await desktopFilePathOf(file), await desktopFilePathOf(coverFile)];
    return (await IMSDK.createVideoMessageFromFullPath({ videoPath, videoType: file.type, duration, snapshotPath }))
      .data;
  }
  const { data } = await IMSDK.createVideoMessageByFile({
    videoPath: '',
    duration,
    videoType: file.type,
    snapshotPath: '',
    videoUUID: randomUuid(),
    videoUrl: URL.createObjectURL(file),
    videoSize: file.size,
    snapshotUUID: randomUuid(),
    snapshotSize: coverFile.size,
    snapshotUrl: URL.createObjectURL(coverFile),
    snapshotWidth: video.coverWidth,
    snapshotHeight: video.coverHeight,
    snapShotType: coverFile.type,
    videoFile: file,
    snapshotFile: coverFile,
  });
  return data;
}

async function createFileMessage(picked: File): Promise<ImMessage> {
  // A picture sent as a file is never shrunk, so it can be refused before any other work.
  refuseTooLarge([picked]);
  const file = await withoutCameraNotes(picked);
  const { name: fileName, type: fileType, size: fileSize } = file;
  if (isDesktopShell) {
    return (await IMSDK.createFileMessageFromFullPath({ filePath: await desktopFilePathOf(file), fileName })).data;
  }
  const sourceUrl = URL.createObjectURL(file);
  const message = { filePath: '', fileName, file, uuid: randomUuid(), fileType, fileSize, sourceUrl };
  return (await IMSDK.createFileMessageByFile(message)).data;
}

/** A film that this browser cannot show may well run on the other side. */
function fileInstead(film: File, error: unknown): Promise<ImMessage> {
  // Only an unreadable film becomes a file message. Any other error is thrown again and rejects
  // createMediaMessages.
  if (isMediaProcessError(error) && error.code === 'videoUnreadable') return createFileMessage(film);
  throw error;
}

async function createVoiceMessage(file: File, duration: number, levels: number[] = []): Promise<ImMessage> {
  // The duration is rounded down but is at least 1: 7.9 seconds become 7, and 0.4 become 1.
  const { data: message } = await IMSDK.createSoundMessageByFile({
    uuid: randomUuid(),
    soundPath: '',
    sourceUrl: URL.createObjectURL(file),
    dataSize: file.size,
    duration: Math.max(1, Math.floor(duration)),
    soundType: file.type.includes('mp4') ? 'mp4' : 'webm',
    file,
  });
  const waveform = encodeWaveform(levels);
  // Builds on the `ex` that the message already has; without a waveform the message stays as it
  // came.
  return waveform ? { ...message, ex: withVoiceWaveform(waveform, message.ex) } : message;
}

/** The messages of an input, in the order in which they are sent. */
export async function createMediaMessages(input: MediaInput): Promise<ImMessage[]> {
  // Only pictures can give several messages, or none when `files` is empty.
  switch (input.kind) {
    case 'image':
      return createImageMessages(input.files, input.original, input.caption);
    case 'video':
      return [await createVideoMessage(input.file).catch((error) => fileInstead(input.file, error))];
    case 'file':
      return [await createFileMessage(input.file)];
    case 'voice':
      return [await createVoiceMessage(input.file, input.duration, input.levels)];
    case 'card': {
      const { userID, nickname, faceURL } = input;
      return [(await IMSDK.createCardMessage({ userID, nickname, faceURL, ex: '' })).data];
    }
    case 'sticker': {
      const data = stickerMessageData(input.sticker);
      return [(await IMSDK.createCustomMessage({ data, extension: '', description: STICKER_SUMMARY })).data];
    }
  }
}
