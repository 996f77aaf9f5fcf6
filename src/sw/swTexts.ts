/** The words of the notifications; the worker cannot load the text packs, so the build lays their tables into it. */

interface TextPack {
  messageDescription: Record<string, string | undefined>;
  wallet: { packetSummary: string; transferSummary: string };
  placeholder: { officialAccountName: string };
}

declare const SW_TEXT_PACKS: { en: TextPack; zh: TextPack };

export type SwLocale = 'zh-CN' | 'en-US';

const CONTENT_TYPE_KEYS: Record<string, string | undefined> = {
  102: 'imageMessage',
  103: 'voiceMessage',
  104: 'videoMessage',
  105: 'fileMessage',
  107: 'mergeMessage',
  108: 'cardMessageWithName',
  109: 'locationMessage',
  110: 'customMessage',
  115: 'faceMessage',
};
const CUSTOM_TYPE_KEYS: Record<string, string | undefined> = {
  205: 'rtcMessage',
  300: 'mergeMessage',
  personal_card: 'cardMessageWithName',
  group_invite_card: 'groupInviteCard',
};

const withoutPlaceholders = (text: string | undefined) => (text ?? '').replace(/\{\{[^}]*\}\}/g, '').trim();

export function textsOf(locale: SwLocale) {
  const { messageDescription, wallet, placeholder } = locale === 'zh-CN' ? SW_TEXT_PACKS.zh : SW_TEXT_PACKS.en;
  const text = (key: string | undefined) => messageDescription[key ?? ''] ?? '';
  const customTexts: Record<string, string | undefined> = { 930: wallet.packetSummary, 931: wallet.transferSummary };

  return {
    officialAccountName: placeholder.officialAccountName,
    fallback: text('newMessagePush'),
    ofCustomType: (type: string) => withoutPlaceholders(customTexts[type] ?? text(CUSTOM_TYPE_KEYS[type])),
    ofContentType: (type: string) => withoutPlaceholders(text(CONTENT_TYPE_KEYS[type])),
    /** `count` = how many messages the notification stands for */
    body(message: string, count: number, showDetail: boolean): string {
      if (count <= 1) return showDetail ? message : text('notificationHiddenBody');
      const merged = text(showDetail ? 'pushMergedBody_other' : 'notificationHiddenBodyMerged_other');
      return merged.replace('{{count}}', () => String(count)).replace('{{body}}', () => message);
    },
  };
}
export type SwTexts = ReturnType<typeof textsOf>;
