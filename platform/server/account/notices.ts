import type { Platform } from '@platform/server/platform';
import { OFFICIAL_ID } from './users';

export interface OfficialNotice {
  i18nKey: string;
  params?: Record<string, string | number>;
  link?: string;
}

/** A message from the official account, which the app words in the reader's language. */
export function sendNotice(platform: Platform, userID: string, notice: OfficialNotice) {
  const data = JSON.stringify({ customType: 'official_notification', data: notice });
  platform.im.post({
    sendID: OFFICIAL_ID,
    recvID: userID,
    contentType: 110,
    content: { data, extension: '', description: 'Official notice' },
  });
}
