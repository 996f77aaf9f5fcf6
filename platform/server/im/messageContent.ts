/*
 * Turns the element of an outgoing message into the JSON text that is stored. The content type
 * picks a reader, whose schema checks the one matching field; a finishing step then passes media
 * paths through the ownership check and replaces names and faces that the server knows better.
 * Custom messages carry JSON inside JSON and branch once more by their own type. Refusals are
 * thrown as ImError, so a caller gets either finished content or an exception.
 */
import type { MessageContents, OutgoingMessage } from '@platform/wire';
import { z } from 'zod';
import { fieldsOf, parseRecord } from '@/base/records';
import { CHAT_CONTENT_TYPES, type ImMessage } from '@/im/types';
import { CUSTOM_MESSAGE_TYPE } from '@/messages/customTypes';
import { CODE } from './codes';
import { type CustomPayload, checkForwarded, isForClients, isOfType, parseCustom } from './customTypes';
import { hasFriend } from './friends';
import { groupRow } from './groups';
import type { Im } from './im';
import { ImError } from './imError';
import {
  type Forwarder,
  forwarded,
  historyElement,
  historyOf,
  innerMessage,
  quoted,
  withoutFields,
} from './innerMessages';
import { requireOwnPath, withOwnMedia } from './ownMedia';
import { existingUser } from './users';

/** Hundreds of forwarded messages. A chat reads the newest twenty before it opens: with longer ones that takes seconds. */
const SIZE_LIMIT = 256 * 1024;
/** What no forwarded message is shown by. */
const NOT_FORWARDED = ['serverMsgID', 'senderPlatformID', 'conversationID', 'localEx', 'attachedInfoElem'];
/** What others would not believe, or should not know. */
const ONLY_FOR_ONESELF = ['recvID', 'senderFaceUrl', 'originalMsg'];
/**
 * Applies to each of the two lists of a mention separately; a longer list is refused, not cut.
 */
const MENTIONED_MAX = 1000;

/**
 * The defaults fill in only what is missing: null or a value of another type still makes the whole
 * element malformed.
 */
const text = z.string().default('');
const number = z.number().default(0);
/**
 * Up to one day, both ends included.
 */
const seconds = z.number().min(0).max(86_400).default(0);
const picture = z.object({ uuid: text, type: text, size: number, width: number, height: number, url: text });

type Reader = (message: OutgoingMessage, sending: Forwarder) => object;

/** Reads one element as the app expects it and leaves out everything else. */
function element<T extends object>(
  field: keyof ImMessage,
  schema: z.ZodType<T>,
  finish: (value: T, sending: Forwarder) => object = (value) => value,
): Reader {
  // Zod objects drop keys that the schema does not name, so a field has to be added there before
  // it can reach the stored text. Without a finishing step the parsed value is stored as it is.
  return (message, sending) => {
    const { success, data } = schema.safeParse(message[field]);
    if (!success) throw new ImError(CODE.badArgument, `malformed ${field}`);
    return finish(data, sending);
  };
}

/**
 * Also the list of what clients may send, since isSendable looks for its keys: adding an entry
 * opens that type to them. In pictures, prefault({}) sends a missing size through the schema, so
 * it comes out with empty texts and zeros, and its empty url then skips the path check.
 */
