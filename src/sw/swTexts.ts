import { type ChatContentType, CHAT_CONTENT_TYPES as CONTENT } from '@/im/types';
import { CUSTOM_MESSAGE_TYPE as CUSTOM, type CustomMessageType } from '@/messages/customTypes';

/** The words of the notifications; the worker cannot load the text packs, so the build lays their tables into it. */

interface TextPack {
  messageDescription: Record<string, string | undefined>;
  wallet: { packetSummary: string; transferSummary: string };
  placeholder: { officialAccountName: string };
}

declare const SW_TEXT_PACKS: { en: TextPack; zh: TextPack };

export type SwLocale = 'zh-CN' | 'en-US';

/** The push brings what was written, or there is none. */
const NO_WORDS = '';
/** The words of every custom message. */
const AS_MESSAGE = '';

const CONTENT_TYPE_KEYS: Record<ChatContentType, string> = {
  [CONTENT.text]: NO_WORDS,
  [CONTENT.picture]: 'imageMessage',
  [CONTENT.voice]: 'voiceMessage',
  [CONTENT.video]: 'videoMessage',
  [CONTENT.file]: 'fileMessage',
  [CONTENT.atText]: NO_WORDS,
  [CONTENT.merge]: 'mergeMessage',
  [CONTENT.card]: 'cardMessageWithName',
  [CONTENT.location]: 'locationMessage',
  [CONTENT.custom]: 'customMessage',
  [CONTENT.typing]: NO_WORDS,
  [CONTENT.quote]: NO_WORDS,
  [CONTENT.face]: 'faceMessage',
};

const CUSTOM_TYPE_KEYS: Record<CustomMessageType, string> = {
  [CUSTOM.CallInvite]: AS_MESSAGE,
  [CUSTOM.CallAccept]: AS_MESSAGE,
  [CUSTOM.CallReject]: AS_MESSAGE,
  [CUSTOM.CallCancel]: AS_MESSAGE,
  [CUSTOM.CallHangUp]: AS_MESSAGE,
  [CUSTOM.CallBusy]: AS_MESSAGE,
  [CUSTOM.CallRecord]: 'rtcMessage',
  [CUSTOM.Collected]: 'mergeMessage',
  [CUSTOM.Dice]: AS_MESSAGE,
  [CUSTOM.Sticker]: AS_MESSAGE,
  [CUSTOM.Rps]: AS_MESSAGE,
  [CUSTOM.RemovedFromGroup]: AS_MESSAGE,
  [CUSTOM.GroupDisbanded]: AS_MESSAGE,
  [CUSTOM.BlockedByFriend]: AS_MESSAGE,
  [CUSTOM.DeletedByFriend]: AS_MESSAGE,
  [CUSTOM.RedPacket]: 'packetSummary',
  [CUSTOM.Transfer]: 'transferSummary',
  [CUSTOM.PersonalCard]: 'cardMessageWithName',
  [CUSTOM.GroupInviteCard]: 'groupInviteCard',
  [CUSTOM.OfficialNotification]: AS_MESSAGE,
  [CUSTOM.PinTip]: AS_MESSAGE,
  [CUSTOM.GroupMemberJoined]: AS_MESSAGE,
  [CUSTOM.PinUpdate]: AS_MESSAGE,
  [CUSTOM.DraftUpdate]: AS_MESSAGE,
  [CUSTOM.MomentsNotifyNew]: AS_MESSAGE,
  [CUSTOM.MomentsNotifyRead]: AS_MESSAGE,
};

const withoutPlaceholders = (text: string) => text.replace(/\{\{[^}]*\}\}/g, '').trim();

export function textsOf(locale: SwLocale) {
  const { messageDescription, wallet, placeholder } = locale === 'zh-CN' ? SW_TEXT_PACKS.zh : SW_TEXT_PACKS.en;
  const texts: Record<string, string | undefined> = { ...messageDescription, ...wallet };
  const text = (key: string) => texts[key] ?? '';
  /** The type comes from outside: it may be any word. */
  const textOf = (keys: Record<string, string>, type: string) =>
    withoutPlaceholders(Object.hasOwn(keys, type) ? text(keys[type] ?? '') : '');

  return {
    officialAccountName: placeholder.officialAccountName,
    fallback: text('newMessagePush'),
    ofCustomType: (type: string) => textOf(CUSTOM_TYPE_KEYS, type),
    ofContentType: (type: string) => textOf(CONTENT_TYPE_KEYS, type),
    /** `count` = how many messages the notification stands for */
    body(message: string, count: number, showDetail: boolean): string {
      if (count <= 1) return showDetail ? message : text('notificationHiddenBody');
      const merged = text(showDetail ? 'pushMergedBody_other' : 'notificationHiddenBodyMerged_other');
      return merged.replace('{{count}}', () => String(count)).replace('{{body}}', () => message);
    },
  };
}
export type SwTexts = ReturnType<typeof textsOf>;
