/*
 * Carries out what the plus panel offers, and sends pasted and captured files too, with `PlusChat`
 * as the link back to the composer. `ENTRIES` pairs each item with its action and the chats that
 * offer it. Photos are only handed to `openImages`; videos, files and cards end in `sendMedia`,
 * while games and money have senders of their own. A quick reply sends nothing and changes the
 * text in the field.
 */
import { Camera, FileIcon, Film, IdCard, Image, type LucideIcon, Zap } from 'lucide-react';
import { openPicker } from '@/components/picker/pickerRegistry';
import type { SendTarget } from '@/conversations/buildMessages';
import { type SendInput, sendChatMessage } from '@/conversations/sendChatMessage';
import { reportTyping } from '@/conversations/typing';
import type { ChatSubject } from '@/conversations/useChatSubject';
import { fileExtension } from '@/format/fileNames';
import { t, tMobile } from '@/i18n/i18n';
import { armCameraCapture, clearCameraCaptureArm } from '@/media/cameraMarks';
import { onCameraDenied } from '@/media/cameraRestore';
import { UPLOAD_ACCEPT, UPLOAD_EXTENSIONS, VIDEO_UPLOAD_EXTENSIONS, withUsualEnding } from '@/media/mediaFormats';
import { captureMedia, pickFiles, pickMedia } from '@/media/pickMedia';
import { saveWithToast } from '@/media/saveWithToast';
import type { ChatKind } from '@/messages/chatKind';
import { publicNameOf } from '@/store/displayNames';
import { showConfirm, showToast } from '@/ui/feedback';
import { DiceIcon, PacketIcon, RpsIcon, TransferIcon } from '@/ui/Icons';
import { runMoneySend } from '@/wallet/runMoneySend';
import { IMAGE_PICK_EXTENSIONS } from './ImageSendSheet';
import { pickQuickReply } from './QuickReplySheet';
import { sendGame } from './sendGame';

const MB = 1024 * 1024;
/**
 * Exactly 100 * 1024 * 1024 = 104857600 bytes still pass; one byte more is too large.
 */
const ATTACH_MAX_MB = 100;

/** The chat that the actions send to. */
export interface PlusChat {
  subject: ChatSubject;
  target: SendTarget;
  /** shows photos before they are sent */
  openImages: (files: File[]) => void;
  /** puts a text into the field, in place of what was there */
  replaceText: (text: string) => void;
  /** called when something was sent or refused */
  onSent: () => void;
}

/** Sends anything but photos and text, and says why when it cannot be sent. */
export async function sendMedia({ target, onSent }: PlusChat, input: SendInput): Promise<void> {
  // A refusal comes back as a result. Reasons other than the two below get no toast here, and the
  // steps after them run in every case.
  const result = await sendChatMessage(target, input);
  if (!result.ok && result.reason === 'createFailed') showToast(tMobile('chat.sendFailed'), 'error');
  if (!result.ok && result.reason === 'tooLarge') {
    showToast(tMobile('imageSend.tooLarge', { count: result.tooLargeCount }), 'error');
  }
  onSent();
  reportTyping(target.conversationID, false);
}

/** A picked or captured file: a video is sent, a photo is looked at first. */
export async function sendCaptured(chat: PlusChat, file: File): Promise<void> {
  // Goes by the MIME type, not the name: whatever is not `video/`, an empty type included, is
  // shown as a photo.
  if (!file.type.startsWith('video/')) chat.openImages([file]);
  else if (isTooLarge(file)) await offerToKeep(file);
  else await sendMedia(chat, { kind: 'video', file });
}

const isTooLarge = ({ size }: File) => size > ATTACH_MAX_MB * MB;

