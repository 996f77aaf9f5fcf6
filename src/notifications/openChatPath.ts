import { onPageVisible } from '@/base/appLifecycle';
import { noteAnnounced } from '@/diagnostics/preventiveRestore';
import { closeLayers } from '@/mobile/shell/frame/backHandlers';
import { pushPage, returnToPage, useNavStore } from '@/mobile/shell/frame/useNavStore';
import { isReloadHeld } from '@/store/reloadHold';
import { selfUserID, useUserStore } from '@/store/useUserStore';
import { claimPendingNavigation } from './serviceWorkerBridge';

export const chatPathOf = (conversationID: string) => `/chat/${encodeURIComponent(conversationID)}` as const;

/** After a reload the open page's path comes decoded from the address. */
function decoded(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}

/**
 * Brings the chat of a notification into sight. One that is open on the current tab already is not opened a second
 * time, unless a page above it holds what nobody has saved.
 */
export function openChatPath(path: ReturnType<typeof chatPathOf>): void {
  closeLayers();
  const { tab, stacks } = useNavStore.getState();
  const open = stacks[tab].findLast((page) => decoded(page.path) === decoded(path));
  if (open && open === stacks[tab].at(-1)) return;
  if (!open || isReloadHeld() || !returnToPage(open.path)) pushPage(path);
}

/** The chat that the current tab shows, also when a page that was opened from it covers it; '' = none. */
export function openChatID(): string {
  const { tab, stacks } = useNavStore.getState();
  const paths = stacks[tab].map(({ path }) => decoded(path));
  return /^\/chat\/([^/]+)/.exec(paths.findLast((path) => path.startsWith('/chat/')) ?? '')?.[1] ?? '';
}

/** Opens the chat of a clicked notification: the given one, or the one that the service worker remembers. */
export async function openPendingConversation(conversationID?: string): Promise<void> {
  const target = conversationID || (await claimPendingNavigation());
  if (!target) return;
  noteAnnounced(target);
  openChatPath(chatPathOf(target));
}

/**
 * A click may have come before the page knew its user, or while it was in the background. A page that `isLeaving`
 * takes no target: the worker gives it away only once, and the next page needs it.
 */
export function watchPendingNavigation(isLeaving: () => boolean): void {
  if (!('serviceWorker' in navigator)) return;
  let knownUserID = '';
  const look = (userID: string) => {
    if (!userID || userID === knownUserID) return;
    knownUserID = userID;
    void openPendingConversation();
  };
  look(selfUserID());
  useUserStore.subscribe(({ selfInfo }) => look(selfInfo.userID));
  onPageVisible(() => {
    if (!knownUserID) return;
    setTimeout(() => {
      if (!isLeaving()) void openPendingConversation();
    }, 0);
  });
}
