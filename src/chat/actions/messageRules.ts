import { type ImMessage, CHAT_CONTENT_TYPES as TYPE } from '@/im/types';
import type { ChatKind } from '@/messages/chatKind';
import { collectedOriginalOf, customTypeOf } from '@/messages/customPayload';
import { CUSTOM_MESSAGE_TYPE as CUSTOM } from '@/messages/customTypes';
import { isMediaExpired } from '@/messages/mediaExpiry';
import { type BubbleKind, bubbleKindOf } from '@/messages/registry';

// What a message is

const isOneOf = (types: readonly unknown[], value: unknown) => types.includes(value);

/** Lines that nobody wrote have no menu. */
const MENULESS_BUBBLE_KINDS: readonly BubbleKind[] = ['none', 'systemTip', 'localHint'];
const UNSELECTABLE_BUBBLE_KINDS: readonly BubbleKind[] = [...MENULESS_BUBBLE_KINDS, 'officialNotice'];

export const isSelectableMessage = (message: ImMessage): boolean =>
  !UNSELECTABLE_BUBBLE_KINDS.includes(bubbleKindOf(message));

const MONEY_OR_INVITE_TYPES = [CUSTOM.RedPacket, CUSTOM.Transfer, CUSTOM.GroupInviteCard];

/** Such a card belongs to the chat it was sent to, also when somebody saved it. */
export function isMoneyOrInviteMessage(message: ImMessage): boolean {
  if (isOneOf(MONEY_OR_INVITE_TYPES, customTypeOf(message))) return true;
  const original = collectedOriginalOf(message);
  return original !== undefined && isMoneyOrInviteMessage(original);
}

const MEDIA_TYPES = [TYPE.picture, TYPE.voice, TYPE.video, TYPE.file];

/** The file of the message, or of the one it wraps, is gone from the server. */
export function isMenuMediaExpired(message: ImMessage): boolean {
  const original = collectedOriginalOf(message) ?? message;
  return isOneOf(MEDIA_TYPES, original.contentType) && isMediaExpired(original);
}

// What may be done with it

const FORWARDABLE_TYPES = [
  TYPE.text,
  TYPE.picture,
  TYPE.video,
  TYPE.file,
  TYPE.atText,
  TYPE.merge,
  TYPE.card,
  TYPE.quote,
];
const TEXT_TYPES = [TYPE.text, TYPE.atText, TYPE.quote];
const PRIVILEGED_COPY_TYPES = [TYPE.picture, TYPE.video, TYPE.file, TYPE.card, TYPE.custom];

export function canForwardMessage(message: ImMessage, privileged: boolean): boolean {
  if (message.contentType === TYPE.voice) return privileged;
  if (isOneOf(FORWARDABLE_TYPES, message.contentType)) return true;
  const original = collectedOriginalOf(message);
  return original ? canForwardMessage(original, privileged) : customTypeOf(message) === CUSTOM.Sticker;
}

export function canCopyMessage(message: ImMessage, privileged: boolean): boolean {
  const { contentType } = collectedOriginalOf(message) ?? message;
  return isOneOf(TEXT_TYPES, contentType) || (privileged && isOneOf(PRIVILEGED_COPY_TYPES, contentType));
}

const canSaveMedia = ({ contentType }: ImMessage): boolean =>
  contentType === TYPE.picture || contentType === TYPE.video;

const canAddToStickers = (message: ImMessage): boolean =>
  message.contentType === TYPE.picture || customTypeOf(message) === CUSTOM.Sticker;

/** Call records and money are never pinned; in groups only owner and admins pin. */
export function canPinMessage(kind: ChatKind, groupManager: boolean, message: ImMessage): boolean {
  if (customTypeOf(message) === CUSTOM.CallRecord || isMoneyOrInviteMessage(message)) return false;
  if (kind === 'group') return groupManager;
  return kind === 'saved' || kind === 'single';
}

/** The server lets nobody else take pins away. */
export const canUnpin = (kind: ChatKind, groupManager: boolean): boolean => kind !== 'group' || groupManager;

// The menu

export type MessageAction =
  | 'copy'
  | 'reply'
  | 'forward'
  | 'collect'
  | 'addToStickers'
  | 'pin'
  | 'unpin'
  | 'save'
  | 'select'
  | 'edit'
  | 'silentForward'
  | 'delete'
  | 'deleteBoth';

export interface MessageMenuInput {
  msg: ImMessage;
  kind: ChatKind;
  isSelf: boolean;
  /** the server has it */
  isPersisted: boolean;
  isPinned: boolean;
  caps: { privileged: boolean; groupManager: boolean };
  /** where it was pressed; the chat itself when absent */
  surface?: 'pinnedList';
  mediaExpired: boolean;
}

/** What the menu of a message offers to this person in this chat, in its order; no menu when empty. */
export function messageMenuActions(input: MessageMenuInput): MessageAction[] {
  const { msg, kind, isSelf, isPinned, mediaExpired } = input;
  const { privileged, groupManager } = input.caps;
  if (kind === 'official' || !input.isPersisted) return [];
  if (MENULESS_BUBBLE_KINDS.includes(bubbleKindOf(msg))) return [];

  const inChat = input.surface !== 'pinnedList';
  const deletion = privileged && kind !== 'saved' ? 'deleteBoth' : 'delete';
  if (isMoneyOrInviteMessage(msg)) return inChat ? ['select', deletion] : [deletion];

  const canPin = inChat && canPinMessage(kind, groupManager, msg);
  const offers: [MessageAction, boolean][] = [
    ['copy', canCopyMessage(msg, privileged)],
    ['reply', inChat],
    ['forward', canForwardMessage(msg, privileged) && !mediaExpired],
    ['collect', inChat && kind !== 'saved'],
    ['addToStickers', inChat && canAddToStickers(msg) && !mediaExpired],
    ['pin', canPin && !isPinned],
    ['unpin', inChat ? canPin && isPinned : true],
    ['save', inChat && canSaveMedia(msg) && !mediaExpired],
    ['select', inChat],
    ['edit', privileged && isSelf && msg.contentType === TYPE.text],
    ['silentForward', inChat && privileged && msg.contentType === TYPE.voice],
    [deletion, true],
  ];
  return offers.filter(([, isOffered]) => isOffered).map(([action]) => action);
}

/** What "copy" puts on the clipboard; for operators also the address or data of what is no text. */
export function copyTextOf(message: ImMessage, privileged: boolean): string {
  const { textElem, atTextElem, quoteElem, pictureElem, videoElem, fileElem, cardElem, customElem } =
    collectedOriginalOf(message) ?? message;
  const text = textElem?.content ?? atTextElem?.text ?? quoteElem?.text ?? '';
  if (text || !privileged) return text;
  return (
    pictureElem?.sourcePicture?.url ||
    pictureElem?.bigPicture?.url ||
    videoElem?.videoUrl ||
    fileElem?.sourceUrl ||
    (cardElem && JSON.stringify(cardElem)) ||
    customElem?.data ||
    ''
  );
}