/** What was filmed from here lies in no album. */
async function offerToKeep(film: File): Promise<void> {
  const title = tMobile('uirComposeVideoSizeExceeded');
  if (!(await showConfirm({ title, okText: tMobile('viewer.saveToGallery') }))) return;
  // The URL keeps the film available until it is revoked, so that must wait for the save to
  // finish.
  const url = URL.createObjectURL(film);
  await saveWithToast(url, 'video');
  URL.revokeObjectURL(url);
}

/**
 * For a video from the album or one that was dropped: it exists elsewhere, so one that is too
 * large is refused without the offer to save it.
 */
async function sendVideo(chat: PlusChat, file: File): Promise<void> {
  if (isTooLarge(file)) showToast(tMobile('uirComposeVideoSizeExceeded'), 'error');
  else await sendMedia(chat, { kind: 'video', file });
}

async function sendFile(chat: PlusChat, file: File): Promise<void> {
  // The ending is checked before the size, so a file that fails both is told about its type.
  if (!UPLOAD_EXTENSIONS.includes(fileExtension(file.name))) showToast(t('errCode.fileTypeNotAllowed'), 'error');
  else if (isTooLarge(file)) showToast(tMobile('sendFileSizeLimit', { v1: ATTACH_MAX_MB }), 'error');
  else await sendMedia(chat, { kind: 'file', file });
}

/** Pasted or dropped files: photos are looked at first, all else is sent. */
export async function sendDropped(chat: PlusChat, dropped: readonly File[]): Promise<void> {
  // Comes first because the sorting below goes by the ending of the name. From here on use
  // `files`, not `dropped`.
  const files = await Promise.all(dropped.map(withUsualEnding));
  const isOneOf = (extensions: readonly string[]) => (file: File) => extensions.includes(fileExtension(file.name));
  const photos = files.filter(isOneOf(IMAGE_PICK_EXTENSIONS));
  // All photos open in one call, and the loop goes on to send the rest without waiting for them.
  if (photos.length > 0) chat.openImages(photos);
  for (const file of files) {
    if (photos.includes(file)) continue;
    // Awaited one by one, which keeps the order in which they were dropped. What is neither photo
    // nor video goes to `sendFile`, which may still refuse it.
    await (isOneOf(VIDEO_UPLOAD_EXTENSIONS)(file) ? sendVideo : sendFile)(chat, file);
  }
}

async function capture(chat: PlusChat): Promise<void> {
  // The mark names the chat before the camera opens and is cleared once a result, even an empty
  // one, is back.
  armCameraCapture(chat.target.conversationID);
  const stopListening = onCameraDenied(() => showToast(tMobile('chat.cameraDenied'), 'error'));
  // `finally` takes the listener off after a failure too; otherwise a later denial would show one
  // toast for each listener left behind.
  const [file] = await captureMedia().finally(stopListening);
  clearCameraCaptureArm();
  if (file) await sendCaptured(chat, file);
}

async function pickVideo(chat: PlusChat): Promise<void> {
  const [file] = await pickMedia({ kind: 'video', source: 'album', whitelist: VIDEO_UPLOAD_EXTENSIONS });
  if (file) await sendVideo(chat, file);
}

async function pickFile(chat: PlusChat): Promise<void> {
  const [file] = await pickFiles({ accept: UPLOAD_ACCEPT });
  if (file) await sendFile(chat, file);
}

async function pickPhotos({ openImages }: PlusChat): Promise<void> {
  const files = await pickMedia({ kind: 'image', source: 'album', whitelist: IMAGE_PICK_EXTENSIONS, multiple: true });
  // An empty list, as after a cancelled choice, must not open the view.
  if (files.length > 0) openImages(files);
}

/** Nobody is sent their own card. */
async function pickCard(chat: PlusChat): Promise<void> {
  // When the target has no `userID`, nobody is left out of the picker.
  const { userID: peerID } = chat.target;
  const picked = await openPicker({
    scene: 'card',
    excludeIDs: peerID ? [peerID] : [],
    cardReceiver: chat.subject.title,
  });
  // No result and an empty one both leave `person` undefined, and nothing is sent.
  const [person] = picked ?? [];
  if (!person) return;
  const { id: userID, faceURL = '' } = person;
  // Never the name that the user gave the person: others read it.
  await sendMedia(chat, { kind: 'card', userID, nickname: publicNameOf({ userID }), faceURL });
}

