/*
 * Maps a message, by its content type or custom type, to one entry that says which bubble draws
 * it, how it is summed up in a line and where it is hidden. Lookups go through messageTypeEntryOf,
 * which falls back to a general entry, so callers get an entry for types that are not listed as
 * well. Summaries come back as descriptors, a key with its params or a literal text, and the
 * renderer turns them into words. The context tells the builders who is looking and how people are
 * called. Content comes from peers and servers, so types declared for it are no promise.
 */
import { parseRecord, textOf } from '@/base/records';
import { formatDuration } from '@/format/duration';
import { safeDownloadName } from '@/format/fileNames';
import { isSystemAdminUser, senderNicknameOf } from '@/format/names';
import { hasReplacementChar, isBlankName } from '@/format/text';
import {
  CHAT_CONTENT_TYPES,
  type ChatContentType,
  type ImMessage,
  type NoticeType,
  type REVOKED_TYPE,
} from '@/im/types';
import type { NamedPerson } from '@/store/displayNames';
import { ALL_CHAT_KINDS, type ChatKind, NON_PERSONAL_CHAT_KINDS } from './chatKind';
import { collectedOriginalOf, customPayloadData, customPayloadOf, customTypeOf } from './customPayload';
import type { CustomMessageType } from './customTypes';
import { locationNameOf } from './locationName';
import { isMissedCallStatus } from './missedCall';
import { type NoticeCardKind, noticeCardOf } from './noticeCard';
import { namesSummary, nameWithin, type SummaryContext, type SummaryDescriptor } from './summaryDescriptor';

/**
 * Several message types share a kind: pins, group notices and friend notices are all 'systemTip'.
 * 'unsupported' belongs to types without an entry, whereas an unknown custom type is drawn as
 * 'localHint'.
 */
export type BubbleKind =
  | 'text'
  | 'image'
  | 'voice'
  | 'video'
  | 'file'
  | 'merge'
  | 'card'
  | 'location'
  | 'quote'
  | 'sticker'
  | 'systemTip'
  | 'localHint'
  | 'call'
  | 'collected'
  | 'dice'
  | 'rps'
  | 'redPacket'
  | 'transfer'
  | 'groupInvite'
  | 'officialNotice'
  /** never drawn */
  | 'none'
  | 'unsupported';

/**
 * Builders take the context as an argument and keep nothing, so one message can be summed up for
 * different viewers and languages.
 */
type SummaryBuilder = (message: ImMessage, context: SummaryContext) => SummaryDescriptor;

/**
 * One row of the registry. `hiddenIn` judges by the kind of chat alone and `hiddenWhen` by the
 * message alone; either is enough to hide it.
 */
interface MessageTypeEntry {
  id: string;
  bubble: BubbleKind;
  summary: SummaryBuilder;
  /**
   * Empty for a type that no kind of chat rules out; signals list every kind.
   */
  hiddenIn: readonly ChatKind[];
  /** hides a message in every chat */
  hiddenWhen?(message: ImMessage): boolean;
  /**
   * Set for official notifications only; other entries leave it out, so callers must expect
   * undefined.
   */
  noticeCard?(message: ImMessage): NoticeCardKind;
}

// Summaries

const textRef = (key: string, params?: Record<string, unknown>): SummaryDescriptor => ({ key, params });
/** Peers fill the parts of a message: what should be a text may be anything. */
const literalText = (value: unknown): SummaryDescriptor => ({ text: textOf(value) });
/**
 * For types whose line depends on neither the message nor the viewer.
 */
const says =
  (key: string): SummaryBuilder =>
  () =>
    textRef(key);
/**
 * A replacement character means that the text was damaged on its way, so callers show a general
 * text instead of broken words.
 */
const isReadable = (text: unknown): text is string =>
  typeof text === 'string' && text !== '' && !hasReplacementChar(text);

/**
 * Says nothing: the default of signals, and the summary of revoke notices.
 */
const EMPTY: SummaryBuilder = () => ({ text: '' });

/**
 * Serves the call record and the call signals alike. Anything but 'video' as the media type, a
 * missing one included, reads as a voice call.
 */
const callSummary: SummaryBuilder = (message, { selfUserID }) => {
  const { mediaType, status } = customPayloadData(message);
  // Only the side that was called has missed it. A 'cancelled' call from user 2 reads as missed to
  // user 1, but as a plain voice or video call to user 2.
  if (isMissedCallStatus(status) && message.sendID !== selfUserID) return { key: 'call.record.missed', bracket: true };
  return { key: mediaType === 'video' ? 'placeholder.videoCall' : 'placeholder.voiceCall', bracket: true };
};

