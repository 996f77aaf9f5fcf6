import { customMessage } from '@platform/server/customMessage';
import type { Platform } from '@platform/server/platform';
import { OFFICIAL_ACCOUNT_ID } from '@/format/names';
import { CUSTOM_MESSAGE_TYPE } from '@/messages/customTypes';

interface WordedNotice {
  i18nKey: string;
  params?: Record<string, string | number | string[]>;
  link?: string;
}

interface WrittenNotice {
  locales: Record<string, { title: string; content: string }>;
  defaultLocale: string;
}

/** A message from the official account: the app words it by its key, or it brings its own words. */
export function sendNotice(platform: Platform, userID: string, notice: WordedNotice | WrittenNotice) {
  const custom = { customType: CUSTOM_MESSAGE_TYPE.OfficialNotification, data: notice };
  platform.im.post({ sendID: OFFICIAL_ACCOUNT_ID, recvID: userID, ...customMessage(custom, 'Official notice') });
}
