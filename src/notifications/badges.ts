import { isDesktopShell } from '@/base/runtime';
import type { ImConversation } from '@/im/types';
import { useConversationStore } from '@/store/useConversationStore';
import { setDesktopBadge } from './desktopShell';

/** The unread messages of all conversations that are not muted. */
export const totalUnreadOf = (conversations: readonly ImConversation[]) =>
  conversations.reduce((total, { recvMsgOpt, unreadCount }) => total + (recvMsgOpt ? 0 : (unreadCount ?? 0)), 0);

export const isPageInUse = () => document.visibilityState === 'visible' && document.hasFocus();

async function updateAppBadge(count: number): Promise<void> {
  if (count <= 0) return clearAppBadgeQuietly();
  try {
    await navigator.setAppBadge?.(count);
  } catch (error) {
    console.warn('[Badge] setAppBadge failed:', error);
  }
}

export async function clearAppBadgeQuietly(): Promise<void> {
  try {
    await navigator.clearAppBadge?.();
  } catch (error) {
    console.warn('[Badge] clearAppBadge failed:', error);
  }
}

/** An app in use needs no badge on its icon; the desktop shell always shows one. */
export function updateUnreadBadge(): void {
  const total = totalUnreadOf(useConversationStore.getState().conversationList);
  if (isDesktopShell) void setDesktopBadge(total);
  else void updateAppBadge(isPageInUse() ? 0 : total);
}
