import { OFFICIAL_ACCOUNT_ID } from '@/format/names';
import type { ImConversation } from '@/im/types';
import { useConversationStore } from './useConversationStore';

const noticeTimeIn = (list: readonly ImConversation[]) =>
  list.find(({ userID }) => userID === OFFICIAL_ACCOUNT_ID)?.latestMsgSendTime;

/** Calls back when the official account has written: the server tells of a sign-in or a decision that way. */
export const watchOfficialNotices = (onNotice: () => void): (() => void) =>
  useConversationStore.subscribe(({ conversationList }, { conversationList: before }) => {
    if (conversationList !== before && noticeTimeIn(conversationList) !== noticeTimeIn(before)) onNotice();
  });