const READERS: Record<keyof MessageContents, Reader> = {
  101: element('textElem', z.object({ content: z.string() })),
  102: element(
    'pictureElem',
    z.object({ sourcePicture: picture, bigPicture: picture.prefault({}), snapshotPicture: picture.prefault({}) }),
    ({ sourcePicture, bigPicture, snapshotPicture }, { im }) => ({
      sourcePicture: { ...sourcePicture, url: requireOwnPath(im, sourcePicture.url) },
      bigPicture: { ...bigPicture, url: bigPicture.url && requireOwnPath(im, bigPicture.url) },
      snapshotPicture: { ...snapshotPicture, url: snapshotPicture.url && requireOwnPath(im, snapshotPicture.url) },
    }),
  ),
  103: element(
    'soundElem',
    z.object({ uuid: text, sourceUrl: text, duration: seconds, dataSize: number, soundType: text }),
    (sound, { im, senderID }) => {
      const sourceUrl = requireOwnPath(im, sound.sourceUrl);
      // Only the uploader may send a recording, except for admins. The lookup uses the path that
      // requireOwnPath returned, not the text from the client.
      if (im.host.uploadedBy(sourceUrl) !== senderID && !im.host.isAdmin(senderID)) {
        throw new ImError(CODE.voiceNotForwardable, 'somebody else spoke this');
      }
      return { ...sound, sourceUrl };
    },
  ),
  104: element(
    'videoElem',
    z.object({
      videoUrl: text,
      videoType: text,
      videoSize: number,
      duration: seconds,
      snapshotUrl: text,
      snapshotWidth: number,
      snapshotHeight: number,
      snapshotType: text,
    }),
    (video, { im }) => ({
      ...video,
      videoUrl: requireOwnPath(im, video.videoUrl),
      snapshotUrl: video.snapshotUrl && requireOwnPath(im, video.snapshotUrl),
    }),
  ),
  105: element(
    'fileElem',
    z.object({ sourceUrl: text, fileName: text, fileSize: number, fileType: text }),
    (file, { im }) => ({ ...file, sourceUrl: requireOwnPath(im, file.sourceUrl) }),
  ),
  106: element(
    'atTextElem',
    z.object({
      text: z.string(),
      atUserList: z.array(z.string()).max(MENTIONED_MAX).default([]),
      atUsersInfo: z
        .array(z.object({ atUserID: z.string(), groupNickname: text }))
        .max(MENTIONED_MAX)
        .default([]),
    }),
    (mention) => ({ ...mention, isAtSelf: false }),
  ),
  107: element('mergeElem', historyElement, (history, forwarder) => {
    const { im, senderID, toSelf } = forwarder;
    // The checks see the messages as they were sent, before the next step cuts fields from them.
    // Five field names are cut for a chat with oneself, eight for any other.
    for (const message of history.multiMessage) checkForwarded(message, { toSelf, byAdmin: im.host.isAdmin(senderID) });
    const shown = withoutFields(history, toSelf ? NOT_FORWARDED : [...NOT_FORWARDED, ...ONLY_FOR_ONESELF]);
    return withOwnMedia(im, historyOf(shown, forwarder));
  }),
  108: element(
    'cardElem',
    z.object({ userID: z.string(), nickname: text, faceURL: text, ex: text }),
    (card, sending) => ({ ...card, ...faceOf(sending, card.userID) }),
  ),
  109: element('locationElem', z.object({ description: z.string() })),
  110: element('customElem', z.object({ data: z.string(), extension: text, description: text }), readCustom),
  114: element(
    'quoteElem',
    z.object({ text: z.string(), quoteMessage: innerMessage }),
    ({ text, quoteMessage }, forwarder) =>
      withOwnMedia(forwarder.im, { text, quoteMessage: quoted(quoteMessage, forwarder) }),
  ),
  115: element('faceElem', z.object({ data: z.string() }), (face, { im }) => {
    // The data is either a JSON record with a url or the bare path itself. A record is stored
    // whole after its url was checked; a bare path is replaced by the checked one.
    const sticker = parseRecord(face.data);
    const path = requireOwnPath(im, sticker ? String(sticker.url) : face.data);
    return sticker ? withOwnMedia(im, face) : { data: path };
  }),
};

/** Cards show people and groups as they are, not as whoever sends the card writes them. */
function faceOf({ im, senderID }: Forwarder, userID: unknown) {
  // The ID may come from unchecked custom data, so anything but a string counts as an unknown
  // user.
  const user = typeof userID === 'string' ? existingUser(im, userID) : undefined;
  // a card of every number would tell whom each of them belongs to
  if (!user || !hasFriend(im, senderID, user.userID)) im.budgets.requireKnowing(senderID);
  // An unknown user is counted against the sender, yet the card is still written, with empty name
  // and face in place of what the sender wrote.
  if (!user) im.budgets.noteUnknown(senderID, 1);
  return { nickname: user?.nickname ?? '', faceURL: user?.faceURL ?? '' };
}