/** One's own card keeps one's name, where sentences say "you". */
function cardSummary({ userID, nickname }: { userID?: unknown; nickname?: unknown }, context: SummaryContext) {
  // Blank covers more than '': a card whose nickname is the text 'null' ends up with the name for
  // unknown users.
  const copy = isBlankName(nickname) ? '' : textOf(nickname);
  // Without the first test, a card that lacks an ID would pass for one's own while selfUserID is
  // empty as well.
  const isOwn = Boolean(userID) && userID === context.selfUserID;
  const name = isOwn ? copy : context.nameOf({ userID: textOf(userID), nickname: copy });
  // Also catches one's own card when it carries no usable name, since that path skips the name
  // lookup.
  return textRef('messageDescription.cardMessageWithName', { nickname: name || context.unknownUser });
}

const collectedSummary: SummaryBuilder = (message, context) => {
  const original = collectedOriginalOf(message);
  // Covers a message that came from somebody else dressed up as a saved one: its supposed original
  // is not shown.
  if (!original) return textRef('messageDescription.unknownMessage');
  const who = context.nameOf({ userID: original.sendID, nickname: senderNicknameOf(original) });
  // The original can be of another type, so its own entry sums it up: a saved text "hello" from
  // Ann gives `who` "Ann" and a summary of "hello". The same context goes along, so names and
  // language match the outer line.
  const summary = messageTypeEntryOf(original).summary(original, context);
  return { key: 'messageDescription.collectedMessage', inner: { who, summary } };
};

const officialNoticeSummary: SummaryBuilder = (message, { noticeTitle }) => {
  const data = customPayloadData(message);
  // A context that brings `noticeTitle` decides alone: it gets the whole payload, and an empty
  // answer is not replaced by the payload's title.
  const title = noticeTitle ? noticeTitle(data) : textOf(data.title);
  return textRef('messageDescription.notificationMessage', { title });
};

const pinTipSummary: SummaryBuilder = (message, { nameOf }) => {
  // These fields stand at the top of the payload, not under its data, hence customPayloadOf and
  // not customPayloadData.
  const { senderName, text } = customPayloadOf(message);
  // A sender's name goes first because it gives a sentence in the viewer's language; the text that
  // the server wrote is second, and a general sentence last.
  if (textOf(senderName)) {
    const name = nameOf({ userID: message.sendID, nickname: textOf(senderName), groupID: message.groupID });
    return textRef('messageDescription.pinnedMessageByUser', { name });
  }
  return textOf(text) ? literalText(text) : textRef('messageDescription.pinnedMessageFallback');
};

// Entries

type EntryOptions = Pick<MessageTypeEntry, 'hiddenWhen' | 'noticeCard'> & Partial<Pick<MessageTypeEntry, 'hiddenIn'>>;

/**
 * Options are spread last so that their `hiddenIn` replaces the empty list; the other way round,
 * signals would be drawn in chats.
 */
const entry = (
  id: string,
  bubble: BubbleKind,
  summary: SummaryBuilder,
  options: EntryOptions = {},
): MessageTypeEntry => ({ id, bubble, summary, hiddenIn: [], ...options });

/** A signal: it reaches no list. */
const signal = (id: string, summary = EMPTY) => entry(id, 'none', summary, { hiddenIn: ALL_CHAT_KINDS });

/** What a notice tells, as the server wrote it. */
interface NoticeDetail {
  /**
   * Who acted. This and all other fields may be missing, as the detail is parsed JSON that nothing
   * checks against this type.
   */
  opUser?: NamedPerson;
  quitUser?: NamedPerson;
  newGroupOwner?: NamedPerson;
  entrantUser?: NamedPerson;
  mutedUser?: NamedPerson;
  changedUser?: NamedPerson;
  /**
   * Handed on as it comes, so namesSummary also meets undefined when the server sent no list.
   */
  kickedUserList?: NamedPerson[];
  invitedUserList?: NamedPerson[];
  /**
   * Whole time of the mute in seconds: 3600 reads "1 hour" in English.
   */
  mutedSeconds?: number;
  group?: { groupName?: string };
  /**
   * Only a real `true` announces that burning is on; a missing value or a text reads as off.
   */
  isPrivate?: boolean;
}