/**
 * `play('dice')` does not play yet: it returns the `run` of an entry, with the game fixed.
 */
const play =
  (game: 'dice' | 'rps') =>
  async ({ target, onSent }: PlusChat): Promise<void> => {
    const outcome = await sendGame(target.conversationID, game);
    if (outcome === 'failed') showToast(tMobile('sendFailed'), 'error');
    // Unlike `sendMedia`, this calls `onSent` only when something was sent, not after a failure.
    if (outcome === 'sent') onSent();
  };

/** The way in which money is sent to this chat. */
const sendMoney =
  (mode: 'packet' | 'transfer') =>
  async ({ subject, onSent }: PlusChat): Promise<void> => {
    const { groupID, targetUserID = '', title, faceURL = '' } = subject;
    const peer = { userID: targetUserID, nickname: title, faceURL };
    // A group ID decides the scene. Without one the chat counts as a single person, with empty
    // strings for a missing ID or picture.
    const isSent = await runMoneySend(groupID ? { mode, scene: 'group', groupID } : { mode, scene: 'single', peer });
    if (isSent) onSent();
  };

interface PlusEntry {
  /**
   * Serves as the React key and as `data-plus` on the button, so it must be unique.
   */
  id: string;
  Icon: LucideIcon;
  labelKey: string;
  /** missing: in every chat */
  isOffered?: (kind: ChatKind, isOperator: boolean) => boolean;
  run: (chat: PlusChat) => Promise<void>;
}

/**
 * Names the one kind that is left out, so a further kind of chat would be offered these entries at
 * once.
 */
const isWithOthers = (kind: ChatKind) => kind !== 'saved';
const isWithOne = (kind: ChatKind) => kind === 'single';

/** In the order of the panel. */
const ENTRIES: readonly PlusEntry[] = [
  { id: 'photo', Icon: Image, labelKey: 'uirChatPlusPhoto', run: pickPhotos },
  { id: 'camera', Icon: Camera, labelKey: 'uirChatPlusCamera', run: capture },
  { id: 'video', Icon: Film, labelKey: 'uirChatPlusVideo', run: pickVideo },
  { id: 'file', Icon: FileIcon, labelKey: 'file', run: pickFile },
  { id: 'card', Icon: IdCard, labelKey: 'uirChatPlusCard', run: pickCard },
  { id: 'redPacket', Icon: PacketIcon, labelKey: 'redPacket', isOffered: isWithOthers, run: sendMoney('packet') },
  { id: 'transfer', Icon: TransferIcon, labelKey: 'transfer', isOffered: isWithOne, run: sendMoney('transfer') },
  { id: 'dice', Icon: DiceIcon, labelKey: 'dice', isOffered: isWithOthers, run: play('dice') },
  { id: 'rps', Icon: RpsIcon, labelKey: 'uirChatPlusRps', isOffered: isWithOthers, run: play('rps') },
  {
    id: 'quickReply',
    Icon: Zap,
    labelKey: 'quickReply',
    // Both must hold: even an operator does not get it in a 'saved' chat.
    isOffered: (kind, isOperator) => isOperator && isWithOthers(kind),
    // Resolves as soon as the sheet is open, not when a reply is chosen; the choice arrives later
    // through `replaceText`.
    run: async ({ replaceText }) => pickQuickReply(replaceText),
  },
];

/** What the plus panel offers in a chat. */
export const plusPanelEntries = (kind: ChatKind, isOperator: boolean) =>
  ENTRIES.filter(({ isOffered }) => isOffered?.(kind, isOperator) ?? true);
