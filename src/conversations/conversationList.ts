import { IMSDK } from '@/im/imsdk';
import { getSnapshotUnreadTotal } from '@/im/session/conversationSnapshot';
import { retryFailedLogin } from '@/im/session/imLogin';
import type { ImConversation } from '@/im/types';
import { totalUnreadOf } from '@/notifications/badges';
import { useConversationStore } from '@/store/useConversationStore';

export const useConversationList = (): ImConversation[] =>
  useConversationStore(({ conversationList }) => conversationList);

export const useConversationListLoaded = (): boolean =>
  useConversationStore(({ conversationListLoaded }) => conversationListLoaded);

export async function reloadConversationList(): Promise<void> {
  await useConversationStore.getState().getConversationListByReq();
}

/** Reads a chat that the list may lack: the core tells of no changes there. Never fails. */
export async function readUnlisted(conversationID: string): Promise<void> {
  const answer = await IMSDK.getMultipleConversation([conversationID]).catch(() => undefined);
  const conversation = answer?.data[0];
  if (conversation) useConversationStore.getState().keepConversation(conversation);
}

/** Gives whether there may be more. */
export const loadMoreConversations = (): Promise<boolean> =>
  useConversationStore.getState().getConversationListByReq(true);

export async function retryConnectionAndReload(): Promise<void> {
  await retryFailedLogin();
  // Without an answer the core goes on trying by itself.
  await IMSDK.networkStatusChanged().catch(() => undefined);
  await reloadConversationList();
}

/** The number on the chats tab; until the list has loaded, the one that was stored with the last session's list. */
export const useChatsUnreadTotal = (): number =>
  useConversationStore(({ conversationList, conversationListLoaded }) => {
    const stored = conversationListLoaded ? null : getSnapshotUnreadTotal();
    return stored ?? totalUnreadOf(conversationList);
  });
