import { isDesktopShell } from '@/base/runtime';
import { onLocalChange, writeLocal } from '@/base/storage';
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

const BADGE_SET_KEY = 'vrel.badgeSetAt';

/** An app in use needs no badge on its icon; the desktop shell always shows one. */
export async function updateUnreadBadge(): Promise<void> {
  const total = totalUnreadOf(useConversationStore.getState().conversationList);
  if (isDesktopShell) return setDesktopBadge(total);
  if (isPageInUse()) return clearAppBadgeQuietly();
  await updateAppBadge(total);
  writeLocal(BADGE_SET_KEY, String(Date.now()));
}

/** Runs when a page has set the badge that knows nothing of the others: one of them may be in use. */
export const onBadgeSet = (run: () => void) => onLocalChange(() => BADGE_SET_KEY, run);