function groupFaceOf(im: Im, token: unknown) {
  const groupID = typeof token === 'string' ? im.host.groupBehind(token) : null;
  // A token that is no string, or leads to no group, gives two empty texts. These too overwrite
  // what the sender put on the card.
  const { groupName = '', faceURL = '' } = (groupID && groupRow(im, groupID)) || {};
  return { groupName, faceURL };
}

/**
 * A collected message returns early with its original rewritten; the other types go on to the end,
 * where cards get their true faces.
 */
function readCustom(custom: MessageContents[110], sending: Forwarder): MessageContents[110] {
  const { im, senderID, toSelf } = sending;
  const parsed = parseCustom(custom.data);
  if (!parsed) throw new ImError(CODE.badArgument, 'malformed custom data');
  if (!isForClients(parsed)) throw new ImError(CODE.noPermission, 'only the server posts this');
  const { payload } = parsed;
  if (isOfType(parsed, CUSTOM_MESSAGE_TYPE.Collected)) {
    // in any other chat it would speak in the name of whom its sender likes
    if (!toSelf) throw new ImError(CODE.notForwardable, 'only for oneself');
    checkForwarded(payload.originalMsg, { toSelf, byAdmin: im.host.isAdmin(senderID) });
    const original = innerMessage.safeParse(payload.originalMsg).data;
    const kept = original && { ...payload, originalMsg: forwarded(original, sending) };
    return withOwnMedia(im, kept ? { ...custom, data: JSON.stringify(kept) } : custom);
  }
  if (isOfType(parsed, CUSTOM_MESSAGE_TYPE.Sticker)) {
    // Only the check matters here: the parsed copy is dropped and the payload goes on unchanged.
    const sticker = z.looseObject({ url: z.string() }).safeParse(payload.data).data;
    if (!sticker) throw new ImError(CODE.badArgument, 'malformed sticker');
    requireOwnPath(im, sticker.url);
  }
  const data = fieldsOf(payload.data);
  // The type is tested first, so faceOf, which can use up the sender's budget, runs only for
  // personal cards. For other types the result is false.
  const face =
    (isOfType(parsed, CUSTOM_MESSAGE_TYPE.PersonalCard) && faceOf(sending, data.userID)) ||
    (isOfType(parsed, CUSTOM_MESSAGE_TYPE.GroupInviteCard) && groupFaceOf(im, data.token));
  // The face is spread last so that it wins over the sender's fields. Without one the data text is
  // not serialized again.
  const shown = face ? { ...custom, data: JSON.stringify({ ...payload, data: { ...data, ...face } }) } : custom;
  return withOwnMedia(im, shown);
}

/** JSON text of the element as it is stored; whatever is malformed or not the sender's to send is refused. */
export function readContent(
  message: OutgoingMessage,
  sending: Forwarder,
): { content: string; custom: CustomPayload | null } {
  const { contentType } = message;
  // Must come before the lookup: type 111, for example, has no reader, and calling it would fail
  // with a TypeError instead of this refusal.
  if (!isSendable(contentType)) throw new ImError(CODE.noPermission, 'not for clients');
  const value = READERS[contentType](message, sending);
  const content = JSON.stringify(value);
  // Measured on the finished text, after fields were cut or replaced. The length counts UTF-16
  // units, not bytes: 262,144 still pass.
  if (content.length > SIZE_LIMIT) throw new ImError(CODE.tooLarge, 'too large');
  // Taken from the finished value, so the caller gets the payload as it is stored and not as it
  // was sent.
  const data = contentType === CHAT_CONTENT_TYPES.custom && 'data' in value ? String(value.data) : '';
  return { content, custom: data ? parseCustom(data) : null };
}

const isSendable = (contentType: number): contentType is keyof MessageContents => Object.hasOwn(READERS, contentType);
