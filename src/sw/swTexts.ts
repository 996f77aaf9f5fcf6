/*
 * Gives the wording of a notification in one of two languages. A message type is looked up in one
 * of two tables, which name a key of the text pack; the text under that key, freed of its
 * placeholders, is the description. A type without words gives '', and the general fallback text
 * is handed out beside the lookups for the caller to use. The finished description then goes
 * through body, which hides it or merges it with a count.
 */
import { type ChatContentType, CHAT_CONTENT_TYPES as CONTENT } from '@/im/types';
import { CUSTOM_MESSAGE_TYPE as CUSTOM, type CustomMessageType } from '@/messages/customTypes';
import type pack from '@/res/lang/translation.en.json';

/** The words of the notifications; the worker cannot load the text packs, so the build lays their tables into it. */
interface TextPack {
  messageDescription: typeof pack.messageDescription;
  wallet: Pick<typeof pack.wallet, 'packetSummary' | 'transferSummary'>;
  placeholder: Pick<typeof pack.placeholder, 'officialAccountName'>;
}

/**
 * Only declared here, so nothing is imported at run time. It is read when textsOf is called, not
 * when the module loads.
 */
declare const SW_TEXT_PACKS: { en: TextPack; zh: TextPack };

type TextKey = keyof TextPack['messageDescription'] | keyof TextPack['wallet'];
/** null: it has no words of its own, and reads as what was written or as any other message */
type Words = TextKey | null;

export type SwLocale = 'zh-CN' | 'en-US';

/**
 * The Record type makes the compiler ask for a line for every content type: a new one must be
 * entered here, with null if it has no words.
 */
const CONTENT_TYPE_KEYS: Record<ChatContentType, Words> = {
  [CONTENT.text]: null,
  [CONTENT.picture]: 'imageMessage',
  [CONTENT.voice]: 'voiceMessage',
  [CONTENT.video]: 'videoMessage',
  [CONTENT.file]: 'fileMessage',
  [CONTENT.atText]: null,
  [CONTENT.merge]: 'mergeMessage',
  [CONTENT.card]: 'cardMessageWithName',
  [CONTENT.location]: 'locationMessage',
  [CONTENT.custom]: 'customMessage',
  [CONTENT.typing]: null,
  [CONTENT.quote]: null,
  [CONTENT.face]: 'faceMessage',
};

/**
 * Complete by type in the same way. Property keys are strings at run time even if the constants
 * are numbers, which is why a type given as a string finds its line.
 */
const CUSTOM_TYPE_KEYS: Record<CustomMessageType, Words> = {
  [CUSTOM.CallInvite]: null,
  [CUSTOM.CallAccept]: null,
  [CUSTOM.CallReject]: null,
  [CUSTOM.CallCancel]: null,
  [CUSTOM.CallHangUp]: null,
  [CUSTOM.CallBusy]: null,
  [CUSTOM.CallRecord]: 'rtcMessage',
  [CUSTOM.Collected]: 'mergeMessage',
  [CUSTOM.Dice]: null,
  [CUSTOM.Sticker]: null,
  [CUSTOM.Rps]: null,
  [CUSTOM.RemovedFromGroup]: null,
  [CUSTOM.GroupDisbanded]: null,
  [CUSTOM.BlockedByFriend]: null,
  [CUSTOM.DeletedByFriend]: null,
  [CUSTOM.RedPacket]: 'packetSummary',
  [CUSTOM.Transfer]: 'transferSummary',
  [CUSTOM.PersonalCard]: 'cardMessageWithName',
  [CUSTOM.GroupInviteCard]: 'groupInviteCard',
  [CUSTOM.OfficialNotification]: null,
  [CUSTOM.PinTip]: null,
  [CUSTOM.GroupMemberJoined]: null,
  [CUSTOM.PinUpdate]: null,
  [CUSTOM.DraftUpdate]: null,
  [CUSTOM.MomentsNotifyNew]: null,
  [CUSTOM.MomentsNotifyRead]: null,
};

/**
 * There are no values to fill in for a description, so "Card: {{name}}" becomes "Card:". The trim
 * removes the space that is left at the end.
 */
const withoutPlaceholders = (text: string) => text.replace(/\{\{[^}]*\}\}/g, '').trim();

export function textsOf(locale: SwLocale) {
  const { messageDescription, wallet, placeholder } = locale === 'zh-CN' ? SW_TEXT_PACKS.zh : SW_TEXT_PACKS.en;
  // The wallet texts are spread last and would win over a description with the same key.
  const texts = { ...messageDescription, ...wallet };
  /** The type comes from outside: it may be any word. */
  const textOf = (keys: Record<string, Words>, type: string) => {
    // A plain lookup of a type such as "toString" would find an inherited function; the
    // own-property test makes it an unknown type, which gives ''.
    const key = Object.hasOwn(keys, type) ? keys[type] : null;
    return key ? withoutPlaceholders(texts[key]) : '';
  };

  return {
    officialAccountName: placeholder.officialAccountName,
    fallback: texts.newMessagePush,
    ofCustomType: (type: string) => textOf(CUSTOM_TYPE_KEYS, type),
    ofContentType: (type: string) => textOf(CONTENT_TYPE_KEYS, type),
    /** `count` = how many messages the notification stands for */
    body(message: string, count: number, showDetail: boolean): string {
      // A count of 0 or 1 reads as a single message, with no number in the text.
      if (count <= 1) return showDetail ? message : texts.notificationHiddenBody;
      // The plural form fits every count that gets here, as they start at 2.
      const merged = showDetail ? texts.pushMergedBody_other : texts.notificationHiddenBodyMerged_other;
      // Functions are passed because replace gives $ signs in a plain string a meaning: a message
      // "$$5" would come out as "$5". The count goes in first, so a "{{count}}" written in the
      // message itself is left as it is.
      return merged.replace('{{count}}', () => String(count)).replace('{{body}}', () => message);
    },
  };
}
export type SwTexts = ReturnType<typeof textsOf>;