/**
 * `name` gives a person's name as it stands for the viewer. For names in the middle of a sentence,
 * builders pass the context to nameWithin or namesSummary instead, which can say "you".
 */
type NoticeBuilder = (
  detail: NoticeDetail,
  name: (user: NamedPerson | undefined) => string,
  context: SummaryContext,
) => SummaryDescriptor;

const systemTip = (id: string, build: NoticeBuilder) =>
  entry(id, 'systemTip', (message, context) => {
    const detail = parseRecord(message.notificationElem?.detail);
    // A missing or unreadable detail still gives a line, a general one, and the builder is not
    // called, so builders can rely on having an object.
    if (!detail) return textRef('messageDescription.catchMessage');
    // The default lets builders pass people whom the detail does not mention. System accounts are
    // caught before the lookup, so an account nicknamed "superadmin" reads as the system operator.
    const nameOf = (user: NamedPerson = {}) =>
      isSystemAdminUser(user)
        ? context.t('placeholder.systemOperator')
        : context.nameOf({ ...user, groupID: message.groupID });
    // The context gets the same lookup as `name`. Otherwise nameWithin and namesSummary would
    // treat a system account like any member and would not pass on the group's ID.
    return build(detail, nameOf, { ...context, nameOf });
  });

/** The text that speaks to the person whom the notice is about. */
const selfVariant = (key: string, user: NamedPerson | undefined, { selfUserID }: SummaryContext) =>
  selfUserID && user?.userID === selfUserID ? `${key}Self` : key;

const isSelfAddressed = ({ sendID, recvID }: ImMessage) => Boolean(sendID) && sendID === recvID;

/**
 * The sentence is about two people, so it is hidden by kind of chat and also, in every chat, when
 * sender and receiver are the same user. With both IDs missing, the second rule does not apply.
 */
const friendAdded = (id: string) =>
  entry(id, 'systemTip', says('messageDescription.alreadyFriendMessage'), {
    hiddenIn: NON_PERSONAL_CHAT_KINDS,
    hiddenWhen: isSelfAddressed,
  });

/**
 * namesSummary picks the key: `all` when everybody is named, `more` when the list is cut short and
 * a count is added.
 */
const KICKED = {
  all: 'messageDescription.kickInGroupMessage',
  more: 'domain.kickInGroupMore',
  names: 'kickedUser',
};
/**
 * Two invited people use `all`; of four, three are named and the number 4 is given, which counts
 * everybody and not just the rest.
 */
const INVITED = {
  all: 'messageDescription.invitedToGroupMessage',
  more: 'domain.invitedToGroupMore',
  names: 'invitedUser',
};

/** What this version knows; servers may write more. */
type KnownType = ChatContentType | NoticeType | typeof REVOKED_TYPE | `custom:${CustomMessageType}`;

