import { randomUuid } from '@/base/ids';
import { parseRecord } from '@/base/records';
import { CHAT_CONTENT_TYPES, type ImMessage } from '@/im/types';
import { customPayloadData, customTypeOf } from './customPayload';
import { CUSTOM_MESSAGE_TYPE } from './customTypes';

/** Pictures that are sent at once. */
export const IMAGE_SEND_MAX = 9;

type MediaKind = 'image' | 'video';

export function mediaKindOf({ contentType }: ImMessage): MediaKind | undefined {
  if (contentType === CHAT_CONTENT_TYPES.picture) return 'image';
  return contentType === CHAT_CONTENT_TYPES.video ? 'video' : undefined;
}

// What pictures carry in `ex`

const textIn = (ex: string, name: 'caption' | 'groupId') => {
  const value = parseRecord(ex)?.[name];
  return typeof value === 'string' ? value : '';
};

export const imageCaptionOf = ({ ex }: ImMessage): string => textIn(ex, 'caption').trim();

export const newImageGroupID = () => `grp_${randomUuid()}`;

/** What pictures that were sent together have in common; '' for all others. */
export const imageGroupIDOf = ({ contentType, ex }: ImMessage): string =>
  contentType === CHAT_CONTENT_TYPES.picture ? textIn(ex, 'groupId') : '';

/** A forwarded album is a new one: in its own chat it would melt into the original. */
export function withImageGroupID(message: ImMessage, groupId: string): ImMessage {
  const ex = parseRecord(message.ex);
  return ex && imageGroupIDOf(message) ? { ...message, ex: JSON.stringify({ ...ex, groupId }) } : message;
}

/** One picture of an album by itself, without the words that belong to all of them. */
export function withoutImageGroup(message: ImMessage): ImMessage {
  const { groupId: _, caption: __, ...ex } = parseRecord(message.ex) ?? {};
  return { ...message, ex: JSON.stringify(ex) };
}

/** Folds pictures that were sent together into the first of them, which gives the group its key. */
export function groupImageMessages(messages: readonly ImMessage[]): {
  list: ImMessage[];
  groups: Map<string, ImMessage[]>;
} {
  const runs: ImMessage[][] = [];
  let runGroupID = '';
  for (const message of messages) {
    const groupID = imageGroupIDOf(message);
    const run = runs.at(-1);
    // anybody can write somebody else's ID into a picture
    const joins = groupID && groupID === runGroupID && message.sendID === run?.[0]?.sendID;
    if (run && joins && run.length < IMAGE_SEND_MAX) run.push(message);
    else runs.push([message]);
    runGroupID = groupID;
  }
  const groups = new Map<string, ImMessage[]>();
  const list = runs.flatMap((run) => {
    const [first] = run;
    if (run.length < 2 || !first?.clientMsgID) return run;
    groups.set(first.clientMsgID, run);
    return first;
  });
  return { list, groups };
}

/** As people count them: an album is one thing. `albums`: as they stand in the chat, where others may write in between. */
export function countMessages(
  messages: readonly ImMessage[],
  albums: ReadonlyMap<string, readonly ImMessage[]> = groupImageMessages(messages).groups,
): number {
  const albumOf = new Map<string, string>();
  for (const [album, pictures] of albums) for (const { clientMsgID } of pictures) albumOf.set(clientMsgID, album);
  return new Set(messages.map(({ clientMsgID }) => albumOf.get(clientMsgID) ?? clientMsgID)).size;
}

// Stickers

/** What a sticker message says in plain text, in every language. */
export const STICKER_SUMMARY = '[sticker]';

export interface StickerPicture {
  url: string;
  width?: number;
  height?: number;
}

const sizeOf = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : undefined;

function stickerFrom({ url, width, height }: Record<string, unknown>, fallbackUrl = ''): StickerPicture | undefined {
  const address = typeof url === 'string' ? url : fallbackUrl;
  return address ? { url: address, width: sizeOf(width), height: sizeOf(height) } : undefined;
}

/** The picture of a sticker; nothing for any other message. */
export function stickerOfMessage(message: ImMessage): StickerPicture | undefined {
  if (message.contentType === CHAT_CONTENT_TYPES.face) {
    const data = message.faceElem?.data ?? '';
    return stickerFrom(parseRecord(data) ?? {}, /^(https?:|\/)/.test(data) ? data : '');
  }
  const isSticker = customTypeOf(message) === CUSTOM_MESSAGE_TYPE.Sticker;
  return isSticker ? stickerFrom(customPayloadData(message)) : undefined;
}

/** The payload of the custom message that sends a sticker. */
export function stickerMessageData(sticker: StickerPicture & { animated?: boolean }): string {
  const [width, height] = [sizeOf(sticker.width), sizeOf(sticker.height)];
  const size = width && height ? { width: Math.round(width), height: Math.round(height) } : {};
  const { url, animated } = sticker;
  return JSON.stringify({ customType: CUSTOM_MESSAGE_TYPE.Sticker, data: { url, ...size, animated } });
}

// Saving

const EXTENSION_OF_SUBTYPE: Readonly<Record<string, string>> = { jpeg: 'jpg', quicktime: 'mov' };

/** "video/quicktime; codecs=…" → "mov" */
function extensionOfType(type: string | undefined): string | undefined {
  const parts = (type ?? '').split(';', 1).join('').trim().toLowerCase().split('/');
  const subtype = parts.length > 2 ? '' : (parts.at(-1) ?? '');
  const extension = Object.hasOwn(EXTENSION_OF_SUBTYPE, subtype) ? EXTENSION_OF_SUBTYPE[subtype] : subtype;
  return /^[a-z0-9]{1,8}$/.test(extension ?? '') ? extension : undefined;
}

export function mediaSaveFileName(
  { clientMsgID, pictureElem, videoElem }: Pick<ImMessage, 'clientMsgID' | 'pictureElem' | 'videoElem'>,
  kind: MediaKind,
): string {
  const extension =
    kind === 'video'
      ? (extensionOfType(videoElem?.videoType) ?? 'mp4')
      : (extensionOfType(pictureElem?.sourcePicture?.type) ?? 'jpg');
  return `Vrelmoot_${clientMsgID.slice(-8) || 'media'}.${extension}`;
}