/** By content type; custom messages as "custom:" and their custom type. */
const MESSAGE_TYPE_REGISTRY: Record<KnownType, MessageTypeEntry> & Record<string, MessageTypeEntry> = {
  101: entry('text', 'text', ({ textElem }) => literalText(textElem?.content)),
  102: entry('image', 'image', says('messageDescription.imageMessage')),
  103: entry('voice', 'voice', says('messageDescription.voiceMessage')),
  104: entry('video', 'video', says('messageDescription.videoMessage')),
  105: entry('file', 'file', ({ fileElem }) =>
    textRef('messageDescription.fileMessage', {
      file: safeDownloadName(textOf(fileElem?.sourceUrl), textOf(fileElem?.fileName), ''),
    }),
  ),
  106: entry('atText', 'text', ({ atTextElem }) => literalText(atTextElem?.text)),
  107: entry('merge', 'merge', says('messageDescription.mergeMessage')),
  108: entry('card', 'card', ({ cardElem }, context) => cardSummary(cardElem ?? {}, context)),
  109: entry('location', 'location', (message) =>
    textRef('messageDescription.locationMessage', { location: locationNameOf(message) }),
  ),
  110: entry('custom', 'localHint', ({ customElem }) =>
    isReadable(customElem?.description)
      ? literalText(customElem.description)
      : textRef('messageDescription.customMessage'),
  ),
  113: signal('typing'),
  114: entry('quote', 'quote', ({ quoteElem }) =>
    textOf(quoteElem?.text) ? literalText(quoteElem?.text) : textRef('messageDescription.repliedToMessage'),
  ),
  115: entry('face', 'sticker', says('messageDescription.faceMessage')),

  1201: friendAdded('friendAdded'),
  1204: friendAdded('friendAddedNotification'),
  1400: entry('oaNotification', 'systemTip', () => textRef('messageDescription.notificationMessage', { title: '' })),
  1501: systemTip('groupCreated', ({ opUser }, name) =>
    textRef('messageDescription.createGroupMessage', { creator: name(opUser) }),
  ),
  1502: systemTip('groupInfoUpdated', ({ opUser }, name) =>
    textRef('messageDescription.updateGroupInfoMessage', { operator: name(opUser) }),
  ),
  1504: systemTip('memberQuit', ({ quitUser }, name) =>
    textRef('messageDescription.quitGroupMessage', { name: name(quitUser) }),
  ),
  1507: systemTip('ownerTransferred', ({ opUser, newGroupOwner }, name, context) =>
    textRef('messageDescription.transferGroupMessage', {
      owner: name(opUser),
      newOwner: nameWithin(newGroupOwner ?? {}, context),
    }),
  ),
  1508: systemTip('memberKicked', ({ opUser, kickedUserList }, _, context) =>
    namesSummary(KICKED, opUser ?? {}, kickedUserList, context),
  ),
  1509: systemTip('memberInvited', ({ opUser, invitedUserList }, _, context) =>
    namesSummary(INVITED, opUser ?? {}, invitedUserList, context),
  ),
  1510: systemTip('memberEnter', ({ entrantUser }, name) =>
    textRef('messageDescription.joinGroupMessage', { name: name(entrantUser) }),
  ),
  1511: systemTip('groupDismissed', ({ opUser }, name) =>
    isSystemAdminUser(opUser ?? {})
      ? textRef('chatGone.groupDismissedPreview')
      : textRef('messageDescription.disbanedGroupMessage', { operator: name(opUser) }),
  ),
  1512: systemTip('memberMuted', ({ opUser, mutedUser, mutedSeconds }, name, context) =>
    textRef(selfVariant('messageDescription.singleMuteMessage', mutedUser, context), {
      name: name(mutedUser),
      operator: nameWithin(opUser ?? {}, context),
      muteTime: formatDuration(mutedSeconds, { locale: context.locale }),
    }),
  ),
  1513: systemTip('memberCancelMuted', ({ opUser, mutedUser }, name, context) =>
    textRef(selfVariant('messageDescription.cancelSingleMuteMessage', mutedUser, context), {
      name: name(mutedUser),
      operator: nameWithin(opUser ?? {}, context),
    }),
  ),
  1514: systemTip('groupMuted', ({ opUser }, name) =>
    textRef('messageDescription.allMuteMessage', { operator: name(opUser) }),
  ),
  1515: systemTip('groupCancelMuted', ({ opUser }, name) =>
    textRef('messageDescription.cancelAllMuteMessage', { operator: name(opUser) }),
  ),
  1516: systemTip('memberInfoChanged', ({ opUser }, name, context) =>
    textRef(selfVariant('messageDescription.memberInfoChangedMessage', opUser, context), { name: name(opUser) }),
  ),
  1517: systemTip('setAdmin', ({ opUser, changedUser }, name, context) =>
    textRef(selfVariant('messageDescription.setAdminMessage', changedUser, context), {
      operator: name(opUser),
      name: name(changedUser),
    }),
  ),
  1518: systemTip('cancelAdmin', ({ opUser, changedUser }, name, context) =>
    textRef(selfVariant('messageDescription.cancelAdminMessage', changedUser, context), {
      operator: name(opUser),
      name: name(changedUser),
    }),
  ),
  1519: systemTip('announcementUpdated', ({ opUser }, name) =>
    textRef('messageDescription.updateGroupAnnouncementMessage', { operator: name(opUser) }),
  ),
  1520: systemTip('groupNameUpdated', ({ opUser, group }, name) =>
    textRef('messageDescription.updateGroupNameMessage', { operator: name(opUser), name: textOf(group?.groupName) }),
  ),
  1701: systemTip('burnChanged', ({ isPrivate }) =>
    textRef(isPrivate === true ? 'messageDescription.burnOnMessage' : 'messageDescription.burnOffMessage'),
  ),
  2101: entry('revoke', 'systemTip', EMPTY),

  'custom:200': signal('callInvite', callSummary),
  'custom:201': signal('callAccept', callSummary),
  'custom:202': signal('callReject', callSummary),
  'custom:203': signal('callCancel', callSummary),
  'custom:204': signal('callHangup', callSummary),
  'custom:205': entry('callRecord', 'call', callSummary),
  'custom:206': signal('callBusy', callSummary),
  'custom:300': entry('collected', 'collected', collectedSummary),
  'custom:901': entry('dice', 'dice', says('game.diceSummary')),
  'custom:902': entry('sticker', 'sticker', says('chat.preview.sticker')),
  'custom:903': entry('rps', 'rps', says('game.rpsSummary')),
  'custom:912': entry('removedFromGroup', 'localHint', says('chatGone.groupRemovedPreview')),
  'custom:913': entry('groupDisbanded', 'localHint', says('chatGone.groupDismissedPreview')),
  'custom:920': entry('blockedByFriend', 'localHint', says('blockedByFriendHint')),
  'custom:921': entry('deletedByFriend', 'localHint', says('deletedByFriendHint')),
  'custom:930': entry('redPacket', 'redPacket', says('wallet.packetSummary')),
  'custom:931': entry('transfer', 'transfer', says('wallet.transferSummary')),
  'custom:personal_card': entry('personalCard', 'card', (message, context) =>
    cardSummary(customPayloadData(message), context),
  ),
  'custom:group_invite_card': entry('groupInviteCard', 'groupInvite', says('messageDescription.groupInviteCard')),
  'custom:official_notification': entry('officialNotification', 'officialNotice', officialNoticeSummary, {
    noticeCard: noticeCardOf,
  }),
  'custom:pin_tip': entry('pinTip', 'systemTip', pinTipSummary),
  'custom:group_member_joined': entry('groupMemberJoined', 'systemTip', (message, { unknownUser }) =>
    textRef('messageDescription.joinGroupMessage', {
      name: textOf(customPayloadData(message).targetNickname) || unknownUser,
    }),
  ),
  'custom:pin_update': signal('pinUpdate'),
  'custom:draft_update': signal('draftUpdate'),
  'custom:moments_notify_new': signal('momentsNotifyNew'),
  'custom:moments_notify_read': signal('momentsNotifyRead'),
};

/** Stands for every type that this version of the app does not know. */
const UNKNOWN_MESSAGE_ENTRY = entry('unknown', 'unsupported', ({ textElem, customElem }) => {
  // A type of a later version may still carry text that people can read. That goes first, then a
  // readable description, and the general sentence only when both are missing.
  if (textOf(textElem?.content)) return literalText(textElem?.content);
  return isReadable(customElem?.description)
    ? literalText(customElem.description)
    : textRef('messageDescription.unknownMessage');
});

/**
 * Content types serve as keys without a prefix, so a plain lookup of 'toString' would return an
 * inherited function instead of an entry.
 */
const entryAt = (key: string) => (Object.hasOwn(MESSAGE_TYPE_REGISTRY, key) ? MESSAGE_TYPE_REGISTRY[key] : undefined);

/**
 * Goes from the special to the general: the custom type, the content type, the unknown entry. A
 * custom message of type 999 has no "custom:999" and lands on the entry for 110, which shows its
 * description; content type 1503 has no entry at all and lands on the unknown one.
 */
export function messageTypeEntryOf(message: ImMessage): MessageTypeEntry {
  const { contentType } = message;
  // Is `false` for messages that are not custom, which is why the next line needs `||` here and
  // not `??`. The template makes 930 and '930' the same key.
  const customEntry = contentType === CHAT_CONTENT_TYPES.custom && entryAt(`custom:${customTypeOf(message)}`);
  // A message without a content type looks up the key 'undefined', finds nothing and becomes
  // 'unsupported'.
  return customEntry || (entryAt(`${contentType}`) ?? UNKNOWN_MESSAGE_ENTRY);
}

export const bubbleKindOf = (message: ImMessage): BubbleKind => messageTypeEntryOf(message).bubble;

export function isHiddenInChat(message: ImMessage, kind: ChatKind): boolean {
  // `hiddenWhen` is taken out of its entry and called on its own, so an implementation must not
  // use `this`.
  const { hiddenIn, hiddenWhen } = messageTypeEntryOf(message);
  // An entry without `hiddenWhen` counts as not hidden by it, leaving the decision to the kind of
  // chat.
  return hiddenIn.includes(kind) || (hiddenWhen?.(message) ?? false);
}
